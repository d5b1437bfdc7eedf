import { expect, test } from 'vitest';
import type { Field } from '../../../model/field.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { changeItemProperty } from './changeItemProperty.ts';

test('the first edit inside of what another file defines marks names that stand there twice, as opening does', () => {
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
  const selected = { category: 'field', path: ['a', 'b', 'person', 'first'] } as const;
  dispatch(changeItemProperty({ selected, fieldKeyword: 'description', value: 'given' }));

  const error = { name: 'duplicate' };
  expect(getState().mainModel.collections?.[0]?.properties?.[0]?.referenceDiff?.properties).toEqual([
    { id: 'first', description: 'given', error },
    { id: 'last', error },
  ]);
});
