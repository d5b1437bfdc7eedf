/*
 * Tests the object browser's logic without drawing it: a store gets the shop model or another one,
 * actions are dispatched, and the shown rows, the selection and the model are read back.
 * `createWindow` sets up the store and gives helpers that find rows by the id of their item.
 * `drag` builds on it to carry one row onto another. Undo has to bring back the former model
 * object itself, so that is compared by identity and not by content.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { getMark } from '../../modelling/checks/itemErrors.ts';
import { getItem } from '../../modelling/edits/itemAccess.ts';
import { createShopStore, shopModel } from '../../testing/exampleShop.ts';
import { modelOf } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { shardedTarget } from '../../testing/unusualTargets.ts';
import { changeContainerKey } from '../editing/containers/containerKeys.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { undo } from '../store/history.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { targetsChanged } from '../store/targets.ts';
import { collapseAll, collapseTree, expandAll, expandTree, keepOpen, toggleNode } from './collapseActions.ts';
import { dropRows, findDropPlace, type RowDrop } from './dropRows.ts';
import { findNext, finishSearch, showMatch } from './find/findActions.ts';
import { multipleReplaceItemValues, replaceItemValue } from './find/replace.ts';
import { getMatchNote, type Search } from './find/search.ts';
import { getKeyMove } from './keyboard.ts';
import { findRequested, rowsDragged, searchChanged } from './navigationPane.ts';
import { renameRow, selectRow } from './rowActions.ts';
import { getRowAt, listRows } from './rows/rowList.ts';
import { findSelectedRow } from './rowSelection.ts';
import { getAllRows, getCurrentMatch, getFindings, getRowReader, getShownRows } from './shownRows.ts';

/**
 * The `refIdPath` of the reference in the renaming test below. Its last part is the id of the
 * definition, which there has the same text as its name.
 */
const placePath = ['shop', 'definitions', 'oldPlace'];

/**
 * The helpers ask for the state at each call, so they stay usable after any dispatch.
 */
const createWindow = (model: Model = shopModel) => {
  const { dispatch, getState } = createShopStore();
  dispatch(modelReplaced({ model }));
  const listShown = () => listRows(getShownRows(getState())).map(({ item }) => item.id);
  // Looks through `getAllRows`, while `listShown` takes `getShownRows`, so a test can reach a row
  // that is out of sight. An unknown id gives undefined, and the test fails where the row is used.
  const findRow = (id: string) => listRows(getAllRows(getState())).find(({ item }) => item.id === id)!;
  // Meant for rows that have a `selection`; without a mode, `selectRow` gets undefined for it.
  const select = (id: string, mode?: Parameters<typeof selectRow>[1]) =>
    dispatch(selectRow(findRow(id).selection!, mode));

  return { dispatch, getState, listShown, findRow, select };
};

// `street` lies in `address`, and `address` in `customers`. Both are collapsed from the inside
// out, so expanding `customers` alone must also open `address` before `street` can show.
test('collapses and expands what is selected', () => {
  const { dispatch, listShown, select } = createWindow();
  select('address');
  dispatch(collapseAll);
  select('customers');
  dispatch(collapseAll);
  expect(listShown()).not.toContain('customerId');

  dispatch(expandAll);
  expect(listShown()).toContain('street');
});

test('collapses the whole tree down to its tables, as a large one is at first', () => {
  const { dispatch, listShown, findRow } = createWindow();
  dispatch(collapseTree);
  expect(listShown()).toEqual([
    'shop',
    'diagramViews',
    'sales',
    'collections',
    'customers',
    'orders',
    'views',
    'openOrders',
    'archive',
    'relationships',
    'definitions',
    'money',
    'decorativeSymbols',
  ]);
  // `sales` is still open after `collapseTree`, so one toggle closes it and takes `collections`
  // out of sight.
  dispatch(toggleNode(findRow('sales').key));
  expect(listShown()).not.toContain('collections');

  const large = createWindow(createLargeModel(40).model);
  // Listed before any action, to show that a large model starts out just as `collapseTree` leaves
  // it.
  const atFirst = large.listShown();
  large.dispatch(collapseTree);
  expect(large.listShown()).toEqual(atFirst);
  large.dispatch(expandTree);
  expect(large.listShown().length).toBeGreaterThan(5 * atFirst.length);
});

