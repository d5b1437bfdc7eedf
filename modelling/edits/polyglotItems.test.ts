import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { replaceCollectionByAttributes } from './polyglotItems.ts';

test('an entity gets its fields from where its definition has them', () => {
  const refer = (id: string) => ({ type: 'reference', refType: 'model', ref: id, refIdPath: ['model', 'block', id] });
  const address = {
    id: 'address',
    name: 'address',
    type: 'document',
    properties: [{ id: 'x', name: 'city', type: 'string' }],
  };
  const model = {
    id: 'model',
    appTarget: 'MONGODB',
    modelName: '',
    collections: [{ id: 'homes', collectionName: 'homes', ...refer('home') }],
    views: [
      {
        id: 'view',
        name: 'view',
        properties: [{ id: 'shown', type: 'reference', refIdPath: ['homes', 'home', 'address', 'x'] }],
      },
    ],
    definitions: {
      id: 'block',
      type: 'definitions',
      properties: [{ id: 'home', name: 'home', ...refer('address') }, address],
    },
  } as unknown as Model;

  const { collections: [homes] = [], views: [view] = [] } = replaceCollectionByAttributes(
    mongoDbTarget,
    model,
    'homes',
  );
  expect(homes).toMatchObject({ type: 'object', collectionName: 'homes', properties: [{ name: 'city' }] });
  expect(homes).not.toHaveProperty('refIdPath');
  expect(view?.properties?.[0]?.refIdPath).toEqual(['homes', homes?.properties?.[0]?.id]);
});
