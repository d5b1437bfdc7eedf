/*
 * Tests what happens to an entity whose content comes from a definition of the polyglot model when
 * it is edited, duplicated, emptied or given content of its own. The shared model ends with the
 * collection products, a reference to the definition product. Edits through that reference are
 * expected in its referenceDiff, while the definition stays as it is. Paths lead from the entity
 * through the id of the definition to the field, as in products, product, sku. The tests build
 * their variants by spreading the shared constants and don't change them.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { Extended, Definition } from '../../../model/field.ts';
import { findChild, getChildren } from '../../../modelling/edits/fieldTree.ts';
import { getSettings } from '../../../modelling/pane/settings.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { addField } from '../fields/addFields.ts';
import { replaceByAttributes } from '../fields/addReferences.ts';
import { changeFieldBusinessName } from '../fields/fieldNames.ts';
import { changeForeignOfField } from '../fields/foreignKeys.ts';
import { cutPasteDroppedFields } from '../fields/moveFields.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { addItemRow, changeItemProperty, removeItemRow } from './changeItemProperty.ts';
import { copyDefinitionIntoEntity } from '../../../modelling/edits/polyglotItems.ts';
import { deleteSelected } from './deleteSelected.ts';
import { getMessageForFieldsDeleteModal } from './lossOfFields.ts';
import { duplicateSelected } from './pasteItems.ts';

/**
 * Two indexes are needed because the first test renames one and removes the other. The single
 * field matters as well: deleting it leaves the entity without any.
 */
