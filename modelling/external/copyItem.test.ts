/*
 * Copies items of another file into a model with a different target, and checks which fields
 * arrive and what becomes of their types and required flags.
 */
import { expect, test } from 'vitest';
import { jsonTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { copyExternalItem } from './copyItem.ts';

test('a copy for a target without choices has the fields of all alternatives', () => {
  const properties = ['card', 'iban'].map((name) =>
    field(`by ${name}`, 'document', { subschema: true, properties: [field(name, 'string', { required: true })] }),
  );
  const either = field('either', 'choice', { choice: 'oneOf', properties });
  const payment = field('payment', 'document', { properties: [field('id', 'string'), either] });
  const file = {
    filePath: 'shop.json',
    typeOfJson: 'quorvelanSchema',
    target: jsonTarget,
    jsonData: modelOf([entity('orders', [payment])]),
  } as const;

  const copy = copyExternalItem({
    file,
    item: payment,
    target: exampleTarget,
    files: { models: new Map(), failures: new Map() },
    id: 'copy',
  });
  // The choice and its alternatives are gone, and their fields stand beside id. Each of card and
  // iban was required only within its own alternative, so in the joined document neither is. The
  // field id never had the flag and stays without it.
  expect(copy.field.properties?.map(({ name, required }) => [name, required])).toEqual([
    ['id', undefined],
    ['card', false],
    ['iban', false],
  ]);
});

test('the fields of a copy for a table have the types of columns, and others those of parts of one', () => {
  const product = entity('product', [field('pid', 'number', { mode: 'integer' }), field('size', 'string')]);
  const copy = (isForEntity: boolean) =>
    copyExternalItem({
      file: { filePath: 'a', typeOfJson: 'quorvelanSchema', target: polyglotTarget, jsonData: modelOf([product]) },
      item: product,
      target: exampleTarget,
      files: { models: new Map(), failures: new Map() },
      id: 'copy',
      isForEntity,
    }).field.properties?.map(({ type, childType }) => [type, childType].join(' ').trim());
  // With the flag, the fields of product are fitted as columns of their own. Without it, they are
  // fitted as content of the single field product, which gives them the JSON types.
  expect(copy(true)).toEqual(['numeric int', 'string varchar']);
  expect(copy(false)).toEqual(['jsonNumber', 'jsonString']);
});
