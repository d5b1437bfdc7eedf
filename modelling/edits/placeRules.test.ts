/*
 * Checks which drags and pastes are accepted, on small models with a single collection. The drag
 * cases run against the JSON target and go through the parent's type, its nesting rules and the
 * path check. The paste case uses a DynamoDB set, where the copy first has to be fitted to its new
 * parent.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget, jsonTarget } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { canMoveInto, canPasteInto } from './placeRules.ts';
import { field } from '../../testing/documentModels.ts';

const modelOf = (...properties: readonly Field[]): Model => ({
  id: 'model',
  appTarget: 'JSON',
  modelName: 'Shop',
  collections: [{ id: 'orders', collectionName: 'orders', type: 'object', properties }],
});

// A conditional or multiple field refuses children itself, while its branches and parts take them.
// The choice stands at collection level (a parent path of two ids), where a document fits and a
// string doesn't. In the last row the target path begins with the dragged field's own path.
test.each([
  ['text', ['when', 'then'], true],
  ['text', ['when'], false],
  ['text', ['several', 'part'], true],
  ['text', ['several'], false],
  ['address', ['either'], true],
  ['text', ['either'], false],
  ['text', ['list', 'item'], true],
  ['list', ['list', 'item'], false],
])('%s may be dragged into %j: %s', (id, inner, expected) => {
  const model = modelOf(
    field('text', 'string'),
    field('address', 'document'),
    field('when', 'conditional', { properties: [field('then', 'conditionalItem')] }),
    field('several', 'multiple', { properties: [field('part', 'document', { childType: 'multipleDocument' })] }),
    field('either', 'choice'),
    field('list', 'array', { properties: [field('item', 'choice')] }),
  );

  expect(canMoveInto({ target: jsonTarget, model, parentPath: ['orders', ...inner] }, ['orders', id])).toBe(expected);
});

test('a copy may become what a set holds, unless it would lose its fields', () => {
  const model = modelOf(field('sizes', 'array', { childType: 'numberSet' }));
  const place = { target: dynamoDbTarget, model, parentPath: ['orders', 'sizes'] };
  const text = field('text', 'string', { childType: 'string' });
  const map = field('map', 'document', { childType: 'map', properties: [text] });

  // The text has no children to lose. The map has one, so a fitted copy with none fails the check
  // 0 >= 1.
  expect([text, map].map((copy) => canPasteInto(place, copy, model))).toEqual([true, false]);
});