const definition: Extended<Definition> = {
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
/**
 * The collection has no properties of its own; its ref is the id of the definition. It has to stay
 * last, since the tests reach it with at(-1) and replace it with with(-1, ...).
 */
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
  // Adding and removing an index share these arguments. The change of a name addresses its index
  // through parentObject and objectId instead.
  const row = { selected, parentFieldKeyword: 'indexes' };
  dispatch(
    changeItemProperty({ selected, parentObject: 'indexes', objectId: 'bySku', fieldKeyword: 'name', value: 'SKU' }),
  );
  dispatch(removeItemRow({ ...row, id: 'byName' }));
  dispatch(addItemRow({ ...row, additionalData: { id: 'own' } }));
  dispatch(changeItemProperty({ selected, fieldKeyword: 'description', value: 'For sale' }));

  // Each edit of an index leaves one entry: the changed one holds just its id and new name, the
  // added one follows, and the removed one is only a mark. Repeating unique: true for bySku would
  // fail the test, as that doesn't differ. The description belongs to the entity itself and stands
  // outside referenceDiff.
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

test('deleting a field of it asks where an index of the polyglot model names that field', () => {
  const ask = (keyId: string): string => {
    // The definition gets a single index with a single key, so that the keyId is all that varies
    // between the two questions.
    const product = { ...definition, indexes: [{ id: 'index', key: [{ keyId }] }] };
    const derived = { ...model, vodaravoDefinitions: { id: 'polyglot', properties: [product] } };
    // The path of the field starts at the entity, but the index that names the field stands in the
    // definition, so it has to be found through the reference.
    return getMessageForFieldsDeleteModal({ target: mongoDbTarget, model: derived }, [['products', 'product', 'sku']]);
  };

  // A key on sku gives a message that ends with the name of the field. A key on another id gives
  // an empty message, as that index loses nothing.
  expect(ask('sku')).toMatch(/sku$/);
  expect(ask('other')).toBe('');
});

test('it can take over the content', () => {
  const products = copyDefinitionIntoEntity(mongoDbTarget, model, 'products').collections?.at(-1);
  // Id and name of the collection stay, while type and properties come from the definition. The
  // field is compared by name alone, which leaves its id open.
  expect(products).toMatchObject({
    id: 'products',
    collectionName: 'products',
    type: 'object',
    properties: [{ name: 'sku' }],
  });
});

test('its references then lead to definitions of its own', () => {
  // The path leads to unit inside the definition's own definitions, so it would be wrong for an
  // entity that holds a copy of them.
  const refIdPath = ['shop', 'polyglot', 'product', 'own', 'unit'];
  const size = { id: 'size', type: 'reference', refType: 'internal', ref: 'unit', refIdPath } as const;
  // The two point at each other: size to unit by ref and refIdPath, unit back to size by
  // definitionRefs. Taking over the content has to rewrite both directions.
  const unit = { id: 'unit', type: 'string', definitionRefs: [['shop', 'polyglot', 'product', 'size']] };
  const product = { ...definition, properties: [size], definitions: { id: 'own', properties: [unit] } };
  const derived = { ...model, vodaravoDefinitions: { id: 'polyglot', properties: [product] } };

  const { properties: [field] = [], definitions } = copyDefinitionIntoEntity(
    mongoDbTarget,
    derived,
    'products',
  ).collections!.at(-1)!;
  const [copy] = definitions?.properties ?? [];
  // The path now starts at products and runs through the entity's own definitions to the copy. The
  // ids are read from the result because the test doesn't fix what they are.
  expect(field).toMatchObject({ ref: copy?.id, refIdPath: ['products', definitions?.id, copy?.id] });
  expect(copy?.definitionRefs).toEqual([['products', field?.id]]);
});

test('its duplicate is known to the definition', () => {
  const { dispatch, getState } = createShopStore();
  // The shared fixture has only a ref. Here the reference also gets the full path to its
  // definition.
  const products = { ...model.collections.at(-1)!, refIdPath: ['shop', 'polyglot', 'product'] };
  dispatch(modelReplaced({ model: { ...model, collections: model.collections.with(-1, products) } }));
  // The action takes what it copies from the selection in the store, so this has to come first.
  dispatch(setSelectedObject(selected));
  dispatch(duplicateSelected);

  const { collections, vodaravoDefinitions } = getState().mainModel;
  // The list is expected to hold the path of the duplicate and nothing else, as the definition
  // starts without definitionRefs.
  expect(vodaravoDefinitions?.properties?.[0]?.definitionRefs).toEqual([[collections?.at(-1)?.id]]);
});

test('an edit below a definition of the model that is a reference stays with that one', () => {
  const { dispatch, getState } = createShopStore();
  // This definition of the model is itself a reference to the polyglot one, so the path below
  // passes through article and then product before it reaches sku.
  const article = { id: 'article', type: 'reference', refType: 'vodaravo', ref: 'product' } as const;
  dispatch(modelReplaced({ model: { ...model, definitions: { id: 'definitions', properties: [article] } } }));
  const path = ['shop', 'definitions', 'article', 'product', 'sku'];
  dispatch(
    changeItemProperty({ selected: { category: 'field', path }, fieldKeyword: 'description', value: 'Printed' }),
  );

  const { definitions, vodaravoDefinitions } = getState().mainModel;
  // Comparing by identity shows that the polyglot definitions weren't even rebuilt. The change
  // stands in the referenceDiff of article, with the id of the field and the one property that
  // differs.
  expect(vodaravoDefinitions).toBe(model.vodaravoDefinitions);
  expect(definitions?.properties?.[0]?.referenceDiff).toEqual({ properties: [{ id: 'sku', description: 'Printed' }] });
});

test('a table has its own foreign key on a field that was added to its definition before that got its own content', () => {
  const { dispatch, getState } = createShopStore();
  // The mark says that this field was added to the reference. It stands only in the referenceDiff
  // of article, not in product.
  const unit = { id: 'unit', type: 'string', name: 'unit', quorvelanMeta: { referenceDiffField: true } };
  const reference = { type: 'reference', refType: 'vodaravo', ref: 'product' } as const;
  const article = {
    ...reference,
    id: 'article',
    name: 'article',
    definitionRefs: [['offers']],
    referenceDiff: { properties: [unit] },
  };
  const refIdPath = ['shop', 'definitions', 'article'];
  // The table refers to article, which in turn refers to product, so its fields come through two
  // references.
  const offers = {
    id: 'offers',
    collectionName: 'offers',
    type: 'reference',
    refType: 'model',
    ref: 'article',
    refIdPath,
  } as const;
  const definitions = { id: 'definitions', properties: [article] };
  dispatch(modelReplaced({ model: { ...model, collections: [...model.collections, offers], definitions } }));

  // From here on article has content of its own in place of the reference to product.
  dispatch(replaceByAttributes({ path: refIdPath }));
  // The field is looked up by name, since its id may be another one after the content was taken
  // over.
  const added = getChildren(getState().mainModel, ['offers', 'article']).find(({ name }) => name === 'unit')!;
  const path = ['offers', 'article', added.id];
  dispatch(changeForeignOfField({ path, value: ['customers', 'customerId'] }));
  // Reading back by the path of the table shows that both name and foreign key are found there.
  expect(findChild(getState().mainModel, path)).toMatchObject({ name: 'unit', foreignCollection: 'customers' });
});

test('a derived field is found as it differs, and leaves its entity as a copy', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(modelReplaced({ model }));
  const path = ['products', 'product', 'sku'];
  dispatch(changeFieldBusinessName({ path, value: 'code' }));
  dispatch(changeForeignOfField({ path, value: ['customers', 'customerId'] }));
  // The field is found with its differences applied, although the definition has neither the name
  // code nor a foreign key.
  expect(findChild(getState().mainModel, path)).toMatchObject({ name: 'code', foreignCollection: 'customers' });

  dispatch(cutPasteDroppedFields({ paths: [path], targetPath: ['orders'] }));
  const moved = getChildren(getState().mainModel, ['orders']).at(-1);
  // Both differences have to come along, because in orders there is no reference left to add them.
  expect(moved).toMatchObject({ name: 'code', foreignCollection: 'customers' });
  // The id sku is that of the field in the definition, so the moved field needs one of its own.
  expect(moved?.id).not.toBe('sku');
});

