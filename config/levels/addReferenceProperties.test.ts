/*
 * Checks two ways in which the first tab of a level gains properties: those of a reference, merged
 * by keyword, and the inputs for a container's keys, appended at the end.
 */
import { expect, test } from 'vitest';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { addReferenceProperties } from './addReferenceProperties.ts';
import { expandContainerLevelKeys } from './containerLevelKeys.ts';

const text = (fieldKeyword: string, fieldName?: string): PropertyDescriptor => ({
  fieldKeyword,
  fieldName,
  fieldType: 'text',
});

test('puts the properties of a reference in front of the description, its own ones first', () => {
  // `refPath` stands behind the description here, so the expected order shows that it is moved.
  // Without it, the description has index 1, and `refPath` and `refDescription` go in there.
  const structure = [text('isActivated'), text('description'), text('refPath', 'own'), text('comments')];
  const [tab] = addReferenceProperties(
    [{ tabName: 'Details', structure }],
    [text('refPath', 'shared'), text('refDescription')],
  );
  expect(tab?.structure).toEqual([
    text('isActivated'),
    text('refPath', 'own'),
    text('refDescription'),
    text('description'),
    text('comments'),
  ]);
});

test('gives each key of a container a heading, a name and a type, once', () => {
  const key = {
    labelName: 'Key',
    fieldName: 'Name',
    fieldKeyword: 'partition',
    fieldType: 'text',
    typeName: 'Type',
    typeOptions: ['string', 'numeric'],
  };
  const level = expandContainerLevelKeys([
    { tabName: 'Details', structure: [text('name')], containerLevelKeys: [key, { ...key, fieldKeyword: 'sort' }] },
  ]);

  expect(level[0]?.structure.map(({ fieldKeyword }) => fieldKeyword)).toEqual([
    'name',
    undefined,
    'partitionName',
    'partitionType',
    undefined,
    'sortName',
    'sortType',
  ]);
  // Both name inputs are on the tab by now, so nothing is missing. `toBe` asks for the same array,
  // not for an equal one.
  expect(expandContainerLevelKeys(level)).toBe(level);
});
