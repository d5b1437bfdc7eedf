/*
 * Checks which text getErrorMessage picks for a mark. The field level is MongoDB's throughout, so
 * the differences between targets come from the link, which selects a text such as
 * errMessage_DYNAMODB.
 */
import { expect, test } from 'vitest';
import { mongoDbFieldLevel } from '../types/mongoDb/fieldLevel.ts';
import type { Mark } from './checks/propertyCheck.ts';
import { getErrorMessage } from './errorMessage.ts';

const message = (link: string, keyword: string, mark: Mark) =>
  getErrorMessage({
    target: { target: { link, name: link }, fieldConfiguration: mongoDbFieldLevel, enDbJson: {} },
    keyword,
    mark,
    itemName: 'Document',
  });

// The editor for code has no text for reserved words, so the general one is used. 'toString' must
// not find the method inherited from Object.
test.each<[target: string, keyword: string, mark: Mark, text: string | undefined]>([
  ['JSON', 'collectionName', true, 'Document name validation not satisfied'],
  ['DYNAMODB', 'name', true, 'Incorrect attribute name'],
  ['DYNAMODB', 'name', 'reservedWords', 'This word is reserved.'],
  ['JSON', 'sample', 'maxMinErrMessage', 'Incorrect sample. Check min and max fields'],
  ['JSON', 'code', 'reservedWords', 'Document name validation not satisfied'],
  ['JSON', 'sample', false, undefined],
  ['JSON', 'toString', true, undefined],
])('%s, %s, %s', (target, keyword, mark, text) => {
  expect(message(target, keyword, mark)).toBe(text);
});