test('a tree stays open while it grows row by row, and folds if much is added at once', () => {
  // Each size is the number of fields the new entity has after that step, not the number added.
  // Returns whether its first field is still shown at the end.
  const grow = (...sizes: readonly number[]) => {
    const { dispatch, getState, listShown } = createWindow();
    for (const size of sizes) {
      // `keepOpen` gets the state from before the replacement, so it has to be taken ahead of the
      // dispatch.
      const before = getState();
      const properties = Array.from({ length: size }, (_, place) => ({ id: `new${place}`, type: 'string' }));
      const collections = [
        ...shopModel.collections!,
        { id: 'new', collectionName: 'new', bucketId: 'sales', properties },
      ];
      dispatch(modelReplaced({ model: { ...shopModel, collections } }));
      dispatch(keepOpen(before));
    }
    return listShown().includes('new0');
  };
  // Both runs end with 300 fields. The first gets there by 100, 40, 40 and 120 at a time and stays
  // open; the second adds all 300 at once and is folded.
  expect([grow(100, 140, 180, 300), grow(300)]).toEqual([true, false]);
});

test('finds the row of what is selected elsewhere, and none for what is out of sight', () => {
  const { dispatch, getState, select, findRow } = createWindow();
  const findSelected = () =>
    getRowAt(getShownRows(getState()), findSelectedRow(getShownRows(getState()), getState().selection))?.item.id;
  select('city');
  expect(findSelected()).toBe('city');
  // Folding `address` takes the row of `city` away. The answer must then be undefined, not the row
  // of the folded parent.
  dispatch(toggleNode(findRow('address').key));
  expect(findSelected()).toBeUndefined();
});

test('Shift selects the siblings between, Ctrl adds one', () => {
  const { getState, select } = createWindow();
  const getSelected = () => getState().selection.selectedObjects.map(({ path }) => path.at(-1));
  select('customers');
  select('orders', 'range');
  expect(getSelected()).toEqual(['customers', 'orders']);
  // The first toggle is to take `orders` out and the second to add it again, so the list ends as
  // it began.
  select('orders', 'toggle');
  select('orders', 'toggle');
  expect(getSelected()).toEqual(['customers', 'orders']);
});

test.each(['shop', 'sales', 'customers', 'openOrders', 'city', 'places', 'overview', 'note', 'money'])(
  'gives %s the name that was typed',
  (id) => {
    const { dispatch, getState, findRow } = createWindow();
    const selected = findRow(id).selection as SelectedItem;
    dispatch(renameRow(selected, 'New name'));

    // The keyword of the name depends on the kind of object. The special ones are read first, so
    // that a plain `name` beside them can't pass for the changed one.
    const { name, collectionName, modelName } = getItem(getState().mainModel, selected)!;
    expect(modelName ?? collectionName ?? name).toBe('New name');
    dispatch(undo);
    expect(getState().mainModel).toBe(shopModel);
  },
);

test('all that was found is renamed in one step, with whatever knows it by its name', async () => {
  const [customers, orders] = shopModel.collections!;
  // `old` is put where a name has followers: a field with the sharding key that names it, and a
  // definition with its reference. It is also in an entity with a naming convention and in a
  // relationship. The field `newKey` is there beforehand, so that renaming `oldKey` gives two
  // fields one name.
  const { dispatch, getState } = createWindow({
    ...shopModel,
    collections: [
      {
        ...customers!,
        sharding: { key: 'oldKey' },
        properties: [
          { id: 'key', name: 'oldKey', type: 'string' },
          { id: 'twin', name: 'newKey', type: 'string' },
          { id: 'place', type: 'reference', refType: 'model', ref: 'oldPlace', refIdPath: placePath, $ref: '#model' },
        ],
      },
      { ...orders!, collectionName: 'old orders', quorvelanMeta: { namingConvention: 'code' } },
    ],
    relationships: [{ ...shopModel.relationships![0]!, name: 'old line', parentField: [], childField: [] }],
    definitions: {
      ...shopModel.definitions!,
      properties: [{ id: 'oldPlace', name: 'oldPlace', type: 'string', definitionRefs: [['customers', 'place']] }],
    },
  });
  const before = getState();
  dispatch(searchChanged({ text: 'old' }));
  // Kept to be compared by identity after the undo.
  const found = getShownRows(getState());
  dispatch(multipleReplaceItemValues('new'));
  // Awaited before the rows are read: nothing has `old` in its name any more, so none may be left.
  await dispatch(finishSearch());
  expect(getShownRows(getState())).toHaveLength(0);

  const { mainModel } = getState();
  const [first, second] = mainModel.collections!;
  expect(first).toMatchObject({
    // While two fields have one name, what names one of them keeps its former name.
    sharding: { key: 'oldKey' },
    properties: [{ name: 'newKey' }, { name: 'newKey' }, { $ref: '#model/definitions/newPlace' }],
  });
  // Both fields carry the mark, the one that was renamed and the one that had the name before.
  expect(first?.properties?.slice(0, 2).map((field) => getMark(field, 'field', 'name'))).toEqual([
    'duplicate',
    'duplicate',
  ]);
  // This entity has the naming convention `code`, so its `code` is written along with the new
  // name.
  expect(second).toMatchObject({ collectionName: 'new orders', code: 'new orders' });
  expect(mainModel.relationships?.[0]?.name).toBe('new line');
  // A single undo must take back the names that were found and all that followed them.
  dispatch(undo);
  expect(getState().mainModel).toBe(before.mainModel);
  // A large model isn't searched again.
  expect(getShownRows(getState())).toBe(found);
});

