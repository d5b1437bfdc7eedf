/*
 * Checks how an item of another file is found, first by a path alone, then by a link that holds
 * both an id and a path. The small models built here reuse names under different ids, so the id in
 * a result shows which item was matched.
 */
import { expect, test } from 'vitest';
import type { Definition, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { findModelItemByRelativePath, getRelativePathSteps, locateInFile } from './findModelItem.ts';

const city: Field = { id: 'city', type: 'string', name: 'city' };
const address: Definition = { id: 'address', type: 'document', name: 'address', properties: [city] };

const createModel = (id: string, model: Partial<Model>): Model => ({ id, appTarget: 'JSON', modelName: id, ...model });

const list: Field = { id: 'list', type: 'array', name: 'list', properties: [{ ...city, arrayItem: true }] };
/**
 * The definition is named address but has the id shared, which tells it from the field address in
 * customer. The entity order has no container of its own and is reached through its parent.
 */
const shop = createModel('shop', {
  buckets: [{ id: 'sales', name: 'sales/eu' }],
  collections: [
    { id: 'customer', collectionName: 'customer', bucketId: 'sales', properties: [address] },
    { id: 'order', collectionName: 'order', parentCollection: 'customer', properties: [city] },
    { id: 'lost', collectionName: 'lost', properties: [list] },
  ],
  definitions: { id: 'block', type: 'definitions', properties: [{ ...address, id: 'shared' }] },
});

// The slash in the name sales/eu is written as %2F, so that it doesn't separate two steps. The
// container can be left out, as in #/customer, and an array item goes by its position.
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

test('a link follows its object in a model, whatever stands in its place, and means the one of two that was picked', () => {
  const definitions = { id: 'block', type: 'definitions' as const };
  // The id address now belongs to homeAddress, while office has the name address. Both collections
  // are called orders, so only the id tells them apart.
  const people = createModel('people', {
    collections: ['one', 'two'].map((id) => ({ id, collectionName: 'orders' })),
    definitions: {
      ...definitions,
      properties: [
        { ...address, name: 'homeAddress' },
        { ...address, id: 'office', properties: [] },
      ],
    },
  });
  const file = {
    filePath: 'people.json',
    typeOfJson: 'quorvelanSchema',
    jsonData: people,
    target: jsonTarget,
  } as const;
  const locate = (externalItemId: string, fieldRelativePath: string) => {
    const found = locateInFile(file, { externalItemId, fieldRelativePath });
    return [found?.item.id, found?.fieldRelativePath];
  };
  // The id wins over the path while an item has it, and the path that comes back holds the current
  // name.
  expect(locate('address', '#/definitions/address')).toEqual(['address', '#/definitions/homeAddress']);
  // No item has this id, so the path decides.
  expect(locate('gone', '#/definitions/address')).toEqual(['office', '#/definitions/address']);
  expect(locate('two', '#/orders')).toEqual(['two', '#/orders']);
});
