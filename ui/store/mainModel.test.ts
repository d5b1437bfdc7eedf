/*
 * Runs single actions of `mainModel.ts` on a small model and checks where items land, which one is
 * replaced, and that an action without effect gives back the very same object. Identity matters
 * because `followEdit` takes a different model object with the same id for an edit.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getNameById } from '../../modelling/names/getNameById.ts';
import { entitiesAdded, entityReplaced, modelPropertiesChanged, modelReplaced } from './mainModel.ts';
import { completeState, reduceWindow, type PlainAction } from './slice.ts';

const city: Field = { id: 'city', type: 'string', name: 'city' };
const model: Model = {
  id: 'shop',
  appTarget: 'JSON',
  modelName: 'Shop',
  collections: [
    {
      id: 'people',
      collectionName: 'people',
      properties: [
        { id: 'home', type: 'reference', refType: 'model', ref: 'place', refIdPath: ['shop', 'definitions', 'place'] },
      ],
    },
    { id: 'towns', collectionName: 'towns', properties: [city], definitions: { id: 'ofTowns', properties: [city] } },
  ],
  definitions: { id: 'definitions', properties: [{ id: 'place', type: 'object', name: 'place', properties: [city] }] },
};

const reduce = (mainModel: Model, action: PlainAction) => reduceWindow(completeState({ mainModel }), action).mainModel;

test('items come at their place, and are replaced by id', () => {
  // Index 1 is the place of `towns`, so the new item pushes it to 2.
  const added = reduce(model, entitiesAdded({ items: [{ id: 'new', collectionName: 'new' }], index: 1 }));
  expect(added.collections?.map(({ id }) => id)).toEqual(['people', 'new', 'towns']);

  const renamed = reduce(added, entityReplaced({ id: 'new', collectionName: 'old' }));
  expect(getNameById(renamed, 'new')).toBe('old');
  // Replacing one item must not copy its neighbours.
  expect(renamed.collections?.[0]).toBe(model.collections?.[0]);
});

// The unknown id needs `changeById` to return the list it was given, and `modelReplaced` needs the
// same of `omit` when there is no key to drop.
test.each([
  entitiesAdded({ items: [] }),
  entityReplaced({ id: 'unknown', collectionName: '' }),
  modelPropertiesChanged({ modelName: 'Shop' }),
  modelReplaced({ model }),
])('what changes nothing leaves the same model: $type', (action) => {
  expect(reduce(model, action)).toBe(model);
});
