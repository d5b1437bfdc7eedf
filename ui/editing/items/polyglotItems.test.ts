import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { Definition } from '../../../model/field.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { addItemRow, changeItemProperty, removeItemRow } from './changeItemProperty.ts';
import { replaceCollectionByAttributes } from '../../../modelling/edits/polyglotItems.ts';

const definition: Definition = {
  id: 'product',
  type: 'object',
  name: 'Product',
  definitionEntityType: 'collection',
  properties: [{ id: 'sku', type: 'string', name: 'sku' }],
  indexes: [
    { id: 'bySku', name: 'by sku', unique: true },
    { id: 'byName', name: 'by name' },
  ],
};
const model = {
  ...shopModel,
  collections: [
    ...(shopModel.collections ?? []),
    { id: 'products', collectionName: 'products', type: 'reference', refType: 'vodaravo' as const, ref: 'product' },
  ],
  vodaravoDefinitions: { id: 'polyglot', properties: [definition] },
};
const selected: SelectedItem = { category: 'collection', path: ['products'] };

test('an entity of a polyglot model keeps only where it differs', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(modelReplaced({ model }));
  const row = { selected, parentFieldKeyword: 'indexes' };
  dispatch(
    changeItemProperty({ selected, parentObject: 'indexes', objectId: 'bySku', fieldKeyword: 'name', value: 'SKU' }),
  );
  dispatch(removeItemRow({ ...row, id: 'byName' }));
  dispatch(addItemRow({ ...row, additionalData: { id: 'own' } }));
  dispatch(changeItemProperty({ selected, fieldKeyword: 'description', value: 'For sale' }));

  expect(getState().mainModel.collections?.at(-1)).toEqual({
    ...model.collections.at(-1),
    description: 'For sale',
    referenceDiff: {
      indexes: [
        { id: 'bySku', name: 'SKU' },
        expect.objectContaining({ id: 'own' }),
        { id: 'byName', quorvelanMeta: { removedFromReferenceDiff: true } },
      ],
    },
  });
});

test('it can take over the content', () => {
  const products = replaceCollectionByAttributes(mongoDbTarget, model, 'products').collections?.at(-1);
  expect(products).toMatchObject({
    id: 'products',
    collectionName: 'products',
    type: 'object',
    properties: [{ name: 'sku' }],
  });
});
