/*
 * Both tests put a small model into the shop store, dispatch the thunks as the properties pane
 * would, and compare the part of the model that should have changed. The first edits a field that
 * is reached through a reference, the second a block inside one of a field's several types. Since
 * the edits go through the real store, name checks and the cleaning of dependent values run along.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../../model/field.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { addItemRow, changeItemProperty } from './changeItemProperty.ts';

test('the first edit inside of what another file defines marks names that stand there twice, as opening does', () => {
  // Two ids with the same name: this is the duplicate that has to be found.
  const name = (id: string): Field => ({ id, type: 'string', name: 'name' });
  const person = { id: 'person', type: 'document', name: 'person', link: 'people.json', definitionRefs: [['a', 'b']] };
  const definition = { ...person, properties: [name('first'), name('last')] };
  const refIdPath = [shopModel.id, 'files', 'person'];
  const reference: Field = { id: 'b', name: 'buyer', type: 'reference', refType: 'external', ref: 'person', refIdPath };
  const { dispatch, getState } = createShopStore();
  dispatch(
    modelReplaced({
      model: {
        ...shopModel,
        externalDefinitions: { id: 'files', type: 'definitions', properties: [definition] },
        collections: [{ id: 'a', collectionName: 'a', properties: [reference] }],
      },
    }),
  );
  // The path runs on through the reference: collection 'a', its field 'b', the definition
  // 'person', and there the field 'first'.
  const selected = { category: 'field', path: ['a', 'b', 'person', 'first'] } as const;
  dispatch(changeItemProperty({ selected, fieldKeyword: 'description', value: 'given' }));

  const error = { name: 'duplicate' };
  // Only 'first' was edited, yet 'last' gets an entry too, which holds nothing but the error. Both
  // stand in the difference kept on the reference.
  expect(getState().mainModel.collections?.[0]?.properties?.[0]?.referenceDiff?.properties).toEqual([
    { id: 'first', description: 'given', error },
    { id: 'last', error },
  ]);
});

test('one of several types gets its blocks as a field of that type alone does', () => {
  const { dispatch, getState } = createShopStore();
  const types = [
    { id: 'object', type: 'document', childType: 'object' },
    { id: 'null', type: 'null' },
  ];
  const field: Field = { id: 'f', name: 'f', type: 'multiple', multipleTypes: types };
  const collections = [{ id: 'a', collectionName: 'a', properties: [field] }];
  dispatch(modelReplaced({ model: { ...shopModel, appTarget: 'JSON', collections } }));

  const selected = { category: 'field', path: ['a', 'f'] } as const;
  // An entry of a property path names a list by its key and one member by its id, here the first
  // of the two types.
  const object = { key: 'multipleTypes', id: 'object' };
  // A fixed id lets the next step address the block that this one creates.
  const additionalData = { id: 'names' };
  dispatch(addItemRow({ selected, parentFieldKeyword: 'propertyNames', propertyPath: [object], additionalData }));
  const propertyPath = [object, { key: 'propertyNames', id: 'names' }];
  dispatch(changeItemProperty({ selected, propertyPath, fieldKeyword: 'minLength', value: 3 }));
  // The block is stored as a plain object, not as a list with one row, and the other type stays as
  // it was.
  expect(getState().mainModel.collections?.[0]?.properties?.[0]?.multipleTypes).toEqual([
    { ...types[0], propertyNames: { id: 'names', minLength: 3 } },
    types[1],
  ]);
});
