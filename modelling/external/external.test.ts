import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Definition, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getItemByPath } from '../navigation.ts';
import { expandExternalCollectionReferences } from './expandEntities.ts';
import { findModelItemByRelativePath, getRelativePathSteps } from './findModelItem.ts';

const city: Field = { id: 'city', type: 'string', name: 'city' };
const address: Definition = { id: 'address', type: 'document', name: 'address', properties: [city] };

const createModel = (id: string, model: Partial<Model>): Model => ({ id, appTarget: 'JSON', modelName: id, ...model });

const list: Field = { id: 'list', type: 'array', name: 'list', properties: [{ ...city, arrayItem: true }] };
const shop = createModel('shop', {
  buckets: [{ id: 'sales', name: 'sales/eu' }],
  collections: [
    { id: 'customer', collectionName: 'customer', bucketId: 'sales', properties: [address] },
    { id: 'order', collectionName: 'order', parentCollection: 'customer', properties: [city] },
    { id: 'lost', collectionName: 'lost', properties: [list] },
  ],
  definitions: { id: 'block', type: 'definitions', properties: [{ ...address, id: 'shared' }] },
});

test.each([
  ['#/sales%2Feu', 'sales'],
  ['#/sales%2Feu/customer/properties/address/properties/city', 'city'],
  ['#/sales%2Feu/customer/order', 'order'],
  ['#/customer', 'customer'],
  ['#/definitions/address/properties/city', 'city'],
  ['#/definitions/address', 'shared'],
  ['#/lost/properties/list/properties/0', 'city'],
  ['#/sales%2Feu/gone', undefined],
  ['#/', undefined],
])('%s leads to %s', (path, id) => {
  expect(findModelItemByRelativePath(shop, getRelativePathSteps(path))?.id).toBe(id);
});

test('an entity that refers to a definition becomes one of its own, and paths follow', () => {
  const customer: Definition = { ...address, id: 'customer', definitionEntityType: 'collection' };
  const refer = (id: string, refType: Field['refType'], refIdPath: string[]) => ({
    id,
    collectionName: id,
    type: 'reference',
    refType,
    ref: refIdPath.at(-1),
    refIdPath,
  });
  const model = createModel('model', {
    collections: [
      refer('home', 'model', ['model', 'block', 'address']),
      refer('buyer', 'vodaravo', ['model', 'v', 'customer']),
    ],
    relationships: [
      { id: 'r', name: 'r', parentField: [['home', 'address', 'city']], childField: [['buyer', 'customer', 'city']] },
    ],
    definitions: { id: 'block', properties: [address] },
    vodaravoDefinitions: { id: 'v', properties: [customer] },
  });

  const expanded = expandExternalCollectionReferences(jsonTarget, model);
  const [home, buyer] = expanded.collections ?? [];
  const [relationship] = expanded.relationships ?? [];

  expect(home).toMatchObject({ id: 'home', type: 'object', properties: [{ name: 'city' }] });
  expect(buyer).toBe(model.collections?.[1]);
  expect(relationship?.childField).toEqual([['buyer', 'customer', 'city']]);
  expect(getItemByPath(expanded, relationship?.parentField?.[0] as string[])).toMatchObject({ name: 'city' });
  expect(expandExternalCollectionReferences(jsonTarget, expanded)).toBe(expanded);
});