test('a name that two references show of another model is replaced in both', () => {
  const [orders] = shopModel.collections ?? [];
  const refIdPath = ['shop', 'others', 'place'];
  // Two fields with the same `refIdPath` show one definition, so its `town` can be reached through
  // `home` and through `work`.
  const properties = ['home', 'work'].map(
    (id) => ({ id, name: id, type: 'reference', refType: 'vodaravo', ref: 'place', refIdPath }) as const,
  );
  const place = {
    id: 'place',
    name: 'place',
    type: 'document',
    properties: [{ id: 'town', name: 'oldTown', type: 'string' }],
  };
  const { dispatch, getState } = createWindow({
    ...shopModel,
    collections: [{ ...orders!, properties }],
    vodaravoDefinitions: { id: 'others', type: 'definitions', properties: [place] },
  });
  dispatch(searchChanged({ text: 'old' }));
  dispatch(multipleReplaceItemValues('new'));

  const { mainModel } = getState();
  const id = orders?.id ?? '';
  // Each path leads through another reference to the same `town`, and both must read the new name.
  expect(['home', 'work'].map((field) => getItemByPath(mainModel, [id, field, 'place', 'town'])?.name)).toEqual([
    'newTown',
    'newTown',
  ]);
});

test('a property that was found changes as it does in the pane, or not at all', () => {
  const [sales] = shopModel.buckets!;
  // The word stands in the description of a bucket and in that of an external definition; only the
  // first may change.
  const { dispatch, getState } = createWindow({
    ...shopModel,
    buckets: [{ ...sales!, description: 'of a region' }],
    externalDefinitions: {
      id: 'copies',
      type: 'definitions',
      properties: [{ id: 'copy', name: 'copy', type: 'string', description: 'its region' }],
    },
  });
  dispatch(targetsChanged(new Map([['MONGODB', shardedTarget]])));
  // Gives the bucket the `regionName` `region`. The replacement must then also reach the first
  // field of both entities, although a search in `properties` otherwise leaves names alone.
  dispatch(changeContainerKey({ bucketId: 'sales', fieldKeyword: 'regionName', value: 'region' }));
  dispatch(searchChanged({ text: 'region', category: 'properties' }));
  dispatch(multipleReplaceItemValues('zone'));

  const { buckets, collections, externalDefinitions } = getState().mainModel;
  expect(buckets).toMatchObject([{ description: 'of a zone', regionName: 'zone' }]);
  expect(collections?.map(({ properties }) => properties?.[0]?.name)).toEqual(['zone', 'zone']);
  expect(externalDefinitions?.properties?.[0]?.description).toBe('its region');
});

test('keys lead through the tree', () => {
  const { getState } = createWindow();
  const rows = getShownRows(getState());
  const ids = listRows(rows).map(({ item }) => item.id);
  // Gives the id of the row a key leads to, the kind of the move if it is another one than `go`,
  // and undefined if the key does nothing here.
  const press = (id: string, key: string, collapsed: readonly string[] = []) => {
    const move = getKeyMove(key, {
      rows,
      index: ids.indexOf(id),
      isCollapsed: (each) => collapsed.includes(each),
      pageSize: 4,
    });
    return move?.kind === 'go' ? ids[move.index] : move?.kind;
  };

  // At either end a key stays where it is: up from the first row and down from the last lead to
  // the same row.
  expect([press('customers', 'ArrowDown'), press('shop', 'ArrowUp'), press('note', 'ArrowDown')]).toEqual([
    'customerId',
    'shop',
    'note',
  ]);
  expect([press('shop', 'PageDown'), press('city', 'Home'), press('city', 'End')]).toEqual([
    'collections',
    'shop',
    'note',
  ]);
  // Right goes from an open row to its first child, but asks to toggle a collapsed one. The
  // collapsed row is given by its key, which for `address` is `customersaddress`, not by its id.
  expect([press('address', 'ArrowRight'), press('address', 'ArrowRight', ['customersaddress'])]).toEqual([
    'street',
    'toggle',
  ]);
  // Left closes an open row that has children and otherwise goes to the parent. `city` has nothing
  // to close and `orders` is collapsed already, so they lead to `address` and `collections`.
  expect([press('address', 'ArrowLeft'), press('city', 'ArrowLeft'), press('orders', 'ArrowLeft', ['orders'])]).toEqual(
    ['toggle', 'address', 'collections'],
  );
  expect([press('city', 'ArrowRight'), press('city', 'a')]).toEqual([undefined, undefined]);
});

