/*
 * Checks how ids of a path resolve against one small model, whose address definition is reachable
 * directly and through a person's reference. The tables cover where a path runs into that
 * reference and which category its item has.
 */
import { expect, test } from 'vitest';
import type { Field } from '../model/field.ts';
import type { Model } from '../model/model.ts';
import { getItemCategory } from './itemCategory.ts';
import { getPathOfRootReference } from './structure.ts';

const city: Field = { id: 'city', type: 'string' };
const home: Field = { id: 'home', type: 'reference', refType: 'model', refIdPath: ['model', 'block', 'address'] };
const address: Field = { id: 'address', type: 'document', properties: [city] };

const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: 'Shop',
  buckets: [{ id: 'shop', name: 'Shop', collectionIds: ['person'] }],
  collections: [
    { id: 'person', collectionName: 'Person', properties: [home] },
    { id: 'pet', collectionName: 'Pet', parentCollection: 'person' },
    { id: 'log', collectionName: 'Log' },
  ],
  definitions: { id: 'block', type: 'definitions', properties: [address] },
};

// The answer depends on how far a path goes past home: ending there or one id later gives the path
// of home, two ids later gives undefined. The last row starts with the model's id and meets no
// reference, so it comes back whole.
test.each([
  [
    ['person', 'home'],
    ['person', 'home'],
  ],
  [
    ['person', 'home', 'address'],
    ['person', 'home'],
  ],
  [['person', 'home', 'address', 'city'], undefined],
  [
    ['model', 'block', 'address', 'city'],
    ['model', 'block', 'address', 'city'],
  ],
])('the reference that %j runs into', (path, reference) => {
  expect(getPathOfRootReference(model, path)).toEqual(reference);
});

test.each([
  [[], 'model'],
  [['person'], 'collection'],
  [['pet'], 'nestedCollection'],
  [['shop'], 'bucket'],
  [['model', 'block'], 'definitions'],
  [['model', 'block', 'address'], 'field'],
  [['person', 'home'], 'field'],
  [['person', 'home', 'address'], 'referenceRoot'],
  [['person', 'home', 'address', 'city'], 'reference'],
])('the item at %j is a %s', (path, category) => {
  expect(getItemCategory(model, path)).toBe(category);
});
