/*
 * Compiles the schema for MongoDB models once and validates a small shop model against it. Each
 * failing case replaces top-level properties of that valid model, so the place of the error shows
 * which rule rejected it.
 */
import { Ajv } from 'ajv';
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../builtInTargets.ts';
import { getPersistenceSchema } from './persistenceSchema.ts';

const validate = new Ajv({ strict: false }).compile(getPersistenceSchema(mongoDbTarget));

/**
 * The empty `minLength` is a cleared number, which the number pattern accepts as empty text, and
 * `owner` is undeclared, which the schema allows.
 */
const name = { id: 'name', type: 'string', name: 'name', required: true, minLength: '', owner: { of: 'another tool' } };
const sources = [{ id: 'origin', sourceId: 'script' }];
const orders = {
  id: 'orders',
  collectionName: 'orders',
  properties: [{ ...name, sources }],
  definitions: { properties: [name] },
};
const model = { id: 'model', appTarget: 'MONGODB', modelName: 'Shop', collections: [orders], views: null };

test('a stored model fits the schema of its target', () => {
  // These 19 digits pass as text because the pattern takes 16 or more; "short" in a case below
  // doesn't.
  const long = { ...name, type: 'numeric', maximum: '9223372036854775807' };
  expect(validate({ ...model, collections: [{ ...orders, properties: [long] }] })).toBe(true);
  expect(validate(model)).toBe(true);
});

test.each<[string, object, string]>([
  ['of another target', { appTarget: 'JSON' }, '/appTarget'],
  ['without a list of entities', { collections: {} }, '/collections'],
  ['with an entity that nothing can refer to', { collections: [{ collectionName: 'orders' }] }, '/collections/0'],
  [
    'with text for a number, in a field of a definition',
    { definitions: { properties: [{ ...name, properties: [{ ...name, minLength: 'short' }] }] } },
    '/definitions/properties/0/properties/0/minLength',
  ],
  [
    'with a single value for the rows of a list',
    { collections: [{ ...orders, indexes: [{ id: 'index', key: 'name' }] }] },
    '/collections/0/indexes/0/key',
  ],
])('a model %s does not', (_what, change, place) => {
  validate({ ...model, ...change });

  // Ajv keeps the errors of the latest call on the function and by default stops at the first one.
  expect(validate.errors?.[0]?.instancePath).toBe(place);
});