test('an edit below a field that has another parent here than in the definition leaves its siblings whole', () => {
  const unit = { id: 'unit', type: 'string', name: 'unit' };
  const size = { id: 'size', type: 'document', name: 'size', properties: [unit] };
  const added = { quorvelanMeta: { referenceDiffField: true } };
  // Inside the entity, size and its unit are marked as added, because there they stand below
  // group, where the definition has neither.
  const moved = { ...size, ...added, properties: [{ ...unit, ...added }] };
  const group = { id: 'group', type: 'document', name: 'group', ...added, properties: [moved] };
  // The diff holds size twice: once inside group, and once as deleted at the top, where the
  // definition has it.
  const referenceDiff = { properties: [group, { id: 'size', referenceDiffDeleted: true }] };
  const { dispatch, getState } = createShopStore();
  dispatch(
    modelReplaced({
      model: {
        ...model,
        collections: model.collections.with(-1, { ...model.collections.at(-1)!, referenceDiff }),
        vodaravoDefinitions: { id: 'polyglot', properties: [{ ...definition, properties: [size] }] },
      },
    }),
  );
  const path = ['products', 'product', 'group', 'size'];
  dispatch(addField({ path }));

  // The field unit has to survive beside the new one. The edit must start from size as it stands
  // below group, with its content, and not lose what was there.
  expect(getChildren(getState().mainModel, path).map(({ name }) => name)).toEqual(['unit', 'New Field']);
});

test('the pane offers of a derived field only what may differ', () => {
  const path = ['products', 'product', 'sku'];
  const [details] = getSettings({ target: mongoDbTarget, model, category: 'field', path }, definition.properties?.[0]);
  // The flag may be left out of a setting, so it is turned into a plain boolean for the
  // comparison.
  const isDisabled = (keyword: string) =>
    Boolean(details?.structure.find((each) => each.fieldKeyword === keyword)?.disabled);

  // Description and type may differ from the definition and stay open, whereas dependencies is
  // disabled.
  expect(['description', 'type', 'dependencies'].map(isDisabled)).toEqual([false, false, true]);
});

test('after its last field, a derived entity is selected', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(modelReplaced({ model }));
  // This is the only field of the definition, so no sibling is left to select after it is deleted.
  dispatch(setSelectedObject({ category: 'field', path: ['products', 'product', 'sku'] }));
  dispatch(deleteSelected);
  // The selection goes one step up to the path that ends with the definition's id, as a
  // referenceRoot and not as the collection.
  expect(getState().selection.selectedObject).toEqual({ category: 'referenceRoot', path: ['products', 'product'] });
});