/**
 * `height` tells how far down the target row the pointer is, from 0 at its top to 1 at its bottom.
 */
const drag = (
  id: string,
  onto: string,
  { height = 0.5, isCopy = false }: { height?: number; isCopy?: boolean } = {},
) => {
  const { dispatch, getState, findRow } = createWindow();
  const drop: RowDrop = { row: findRow(onto), isOpen: true, height };
  // `dropRows` isn't told what is carried, only where to, so the dragged rows must be in the state
  // first.
  dispatch(rowsDragged([findRow(id).selection!]));
  // Asked before the drop, while the model is still the one the pointer is over.
  const position = findDropPlace(getState(), drop)?.position;
  dispatch(dropRows(drop, isCopy));

  return { position, model: getState().mainModel };
};

test('an entity can be carried into another container', () => {
  expect(drag('customers', 'archive').model.collections?.[0]?.bucketId).toBe('archive');
  // An entity finds no place on another entity, nor on the heading of the relationships.
  expect(drag('customers', 'orders').position).toBeUndefined();
  expect(drag('customers', 'relationships').position).toBeUndefined();
});

// The last column is what `orders` holds afterwards; it starts as `orderId`, `buyer`. The first
// two cases reach the same order from opposite sides. In the last one `address` is dropped on its
// own child `city`, which gives no position and leaves `orders` as it was.
test.each([
  ['buyer', 'orderId', 0.1, 'top', ['buyer', 'orderId']],
  ['orderId', 'buyer', 0.9, 'bottom', ['buyer', 'orderId']],
  ['street', 'orders', 0.5, 'inside', ['orderId', 'buyer', 'street']],
  ['address', 'city', 0.9, undefined, ['orderId', 'buyer']],
])('%s dropped on %s (%d down) goes to its %s', (id, onto, height, position, ids) => {
  const dropped = drag(id, onto, { height });

  expect(dropped.position).toBe(position);
  expect(dropped.model.collections?.[1]?.properties?.map((field) => field.id)).toEqual(ids);
});

test('with Ctrl a field is copied', () => {
  const [customers, orders] = drag('street', 'orders', { isCopy: true }).model.collections ?? [];

  // `address` keeps both its fields, so `street` wasn't moved. The copy is recognized by its name,
  // and nothing is said about its id.
  expect(customers?.properties?.[1]?.properties).toHaveLength(2);
  expect(orders?.properties?.at(-1)?.name).toBe('street');
});

test('goes from match to match, and replaces one or all of them', () => {
  const { dispatch, getState } = createWindow();
  dispatch(searchChanged({ text: 'order' }));
  // Matches are counted from 0: this shows `orders`, and the next one is the field `orderId` in
  // it.
  dispatch(showMatch(0));
  dispatch(findNext);
  expect(getState().selection.selectedObject.path).toEqual(['orders', 'orderId']);

  // Only the current match changes: `orderId` becomes `saleId`, `orders` keeps its name, and the
  // selection moves on to `openOrders`.
  dispatch(replaceItemValue('sale'));
  const [, orders] = getState().mainModel.collections ?? [];
  expect([orders?.collectionName, orders?.properties?.[0]?.name]).toEqual(['orders', 'saleId']);

  expect(getState().selection.selectedObject.path).toEqual(['openOrders']);

  // No match follows `openOrders`, so the search goes round to match 0, which is `orders`.
  dispatch(replaceItemValue('purchase'));
  expect([getCurrentMatch(getState()), getState().selection.selectedObject.path]).toEqual([0, ['orders']]);
  dispatch(undo);

  // In a JavaScript replacement pattern `$&` means the matched text. What a person types must be
  // taken literally, so `orders` becomes `$&s`.
  dispatch(multipleReplaceItemValues('$&'));
  expect([getState().mainModel.collections?.[1]?.collectionName, getState().mainModel.views?.[0]?.name]).toEqual([
    '$&s',
    'open$&s',
  ]);
});

