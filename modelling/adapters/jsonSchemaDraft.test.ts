/*
 * Checks that a field is reworded for a draft of JSON Schema and then loses what the draft lacks,
 * by comparing whole models that hold one field.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { Extended, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { migrateJsonSchemaSpec } from './jsonSchemaDraft.ts';

type Values = Partial<Extended<Field>> & Pick<Field, 'type'>;

const modelOf = (values: Values): Model => ({
  id: 'm',
  appTarget: 'JSON',
  modelName: 'm',
  collections: [{ id: 'e', collectionName: 'e', properties: [{ id: 'f', name: 'f', ...values }] }],
});
const number = { type: 'numeric', childType: 'number' };

// With minimum 1, an exclusive 1 counts as tighter, so draft-04 marks the limit as exclusive; with
// maximum 5, an exclusive 9 is looser and goes. Rewording has to come before removal, or the value
// of const would be lost before it reaches enum.
test.each<[JsonSchemaDraft, Values, Values]>([
  ['draft-06', { ...number, minimum: 1, exclusiveMinimum: true }, { ...number, exclusiveMinimum: 1 }],
  ['draft-06', { ...number, maximum: 9, exclusiveMaximum: false }, { ...number, maximum: 9 }],
  ['draft-04', { ...number, minimum: 1, exclusiveMinimum: 1 }, { ...number, minimum: 1, exclusiveMinimum: true }],
  ['draft-04', { ...number, maximum: 5, exclusiveMaximum: 9 }, { ...number, maximum: 5 }],
  ['draft-04', { type: 'string', const: 'a', examples: ['b', 'c'] }, { type: 'string', enum: ['a'], sample: 'b' }],
  ['2020-12', { type: 'string', sample: 'b' }, { type: 'string', examples: ['b'] }],
  ['draft-07', { type: 'string', anchor: 'a', readOnly: true }, { type: 'string', readOnly: true }],
  ['draft-06', { type: 'string', format: 'uuid' }, { type: 'string' }],
])('in %s, %j is %j', (draft, values, expected) => {
  expect(migrateJsonSchemaSpec({ target: jsonTarget, model: modelOf(values), draft })).toEqual(modelOf(expected));
});

test('a model that fits the draft stays the same', () => {
  // No draft offers this format, so it is kept as entered by hand; dependentSchemas is exempt from
  // removal.
  const model = modelOf({ type: 'string', format: 'our own', enum: ['a'], dependentSchemas: '{}' });
  // The very same object is expected, not an equal copy.
  expect(migrateJsonSchemaSpec({ target: jsonTarget, model, draft: 'draft-04' })).toBe(model);
});
