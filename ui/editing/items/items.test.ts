/*
 * Checks how properties and rows of items are changed, which values and uses go along with a
 * change, and when a deletion asks first. Most tests dispatch thunks to a fresh shop store and
 * read the item or the layout back from its state. Those on dependent values call the cleaning
 * function directly with an old and a new item, and those on questions compare the message, where
 * an empty string means that nothing is asked.
 */
import { expect, test } from 'vitest';
import { equals, exists } from '../../../config/descriptors/conditions.ts';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { undo } from '../../store/history.ts';
import { changeLayout } from '../../store/layout.ts';
import { listRows } from '../../../model/objects.ts';
import { entityReplaced } from '../../store/mainModel.ts';
import { getChangeAction } from '../changeActions.ts';
import { modelOfDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { addReference } from '../fields/addReferences.ts';
import { cutPasteDroppedFields } from '../fields/moveFields.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { addItemRow, changeItemProperty, moveItemRow, removeItemRow } from './changeItemProperty.ts';
import { cleanItemDependencies } from '../../../modelling/edits/cleanDependencies.ts';
import { getItem } from '../../../modelling/edits/itemAccess.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { cutItem, deleteItem } from './deleteItems.ts';
import { convertToDefinition } from '../fields/convertToDefinition.ts';
import { getMessageForFieldsDeleteModal } from './lossOfFields.ts';
import { pasteFromClipboard } from './pasteItems.ts';

const orders: SelectedItem = { category: 'collection', path: ['orders'] };

/**
 * The item is looked up again at each read, so an expectation sees the state after the latest
 * dispatch and not the one at creation.
 */
const createEditor = (selected: SelectedItem) => {
  const { dispatch, getState } = createShopStore();
  return { dispatch, read: () => getItem(getState().mainModel, selected) };
};

test.each<[SelectedItem, string]>([
  [{ category: 'model', path: [] }, 'author'],
  [{ category: 'bucket', path: ['sales'] }, 'description'],
  [orders, 'description'],
  [{ category: 'view', path: ['openOrders'] }, 'description'],
  [{ category: 'field', path: ['customers', 'address', 'city'] }, 'description'],
  [{ category: 'field', path: ['shop', 'definitions', 'money'] }, 'description'],
  [{ category: 'relationship', path: ['places'] }, 'description'],
  [{ category: 'diagramView', path: ['overview'] }, 'description'],
])('a property of $category is set, and dropped when it is cleared', (selected, fieldKeyword) => {
  const { dispatch, read } = createEditor(selected);
  dispatch(changeItemProperty({ selected, fieldKeyword, value: 'Ada' }));
  expect(read()).toMatchObject({ [fieldKeyword]: 'Ada' });
  // An empty string removes the key itself, so the check below is for a missing property and not
  // for an empty value.
  dispatch(changeItemProperty({ selected, fieldKeyword, value: '' }));
  expect(read()).not.toHaveProperty(fieldKeyword);
});

test('a box takes the size of its content after a property of a field, also of a shared one', () => {
  const { dispatch, getState } = createShopStore();
  const money: SelectedItem = { category: 'field', path: ['shop', 'definitions', 'money'] };
  // This makes orders a user of the shared field. The later change is made at the path of the
  // definition, which doesn't mention orders at all.
  dispatch(addReference({ path: ['orders'], refIdPath: money.path, refType: 'model' }));
  // The list is emptied first, since adding the reference may have put orders there already. What
  // is found at the end then comes from the property change alone.
  dispatch(changeLayout((layout) => ({ ...layout, expandCollections: [] })));

  dispatch(changeItemProperty({ selected: money, fieldKeyword: 'required', value: true }));
  expect(getState().layout.expandCollections).toEqual(['orders']);
});

test('rows of a group come, change, move and go', () => {
  const { dispatch, read } = createEditor(orders);
  const parentFieldKeyword = 'indexes';
  for (const id of ['first', 'second'])
    dispatch(addItemRow({ selected: orders, parentFieldKeyword, additionalData: { id } }));
  // Here parentObject names the group and objectId the row in it. The row is found by its id, so
  // its position doesn't matter.
  dispatch(
    changeItemProperty({
      selected: orders,
      parentObject: 'indexes',
      objectId: 'second',
      fieldKeyword: 'name',
      value: 'by buyer',
    }),
  );
  // The rows were added as first (0) and second (1), so moving index 1 to 0 swaps them. The name
  // set before has to move along with its row.
  dispatch(moveItemRow({ selected: orders, fieldKeyword: 'indexes', itemIndex: 1, newIndex: 0 }));
  expect(read()?.['indexes']).toMatchObject([{ id: 'second', name: 'by buyer' }, { id: 'first' }]);

  dispatch(removeItemRow({ selected: orders, parentFieldKeyword, id: 'first' }));
  expect(read()?.['indexes']).toMatchObject([{ id: 'second' }]);
});

test('a block is there as soon as one of its properties is set', () => {
  const { dispatch, read } = createEditor(orders);
  // Without an objectId, parentObject means one block and not a list of rows.
  dispatch(changeItemProperty({ selected: orders, parentObject: 'collation', fieldKeyword: 'locale', value: 'en' }));
  expect(read()?.collation).toMatchObject({ locale: 'en' });
});

test('what is wrong with a value is noted, until it is right', () => {
  const { dispatch, read } = createEditor(orders);
  dispatch(changeItemProperty({ selected: orders, fieldKeyword: 'size', value: 'x', error: { size: true } }));
  expect(read()?.quorvelanMeta).toEqual({ validationErrors: { size: true } });
  // An error given as false takes its key out of validationErrors, and the emptied
  // validationErrors goes too. What is left is an empty quorvelanMeta, not a missing one.
  dispatch(changeItemProperty({ selected: orders, fieldKeyword: 'size', value: 3, error: { size: false } }));
  expect(read()?.quorvelanMeta).toEqual({});
});

test('a value goes when the one that it depended on does, and others after it', () => {
  // The descriptors form a chain. When isCapped turns false, size loses its condition and goes,
  // and unit goes because size no longer exists. The note has the same condition as unit, but
  // preserveOnCleanDependencies keeps it.
  const descriptors: readonly PropertyDescriptor[] = [
    { fieldKeyword: 'isCapped', fieldType: 'checkbox' },
    { fieldKeyword: 'size', fieldType: 'numeric', dependency: equals('isCapped', true) },
    { fieldKeyword: 'unit', fieldType: 'text', dependency: exists('size') },
    { fieldKeyword: 'note', fieldType: 'text', dependency: exists('size'), preserveOnCleanDependencies: true },
  ];
  const oldItem = { isCapped: true, size: 3, unit: 'MB', note: 'kept' };
  const item = { ...oldItem, isCapped: false };
  expect(cleanItemDependencies({ item, oldItem, descriptors, context: { target: mongoDbTarget } })).toEqual({
    isCapped: false,
    note: 'kept',
  });
});

test('of two inputs for one property, the one that is shown now must offer the value', () => {
  // Both descriptors have the same fieldKeyword and differ in the storage that shows them and in
  // their options. Storage changes from row to column, so the value is measured against the second
  // list: 4k is only in the first one and is dropped, while 8k is in both and stays.
  const page = (storage: string, ...options: string[]): PropertyDescriptor => ({
    fieldKeyword: 'page',
    fieldType: 'select',
    options,
    dependency: { key: 'storage', value: storage },
  });
  const descriptors = [page('row', '4k', '8k'), page('column', '8k', '1M')];
  const change = (value: string) => {
    const oldItem = { storage: 'row', page: value };
    const item = { ...oldItem, storage: 'column' };
    return cleanItemDependencies({ item, oldItem, descriptors, context: { target: mongoDbTarget } });
  };

  expect(change('4k')).toEqual({ storage: 'column' });
  expect(change('8k')).toEqual({ storage: 'column', page: '8k' });
});

test('a choice goes with the value that offered it', () => {
  const view: SelectedItem = { category: 'view', path: ['openOrders'] };
  const { dispatch, read } = createEditor(view);
  const choose = (fieldKeyword: string, value: string) =>
    dispatch(changeItemProperty({ selected: view, fieldKeyword, value, parentObject: 'collation' }));

  dispatch(changeItemProperty({ selected: view, fieldKeyword: 'hasCollation', value: true }));
  choose('locale', 'de');
  choose('variant', 'search');
  // The variant outlives the change from de to es, but not the one to en. So a change of locale
  // alone doesn't clear it: what counts is whether the new locale still has that variant.
  choose('locale', 'es');
  expect(read()).toMatchObject({ collation: { locale: 'es', variant: 'search' } });
  choose('locale', 'en');
  expect(read()).toMatchObject({ collation: { locale: 'en' } });
  expect(read()).not.toHaveProperty('collation.variant');
});

test('actions of descriptors do more than set a property where that is due', () => {
  const { dispatch, getState } = createShopStore();
  // The thunk is looked up by the name of the action, as a descriptor would give it, and then gets
  // the same arguments as a plain property change.
  const change = (changeAction: string, selected: SelectedItem, fieldKeyword: string, value: unknown) =>
    dispatch(getChangeAction(changeAction)({ selected, fieldKeyword, value }));

  change('changeCollectionBucketIdAndRecalculatePosition', orders, 'bucketId', 'archive');
  change('changeCollectionOption', orders, 'color', { hex: '#ff0000' });
  change('changeCommentsOfCollection', orders, 'comments', 'Old');

  change('changeTypeOfField', { category: 'field', path: ['customers', 'address'] }, 'type', 'string');
  const buyer: SelectedItem = { category: 'field', path: ['orders', 'buyer'] };
  change('changeForeignOfField', buyer, 'foreignField', undefined);
  change('replaceByDefinition', buyer, 'type', { refIdPath: ['shop', 'definitions', 'money'], refType: 'model' });

  const { mainModel, layout } = getState();
  // One relationship is left after the changes of type and foreign field, and its parentField has
  // been emptied although the relationship itself stays.
  expect(mainModel.relationships).toMatchObject([{ id: 'places', parentField: [] }]);
  expect(getItem(mainModel, buyer)).toMatchObject({ type: 'reference', ref: 'money' });
  expect(mainModel.collections?.[0]?.properties?.[1]).not.toHaveProperty('properties');
  // The move has to show on both sides: orders has left the list of the first bucket for that of
  // the second, and its own bucketId below says the same.
  expect(mainModel.buckets?.map(({ collectionIds }) => collectionIds)).toEqual([['customers'], ['orders']]);
  expect(mainModel.collections?.[1]).toMatchObject({ bucketId: 'archive', comments: 'Old' });
  // The color is looked for in the layout, on the box of the entity, and not in the model.
  expect(layout.erd[1]).toMatchObject({ id: 'orders', color: { hex: '#ff0000' } });
});

test('deleting fields asks where more would go with one of them, and names all', () => {
  const source = { target: mongoDbTarget, model: shopModel };
  const plain = ['customers', 'address'];

  // Nothing depends on address by itself, so there is no question. In the next call it is named
  // all the same, because the other two fields bring up the question for the whole selection.
  expect(getMessageForFieldsDeleteModal(source, [plain])).toBe('');
  expect(getMessageForFieldsDeleteModal(source, [plain, ['orders', 'buyer'], ['customers', 'customerId']])).toBe(
    'Are you sure you want to remove the selected fields with their dependencies (relationships, indexes, etc)?\naddress, buyer, customerId',
  );

  // Views can need a field in two ways here: a property refers to it by its full path, or a
  // sortKey holds its bare id. The second view has no properties, so only its key can bring up the
  // question.
  const shown = { id: 'shown', type: 'reference', refType: 'collectionReference', refIdPath: plain } as const;
  const views = [{ ...shopModel.views![0]!, properties: [shown] }];
  const ofKey = [{ ...shopModel.views![0]!, properties: [], sortKey: ['address'] }];
  for (const each of [views, ofKey])
    expect(getMessageForFieldsDeleteModal({ ...source, model: { ...shopModel, views: each } }, [plain])).toMatch(
      /address$/,
    );

  // An index means a field of the definition that the reference shows.
  const { dispatch, getState } = createShopStore();
  dispatch(convertToDefinition({ path: plain }));
  // The model is read at each call, so the same question can be put before and after the index is
  // added.
  const ask = () => getMessageForFieldsDeleteModal({ ...source, model: getState().mainModel }, [plain]);
  expect(ask()).toBe('');
  const [customers] = getState().mainModel.collections!;
  // The index key holds only the id city, which lies below the reference at address. Deleting the
  // reference would leave that key without its field.
  dispatch(entityReplaced({ ...customers!, indexes: [{ id: 'byCity', key: [{ keyId: 'city' }] }] }));
  expect(ask()).toMatch(/address$/);
});

test('deleting a column asks also where a view filters by it or adds it up, and not where nothing needs it', async () => {
  // Each column has another part in the view: id is shown and grouped by, total is only summed,
  // paid is only in the condition, and note isn't used.
  const model = await modelOfDdl(`
    CREATE TABLE orders (id int, total int, paid int, note int);
    GO
    CREATE VIEW sums AS SELECT id, sum(total) AS sum FROM orders WHERE paid > 0 GROUP BY id`);
  const [orders] = model.collections!;
  // Each column is asked about alone, as one selected with others would be named with them. An
  // empty message counts as false and drops the column from the list.
  const asked = orders!.properties!.filter(({ id }) =>
    getMessageForFieldsDeleteModal({ target: exampleTarget, model }, [[orders!.id, id]]),
  );
  expect(asked.map(({ name }) => name)).toEqual(['id', 'total', 'paid']);
});

test('a column that is deleted, cut or dragged away takes along the checks and filtered indexes that name it, and a cut one finds them again', async () => {
  const { dispatch, getState } = createShopStore();
  // The second check has buyer only as a quoted text, not as a column, so it must survive each
  // removal. That is why slice(1) is expected below.
  const chkConstr = ['buyer > 0', "state <> 'buyer'"].map((constrExpression, id) => ({ id, constrExpression }));
  const Indxs = ['buyer IS NULL', 'state IS NULL'].map((indxFilterExpression, id) => ({ id, indxFilterExpression }));
  dispatch(entityReplaced({ ...shopModel.collections![1]!, chkConstr, Indxs }));
  const select = setSelectedObject({ category: 'field', path: ['orders', 'buyer'] });
  // Filtered indexes are compared by number only: there must be as many as checks, so they have to
  // go and come back together with them.
  const readChecks = () => {
    const item = getItem(getState().mainModel, orders);
    expect(listRows(item?.Indxs)).toHaveLength(listRows(item?.chkConstr).length);
    return item?.chkConstr;
  };

  dispatch(select);
  dispatch(cutItem());
  expect(readChecks()).toEqual(chkConstr.slice(1));
  dispatch(setSelectedObject(orders));
  dispatch(pasteFromClipboard());
  expect(readChecks()).toEqual(chkConstr);
  dispatch(cutPasteDroppedFields({ paths: [['orders', 'buyer']], targetPath: ['customers'] }));
  expect(readChecks()).toEqual(chkConstr.slice(1));
  // Taking back the drag puts buyer into orders again, so that the deletion below has something to
  // delete.
  dispatch(undo);
  expect(readChecks()).toEqual(chkConstr);
  dispatch(select);
  dispatch(deleteItem());
  // Deleting opens a dialog because of the check and the index. The removal follows the answer
  // later and not within the dispatch, hence the polling.
  getState().dialogs.at(-1)!.answer('remove');
  await expect.poll(readChecks).toEqual(chkConstr.slice(1));
});