test('queries are replaced only where a person says so, and each match tells which text has it', async () => {
  // The same word stands in a query and in an ordinary text of the view, so the notes can tell the
  // two apart.
  const views = shopModel.views?.map((view) => ({
    ...view,
    pipeline: '[{ $match: { a: "region" } }]',
    comments: 'of a region',
  }));
  const { dispatch, getState } = createWindow({ ...shopModel, views });
  // Lists the note of each match and then the comments as they are now. A list of one entry means
  // that nothing was found.
  const read = () => {
    const { search } = getState().navigationPane;
    const notes = getFindings(getState())?.exactMatchedItems.map((row) =>
      getMatchNote(getRowReader(getState()), row, search),
    );
    return [...(notes ?? []), getState().mainModel.views?.[0]?.comments];
  };
  dispatch(searchChanged({ text: 'region', category: 'properties' }));
  expect(read()).toEqual(['Pipeline, Comments', 'of a region']);
  // Asking to replace already takes the pipeline out of the matches, before anything is changed.
  dispatch(findRequested('replace'));
  expect(read()).toEqual(['Comments', 'of a region']);
  dispatch(multipleReplaceItemValues('zone'));
  await dispatch(finishSearch());
  expect(read()).toEqual(['of a zone']);
  // With `hasCode` the query is found again. The comments no longer match, since they now say
  // `zone`.
  dispatch(searchChanged({ hasCode: true }));
  expect(read()).toEqual(['Pipeline', 'of a zone']);
});

test('keys, indexes and checks are found and replaced by their names, and all else among the properties', () => {
  const column = { id: 'weight', name: 'weight', type: 'int', defaultConstraintName: 'DF_Product_Weight' };
  // `_Product` stands behind four different beginnings: `DF`, `PK`, `Old` and `CK`. The two
  // replacements below reach different ones of them.
  const table = {
    id: 'product',
    collectionName: 'product',
    properties: [{ ...column, primaryKey: true, primaryKeyOptions: { constraintName: 'PK_Product' } }],
    sources: [{ id: 'source', lineageSourceContainerBusName: 'Old_Products' }],
    chkConstr: [{ id: 'check', chkConstrName: 'CK_Product_Weight', constrExpression: 'weight > 0' }],
  };
  const { dispatch, getState } = createWindow();
  dispatch(targetsChanged(new Map([['MONGODB', exampleTarget]])));
  dispatch(modelReplaced({ model: modelOf([table]) }));
  // Only the given parts of the search are passed on; the later call with just a category still
  // looks for `_Product`.
  const find = (search: Partial<Search>) => {
    dispatch(searchChanged(search));
    return getFindings(getState())?.exactMatchedItems.map((row) => [
      row.item.id,
      getMatchNote(getRowReader(getState()), row, getState().navigationPane.search),
    ]);
  };
  expect(find({ text: 'CK_Product_Weight' })).toEqual([['product', 'Check constraint']]);
  expect(find({ text: '_Product' })).toEqual([
    ['product', 'Check constraint'],
    ['weight', 'Primary key options'],
  ]);
  dispatch(multipleReplaceItemValues('_Goods'));
  // Builds the expected JSON by replacing `_Product` only behind the given beginnings. `CK|PK`
  // leaves the default constraint alone; `[A-Z]{2}` takes `DF` too, but not `Old_Products`, where
  // `ld` isn't two capitals.
  const replaceAfter = (kinds: string) =>
    JSON.stringify([table]).replaceAll(new RegExp(`(?<=${kinds})_Product`, 'g'), '_Goods');
  expect(JSON.stringify(getState().mainModel.collections)).toBe(replaceAfter('CK|PK'));
  find({ category: 'properties' });
  dispatch(multipleReplaceItemValues('_Goods'));
  expect(JSON.stringify(getState().mainModel.collections)).toBe(replaceAfter('[A-Z]{2}'));
});

test('replaces in properties and leaves names alone', () => {
  // Puts the id into each description, so `orders` stands both in a name and in a property of the
  // same entity.
  const collections = shopModel.collections?.map((entity) => ({ ...entity, description: `All ${entity.id}` }));
  const { dispatch, getState } = createWindow({ ...shopModel, collections });
  dispatch(searchChanged({ text: 'orders', category: 'properties' }));
  dispatch(multipleReplaceItemValues('sales'));

  expect(
    getState().mainModel.collections?.map(({ collectionName, description }) => [collectionName, description]),
  ).toEqual([
    ['customers', 'All customers'],
    ['orders', 'All sales'],
  ]);
  // Only `All orders` has the word in a property, so one replacement is counted and the name
  // isn't.
  expect(getState().toast.text).toBe('Replaced: 1');
});
