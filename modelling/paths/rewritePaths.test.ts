/*
 * Checks that id paths stored in different parts of a model follow a moved item. Both tests start
 * from one shared model, and the second adds a container to a copy of it. Identity counts as much
 * as content here: what has no matching path must come back as the same object.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { replaceFieldPaths } from './rewritePaths.ts';

const model: Model = {
  id: 'model',
  appTarget: 'MONGODB',
  modelName: '',
  collections: [
    {
      id: 'order',
      collectionName: 'Order',
      properties: [
        { id: 'buyer', type: 'string', foreignField: ['customer', 'address', 'number'] },
        { id: 'total', type: 'numeric' },
      ],
      definitions: {
        id: 'internal',
        properties: [{ id: 'price', type: 'numeric', definitionRefs: [['order', 'total']] }],
      },
    },
  ],
  relationships: [
    { id: 'places', name: 'places', parentField: [['customer', 'address', 'number']], childField: ['order', 'buyer'] },
  ],
  definitions: { id: 'block', properties: [] },
};

test('every path that the model stores follows a moved field, and all else is shared', () => {
  const change = { oldPath: ['customer', 'address'], newPath: ['customer', 'home'], idMap: { number: 'new' } };

  const changed = replaceFieldPaths(mongoDbTarget, model, [change]);

  // The two ids of `oldPath` give way to `newPath`, and the rest, `number`, goes through the map.
  expect(changed.collections?.[0]?.properties?.[0]?.foreignField).toEqual(['customer', 'home', 'new']);
  // `parentField` holds a list of paths, `childField` a single one, and both keep their form.
  expect(changed.relationships).toEqual([
    { id: 'places', name: 'places', parentField: [['customer', 'home', 'new']], childField: ['order', 'buyer'] },
  ]);
  // `toEqual` would also accept a copy, so only `toBe` shows that untouched parts are shared.
  expect(changed.collections?.[0]?.properties?.[1]).toBe(model.collections?.[0]?.properties?.[1]);
  expect(changed.definitions).toBe(model.definitions);
  expect(replaceFieldPaths(mongoDbTarget, model, [{ oldPath: ['gone'], newPath: ['new'] }])).toBe(model);
});

test('keys of a container follow, too', () => {
  const indexes = [{ id: 'index', indxKey: [{ id: 'row', path: ['order', 'total'], type: 'ascending' }] }];
  const buckets = [{ id: 'bucket', name: 'Shop', indexes }];
  const change = { oldPath: ['order'], newPath: ['order', 'details'] };

  // The target's configuration tells which lists of a container hold keys. Only the beginning
  // `['order']` is replaced, and `total` is kept behind it.
  expect(replaceFieldPaths(couchbaseTarget, { ...model, buckets }, [change]).buckets).toEqual([
    {
      id: 'bucket',
      name: 'Shop',
      indexes: [{ id: 'index', indxKey: [{ id: 'row', path: ['order', 'details', 'total'], type: 'ascending' }] }],
    },
  ]);
});
