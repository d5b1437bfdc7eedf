/*
 * Runs copy, cut, duplicate and paste against a store that holds a small example shop, and reads
 * the results back from the state. Each test creates its own store, so no clipboard, selection or
 * history passes from one to the next. Within a test the order of dispatches matters: a selection
 * before copying or cutting says what is taken, and a selection before pasting says where it goes.
 * Replacing the model in between leaves the clipboard filled, which is how pasting into another
 * model is reached. Several tests end by expecting an empty list from `findFaults`, as a check of
 * the whole model and layout beside the values they name.
 */
import { describe, expect, test } from 'vitest';
import type { Container } from '../../../model/container.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { getChildren } from '../../../modelling/edits/fieldTree.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { openTab } from '../tabs/tabActions.ts';
import { emptyLayout } from '../../../model/layout.ts';
import { undo } from '../../store/history.ts';
import { layoutChanged } from '../../store/layout.ts';
import { modelPropertiesChanged, modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { addConditional } from '../fields/addFields.ts';
import { replaceByDefinition } from '../fields/addReferences.ts';
import { convertToDefinition } from '../fields/convertToDefinition.ts';
import { removeFields } from '../fields/removeFields.ts';
import { selectFields } from '../fields/selectFields.ts';
import { selectBoxes, setSelectedObject } from '../selection/selectObjects.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { createLargeModel } from '../../../testing/largeModel.ts';
import { cutItem } from './deleteItems.ts';
import { copyToClipboard, duplicateSelected, pasteFromClipboard } from './pasteItems.ts';

test('entities come with the relationships between them, beside the originals', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(['customers', 'orders']));
  dispatch(duplicateSelected);

  // The copies are looked up by their place at the end of the lists, because their ids are new and
  // can't be written down here.
  const { mainModel, layout, selection } = getState();
  const [customers, orders] = mainModel.collections?.slice(-2) ?? [];
  expect([customers?.collectionName, orders?.collectionName]).toEqual(['customers_1', 'orders_1']);
  // Both ends have to lead to the copies. A copied relationship that still named the original
  // `customers` or `orders` would fail here, although its own name were right.
  expect(mainModel.relationships?.at(-1)).toMatchObject({
    name: 'places_1',
    parentField: [[customers?.id, customers?.properties?.[0]?.id]],
    childField: [[orders?.id, orders?.properties?.[1]?.id]],
  });
  // The two boxes share one height and stand 400 apart, so the pair has been placed as a group and
  // not box by box.
  expect(layout.erd.slice(-2).map(({ x, y }) => [x, y])).toEqual([
    [100, 680],
    [500, 680],
  ]);
  expect(selection.selectedObjects.map(({ path }) => path)).toEqual([[customers?.id], [orders?.id]]);
});

test('what is pasted at a place stands there, as the originals stand to one another', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(['customers', 'openOrders']));
  dispatch(copyToClipboard);
  // The first box lands exactly on the given point. The second keeps its distance from it: 2000 +
  // 400 and 3000 + 300 give 2400 and 3300.
  dispatch(pasteFromClipboard({ position: { x: 2000, y: 3000 } }));

  expect(
    getState()
      .layout.erd.slice(-2)
      .map(({ x, y }) => [x, y]),
  ).toEqual([
    [2000, 3000],
    [2400, 3300],
  ]);
});

test('hundreds of entities arrive in one step, too, after the window has been free meanwhile', async () => {
  const { dispatch, getState } = createShopStore();
  const { model, layout } = createLargeModel(310, 4);
  dispatch(modelReplaced({ model }));
  dispatch(layoutChanged({ layout }));
  // Every entity is selected, so the 310 have to become 620.
  dispatch(selectBoxes(model.collections!.map(({ id }) => id)));
  dispatch(duplicateSelected);
  // Directly after the dispatch the model is still the very same object: a paste of this size
  // isn't done by the time `dispatch` returns. A caller that reads the state at once would see
  // nothing new.
  expect(getState().mainModel).toBe(model);

  // The result has to be polled for, as the dispatch gives nothing back here that could be
  // awaited.
  await expect.poll(() => getState().mainModel.collections).toHaveLength(620);
  expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
  expect(getState().longRuns).toEqual([]);
  // A single undo has to take back all 310 copies. If the work were stored in portions, some of
  // them would be left.
  dispatch(undo);
  expect(getState().mainModel).toEqual(model);
});

test('a view of MongoDB that is copied with the collections that it reads looks up the copy', () => {
  // The same function writes the pipeline that goes in and the ones that are expected, so nothing
  // but the name after `from` may differ. The fields and the `$match` stage have to survive
  // unchanged.
  const stages = (from: string) =>
    `[{"$lookup":{"from":"${from}","localField":"buyer","foreignField":"customerId","as":"who"}},{"$match":{"who.phone":1}}]`;
  const { dispatch, getState } = createShopStore();
  const [view] = shopModel.views!;
  dispatch(modelReplaced({ model: { ...shopModel, views: [{ ...view!, pipeline: stages('customers') }] } }));
  dispatch(selectBoxes(['customers', 'orders', 'openOrders']));
  dispatch(duplicateSelected);

  // The original goes on reading `customers`, and its copy reads `customers_1`.
  expect(getState().mainModel.views?.map(({ pipeline }) => pipeline)).toEqual(['customers', 'customers_1'].map(stages));
});

// One run pastes into a container other than the one the entity came from, the other into that
// same one, where the text of the view must come out as it was.
test.each(['archive', 'sales'])(
  'an entity that is cut and pasted into %s after another edit keeps what refers to it, once',
  (bucketId) => {
    const { dispatch, getState } = createShopStore();
    const selectStatement = 'SELECT customerId FROM sales.customers';
    dispatch(
      modelReplaced({ model: { ...shopModel, views: [{ id: 'v', name: 'v', bucketId: 'sales', selectStatement }] } }),
    );
    dispatch(selectBoxes(['customers']));
    dispatch(cutItem());
    // This edit comes between cut and paste, so the cut can't simply be undone and turned into a
    // move. The references have to be restored while pasting instead.
    dispatch(modelPropertiesChanged({ author: 'Ann' }));
    dispatch(setSelectedObject({ category: 'bucket', path: [bucketId] }));
    dispatch(pasteFromClipboard());
    // The second paste must not claim the references again. `toMatchObject` compares the length of
    // arrays, so a second relationship or view below would fail the test.
    dispatch(pasteFromClipboard());

    const { collections, relationships, views } = getState().mainModel;
    // The view names the entity in its text as container and name, so `sales.customers` has to
    // become `archive.customers` in the first run.
    expect(views).toMatchObject([{ selectStatement: `SELECT customerId FROM ${bucketId}.customers` }]);
    // Only one of the two pasted entities can be meant by this exact name, and it is the one that
    // the relationship below has to lead to.
    const moved = collections?.find(({ collectionName }) => collectionName === 'customers');
    expect(moved?.bucketId).toBe(bucketId);
    // The parent end follows the ids of the pasted entity, while the child end is still the field
    // in `orders`, which was never cut.
    expect(relationships).toMatchObject([
      { name: 'places', parentField: [[moved?.id, moved?.properties?.[0]?.id]], childField: [['orders', 'buyer']] },
    ]);
  },
);

test('a container that is cut takes along what lies in it, and brings it back under the same names', () => {
  const { dispatch, getState } = createShopStore();
  // Reads the state anew at each call. A list that is absent would add an `undefined` to the
  // names, so the result after the cut also says that the emptied lists are still there.
  const listNames = () => {
    const { buckets, collections, views, relationships } = getState().mainModel;
    const entities = collections?.map(({ collectionName }) => collectionName);
    return [buckets, views, relationships].flatMap((list) => list?.map(({ name }) => name)).concat(entities);
  };
  const before = listNames();
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  dispatch(cutItem());
  expect(listNames()).toEqual(['archive']);
  // Nothing is edited since the cut, so the old names are free and none may come back with a
  // number added.
  dispatch(pasteFromClipboard());
  // Both sides are sorted because only the names count here, not the order in which the items
  // return to their lists.
  expect(listNames().toSorted()).toEqual(before.toSorted());
});

test('the copy of a view shows the same column of a view that isn’t copied, though the table of that column is', () => {
  const { dispatch, getState } = createShopStore();
  // Builds a view with a single column that refers to `refIdPath`. The id of the column derives
  // from that of the view: `open` gets the column `openBuyer`.
  const showing = (id: string, bucketId: string, refIdPath: IdPath) => {
    const column: Field = {
      id: `${id}Buyer`,
      name: 'buyer',
      type: 'reference',
      refType: 'collectionReference',
      refIdPath,
    };
    return { id, name: id, bucketId, properties: [column] };
  };
  // The path runs through the view `open` and its column to the field `buyer` of `orders`. That
  // field is copied along with `sales`, but `open` lies in `archive` and isn't. Replacing the last
  // id alone would give a path that leads nowhere, so the path has to stay whole.
  const shown = ['open', 'openBuyer', 'buyer'];
  const views = [showing('open', 'archive', ['orders', 'buyer']), showing('late', 'sales', shown)];
  dispatch(modelReplaced({ model: { ...shopModel, views } }));
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  dispatch(duplicateSelected);
  // The copy of `late` is the third view, behind the two that the model began with.
  expect(getState().mainModel.views?.[2]?.properties).toMatchObject([{ name: 'buyer', refIdPath: shown }]);
});

test('the query of a copied view reads the copies of its tables, and others where they are', () => {
  const { dispatch, getState } = createShopStore();
  // The table is named in two ways, with its container after `FROM` and without it in `orders.x`,
  // and it has an alias, too. The second table lies in another container that isn't copied.
  const selectStatement = 'SELECT o.buyer, orders.x FROM sales.orders o JOIN archive.customers c ON c.id = o.buyer';
  const [customers, orders] = shopModel.collections!;
  const collections = [{ ...customers!, bucketId: 'archive' }, orders!];
  const [view] = shopModel.views!;
  dispatch(modelReplaced({ model: { ...shopModel, collections, views: [{ ...view!, selectStatement }] } }));
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  // The whole container is copied, so the table keeps its name in the new one and only the
  // container in the query changes, to `sales_1`.
  dispatch(duplicateSelected);
  dispatch(selectBoxes(['orders', 'openOrders']));
  // Now table and view are copied within their container, where the name is taken. Both mentions
  // become `orders_1`, while the alias `o` and `archive.customers` stay.
  dispatch(duplicateSelected);
  expect(getState().mainModel.views?.map((each) => each.selectStatement)).toEqual([
    selectStatement,
    selectStatement.replace('sales.', 'sales_1.'),
    selectStatement.replaceAll('orders', 'orders_1'),
  ]);
});

test('a relationship that is copied is what is pasted, and not what was copied before', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(['customers']));
  dispatch(copyToClipboard);
  const [places] = shopModel.relationships!;
  dispatch(setSelectedObject({ category: 'relationship', path: [places!.id] }));
  // This replaces the entity that was put on the clipboard before. If the two were joined, the
  // number of entities checked below would grow.
  dispatch(copyToClipboard);
  dispatch(pasteFromClipboard());

  const { mainModel, layout, selection } = getState();
  expect(mainModel.collections).toHaveLength(shopModel.collections!.length);
  // No entity is copied with it, so the copy joins the same two fields as the original and differs
  // in id and name.
  expect(mainModel.relationships).toMatchObject([
    places!,
    { name: 'places_1', parentField: places!.parentField, childField: places!.childField },
  ]);
  // What was pasted is selected afterwards, as it is with entities.
  expect(selection.selectedObject).toMatchObject({
    category: 'relationship',
    path: [mainModel.relationships?.[1]?.id],
  });
  expect(findFaults(mainModel, layout)).toEqual([]);
});

test('the copy of a relationship that nobody has named is called after what it joins itself', () => {
  const { dispatch, getState } = createShopStore();
  const [places] = shopModel.relationships!;
  // This name has the form that is composed from the joined entities and fields, which is how it
  // can be told from one that a person chose, such as `places`.
  const unnamed = { ...places!, name: 'fk_customers_customerId_to_orders_buyer' };
  dispatch(modelReplaced({ model: { ...shopModel, relationships: [unnamed] } }));
  dispatch(selectFields([['orders', 'buyer']]));
  dispatch(copyToClipboard);
  dispatch(setSelectedObject({ category: 'collection', path: ['customers'] }));
  dispatch(pasteFromClipboard());
  dispatch(selectBoxes(['orders']));
  dispatch(duplicateSelected);
  // Both names are composed anew and get no number at the end. The field pasted into `customers`
  // gives `customers_buyer`, and the copied entity gives `orders_1_buyer`.
  expect(
    getState()
      .mainModel.relationships?.slice(1)
      .map(({ name }) => name),
  ).toEqual(['fk_customers_customerId_to_customers_buyer', 'fk_customers_customerId_to_orders_1_buyer']);
});

test('a derived entity has the marks of today, also if its definition got a field of the same name since it was copied', () => {
  const derived = {
    id: 'derived',
    collectionName: 'derived',
    type: 'reference',
    refType: 'vodaravo',
    ref: 'd',
  } as const;
  // A field that the entity adds to those of its definition. It shares its name with the one that
  // the definition gets later.
  const own = { id: 'own', type: 'string', name: 'sku', quorvelanMeta: { referenceDiffField: true } };
  const withFields = (...properties: Field[]) => ({
    ...shopModel,
    collections: [{ ...derived, refIdPath: ['shop', 'polyglot', 'd'], referenceDiff: { properties: [own] } }],
    vodaravoDefinitions: { id: 'polyglot', properties: [{ id: 'd', type: 'object', name: 'd', properties }] },
  });
  const { dispatch, getState } = createShopStore();
  dispatch(modelReplaced({ model: withFields() }));
  dispatch(selectBoxes(['derived']));
  dispatch(copyToClipboard);
  // The definition gains `sku` only after copying. Marks stored on the clipboard would know
  // nothing of the clash.
  dispatch(modelReplaced({ model: withFields({ id: 'sku', type: 'string', name: 'sku' }) }));
  dispatch(pasteFromClipboard());

  const { mainModel } = getState();
  const copy = [mainModel.collections?.at(-1)?.id ?? '', 'd'];
  // Both fields called `sku` are marked, the one from the definition and the entity's own, so the
  // marks fit the definition as it is when pasting.
  expect(getChildren(mainModel, copy).map(({ error }) => error)).toEqual([
    { name: 'duplicate' },
    { name: 'duplicate' },
  ]);
});

test('what is pasted on a branch of a conditional goes into it', () => {
  const { dispatch, getState } = createShopStore();
  // Adding the conditional returns its id, which completes the path to it.
  const path = ['orders', dispatch(addConditional({ path: ['orders'] }))];
  // A function and not a value, since the branches have to be read again after the paste.
  const branches = () => getChildren(getState().mainModel, path);
  dispatch(selectFields([['orders', getChildren(getState().mainModel, ['orders'])[0]!.id]]));
  dispatch(copyToClipboard);
  dispatch(selectFields([[...path, branches()[0]!.id]]));
  dispatch(pasteFromClipboard());

  // Only the selected branch grows, from one field to two, and the conditional still has its three
  // branches.
  expect(branches().map(({ name, properties }) => [name, properties?.length])).toEqual([
    ['if', 2],
    ['then', 1],
    ['else', 1],
  ]);
});

test('copies of tables and columns name their constraints anew', () => {
  const { dispatch, getState } = createShopStore();
  const amount = { id: 'amount', name: 'amount', type: 'string', defaultConstraintName: 'df' };
  const chkConstr = [{ id: 'check', chkConstrName: 'positive' }];
  const collections = shopModel.collections!.with(1, {
    ...shopModel.collections![1]!,
    chkConstr,
    properties: [amount],
  });
  // The relationships are emptied because the field `buyer`, which one of them joins, is no longer
  // in the replaced `orders`.
  dispatch(modelReplaced({ model: { ...shopModel, relationships: [], collections } }));
  // The table is duplicated twice and then its column once. The order decides which number each
  // copy gets.
  for (const choose of [selectBoxes(['orders']), selectBoxes(['orders']), selectFields([['orders', 'amount']])]) {
    dispatch(choose);
    dispatch(duplicateSelected);
  }

  const named = (check: string, ...defaults: string[]) => ({
    chkConstr: [{ chkConstrName: check }],
    properties: defaults.map((defaultConstraintName) => ({ defaultConstraintName })),
  });
  // Numbers are counted across tables: the copied column stays in the first table, but `df_1` and
  // `df_2` are taken by the copied tables, so it becomes `df_3`.
  expect(getState().mainModel.collections?.slice(1)).toMatchObject([
    named('positive', 'df', 'df_3'),
    named('positive_1', 'df_1'),
    named('positive_2', 'df_2'),
  ]);
});

test('what can’t be pasted isn’t cut', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'diagramView', path: ['overview'] }));
  dispatch(cutItem());
  // Compares identity, so even a replacement by an equal model would fail.
  expect(getState().mainModel).toBe(shopModel);
});

test('an index of a copied container is one of the copied fields', () => {
  const { dispatch, getState } = createShopStore();
  const [sales, archive] = shopModel.buckets as [Container, Container];
  // The index belongs to the container but names a field by its path, so copying the container has
  // to translate a path that lies outside its own fields.
  const indexes = [{ id: 'index', indxKey: [{ id: 'row', path: ['orders', 'orderId'] }] }];
  dispatch(
    modelReplaced({ model: { ...shopModel, appTarget: 'COUCHBASE', buckets: [{ ...sales, indexes }, archive] } }),
  );
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  dispatch(duplicateSelected);

  const { buckets, collections } = getState().mainModel;
  const orders = collections?.at(-1);
  // Both ids have to be new: that of the copied entity and that of the field in it.
  const path = [orders?.id, orders?.properties?.[0]?.id];
  expect(buckets?.at(-1)?.indexes).toMatchObject([{ indxKey: [{ path }] }]);
});

test('an entity that is copied alone still refers to its parent', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectBoxes(['orders']));
  dispatch(duplicateSelected);
  // `customers` isn't copied, so the new relationship has to keep the original as its parent.
  expect(getState().mainModel.relationships?.at(-1)?.parentField).toEqual([['customers', 'customerId']]);
});

test('another model gets the definitions that it lacks, but nothing of another target', () => {
  const { dispatch, getState } = createShopStore();
  const price: Field = {
    id: 'price',
    type: 'reference',
    name: 'price',
    refType: 'model',
    ref: 'money',
    refIdPath: ['shop', 'definitions', 'money'],
  };
  const entity = { id: 'products', type: 'object', collectionName: 'products', properties: [price] };
  dispatch(modelReplaced({ model: { ...shopModel, collections: [...(shopModel.collections ?? []), entity] } }));
  dispatch(selectBoxes(['products']));
  dispatch(copyToClipboard);

  // The target differs from that of the copied entity, so the paste has to be refused before it
  // changes anything.
  dispatch(modelReplaced({ model: { id: 'other', appTarget: 'JSON', modelName: '' } }));
  const { mainModel } = getState();
  dispatch(pasteFromClipboard());
  expect(getState().mainModel).toBe(mainModel);
  expect(getState().dialogs[0]?.request).toMatchObject({
    message: expect.stringContaining('“products” can’t be pasted here: what was copied belongs to a model for MongoDB'),
  });

  dispatch(modelReplaced({ model: { id: 'other', appTarget: 'MONGODB', modelName: '' } }));
  // The layout still describes the boxes of the shop, which this model doesn't have, so it is
  // replaced as well.
  dispatch(layoutChanged({ layout: emptyLayout }));
  dispatch(pasteFromClipboard());
  const { collections, definitions } = getState().mainModel;
  const [money] = definitions?.properties ?? [];
  expect(money).toMatchObject({ name: 'money', type: 'decimal128' });
  // The pasted reference has to hold the id that the definition has in this model, not the `money`
  // it was copied with.
  expect(collections).toMatchObject([{ collectionName: 'products', properties: [{ name: 'price', ref: money?.id }] }]);
});

test('another model learns that it lacks a function which a pasted entity calls', () => {
  const { dispatch, getState } = createShopStore();
  // The entity calls only the first of these two, and writes it in lower case and without a
  // container.
  const note = { lostFunctions: ['Sales.Next_Code', 'sales.other'] };
  const [bucket] = shopModel.buckets!;
  const properties = [{ id: 'code', name: 'code', type: 'string', default: 'next_code()' }];
  const codes = { id: 'codes', type: 'object', collectionName: 'codes', properties };
  dispatch(
    modelReplaced({ model: { ...shopModel, buckets: [{ ...bucket!, quorvelanMeta: note }], collections: [codes] } }),
  );
  dispatch(selectBoxes(['codes']));
  dispatch(copyToClipboard);
  dispatch(modelReplaced({ model: { id: 'other', appTarget: 'MONGODB', modelName: '' } }));
  dispatch(layoutChanged({ layout: emptyLayout }));
  dispatch(pasteFromClipboard());
  // Only the function that is called is carried over, with its container and in lower case.
  // `sales.other` would tell the new model of a loss that doesn't concern it.
  expect(getState().mainModel.quorvelanMeta?.lostFunctions).toEqual(['sales.next_code']);
});

test('in another model, an index goes on naming a field that was part of a definition', () => {
  const { dispatch, getState } = createShopStore();
  const home: Field = {
    id: 'home',
    type: 'reference',
    name: 'home',
    refType: 'model',
    ref: 'place',
    refIdPath: ['shop', 'definitions', 'place'],
  };
  const place: Field = { id: 'place', type: 'document', name: 'place', properties: [{ id: 'city', type: 'string' }] };
  // Two fields refer to the same definition, so the id of `city` alone can't say through which of
  // them an index reaches it.
  const work = { ...home, id: 'work', name: 'work' };
  // One row names the field by id only, the other also by a path through `work`. Both forms have
  // to be translated.
  const key = [{ keyId: 'city' }, { keyId: 'city', path: ['people', 'work', 'place', 'city'] }];
  const indexes = [{ id: 'index', name: 'by city', key }];
  const people = { id: 'people', type: 'object', collectionName: 'people', properties: [home, work], indexes };
  const definitions = { id: 'definitions', properties: [place] };
  dispatch(modelReplaced({ model: { ...shopModel, definitions, collections: [people] } }));
  dispatch(selectBoxes(['people']));
  dispatch(copyToClipboard);
  dispatch(modelReplaced({ model: { id: 'other', appTarget: 'MONGODB', modelName: '' } }));
  dispatch(layoutChanged({ layout: emptyLayout }));
  dispatch(pasteFromClipboard());

  const { collections: [copy] = [], definitions: block } = getState().mainModel;
  const city = block?.properties?.[0]?.properties?.[0];
  expect(city?.id).not.toBe('city');
  // The path leads through the second reference, then the definition, to the field. Index 1
  // matters: with index 0 it would lead through `home`.
  const path = [copy?.id, copy?.properties?.[1]?.id, block?.properties?.[0]?.id, city?.id];
  expect(copy?.indexes).toMatchObject([{ key: [{ keyId: city?.id }, { keyId: city?.id, path }] }]);
});

test('in a model that follows the same one, references lead to its own definitions, and these know it', () => {
  const { dispatch, getState } = createShopStore();
  // The path begins with the id of the model and that of its block of definitions. In the other
  // model these are `archive` and `own`, so both have to change while `sku` stays.
  const refIdPath = ['shop', 'polyglot', 'sku'];
  const price: Field = { id: 'price', type: 'reference', name: 'price', refType: 'vodaravo', ref: 'sku', refIdPath };
  const products = { id: 'products', type: 'object', collectionName: 'products', properties: [price] };
  const properties = [{ id: 'sku', type: 'string', name: 'sku' }];
  const shop = { ...shopModel, collections: [products], vodaravoDefinitions: { id: 'polyglot', properties } };
  const archive = {
    id: 'archive',
    appTarget: 'MONGODB',
    modelName: '',
    vodaravoDefinitions: { id: 'own', properties },
  };
  // Puts the shop back first, because what is copied is looked up in the model that is open.
  const copy = (item: SelectedItem) => {
    dispatch(modelReplaced({ model: shop }));
    dispatch(setSelectedObject(item));
    dispatch(copyToClipboard);
  };
  copy({ category: 'collection', path: ['products'] });
  dispatch(modelReplaced({ model: archive }));
  dispatch(layoutChanged({ layout: emptyLayout }));
  dispatch(pasteFromClipboard());
  // Kept because the next copy replaces the model by the shop. The model and the selection are
  // restored from here before the second paste.
  const { mainModel, selection } = getState();
  copy({ category: 'referenceRoot', path: ['products', 'price', 'sku'] });
  dispatch(modelReplaced({ model: mainModel }));
  dispatch(setSelectedObject(selection.selectedObject));
  dispatch(pasteFromClipboard());

  const { collections, vodaravoDefinitions } = getState().mainModel;
  const [entity] = collections ?? [];
  expect(entity?.properties?.map((field) => field.refIdPath)).toEqual([
    ['archive', 'own', 'sku'],
    ['archive', 'own', 'sku'],
  ]);
  // The definition lists the fields that refer to it, so both pasted references have to be entered
  // there, in the order in which they stand.
  expect(vodaravoDefinitions?.properties?.[0]?.definitionRefs).toEqual(
    entity?.properties?.map(({ id }) => [entity.id, id]),
  );
});

test('a derived entity brings no relationship of a field that its definition doesn’t have in the other model', () => {
  const { dispatch, getState } = createShopStore();
  // Builds two models that are alike except for their id and the fields of the definition. The
  // relationship leads to `buyer`, which the derived entity has only through that definition.
  const derive = (id: string, ...properties: Field[]): Model => ({
    ...shopModel,
    id,
    collections: [
      shopModel.collections![0]!,
      {
        id: 'derived',
        collectionName: 'derived',
        type: 'reference',
        refType: 'vodaravo',
        ref: 'order',
        refIdPath: [id, 'polyglot', 'order'],
      },
    ],
    relationships: [
      { ...shopModel.relationships![0]!, childCollection: 'derived', childField: [['derived', 'order', 'buyer']] },
    ],
    vodaravoDefinitions: { id: 'polyglot', properties: [{ id: 'order', type: 'object', name: 'order', properties }] },
  });
  dispatch(modelReplaced({ model: derive('newer', { id: 'buyer', type: 'string', name: 'buyer' }) }));
  dispatch(selectBoxes(['derived']));
  dispatch(copyToClipboard);
  // Here the definition has no fields, so `buyer` doesn't exist below the pasted entity.
  dispatch(modelReplaced({ model: { ...derive('older'), relationships: [] } }));
  dispatch(pasteFromClipboard());
  // The entity itself arrives as the third. It is only the relationship that is left out, since
  // its child end would lead nowhere.
  expect(getState().mainModel.collections).toHaveLength(3);
  expect(getState().mainModel.relationships).toEqual([]);
});

test('fields go into what can hold them, and else behind what is selected', () => {
  const { dispatch, getState } = createShopStore();
  // A path of one id is an entity, a longer one a field. The clipboard isn't refilled between
  // calls, so one copy serves all three pastes.
  const paste = (path: readonly string[]) => {
    dispatch(setSelectedObject({ category: path.length > 1 ? 'field' : 'collection', path }));
    dispatch(pasteFromClipboard());
  };
  dispatch(setSelectedObject({ category: 'field', path: ['orders', 'orderId'] }));
  dispatch(copyToClipboard);
  paste(['customers', 'address']);
  paste(['customers', 'customerId']);
  paste(['orders']);

  const [customers, orders] = getState().mainModel.collections ?? [];
  const namesOf = (item: Pick<Field, 'properties'> | undefined) => item?.properties?.map(({ name }) => name);
  // `customerId` can't hold fields, so the paste goes right behind it and pushes `address` from
  // index 1 to 2, where the next line looks for it.
  expect(namesOf(customers)).toEqual(['customerId', 'orderId', 'address']);
  expect(namesOf(customers?.properties?.[2])).toEqual(['street', 'city', 'orderId']);
  // Only here is the name already taken among its siblings, so only here does it get a number.
  expect(namesOf(orders)).toEqual(['orderId', 'buyer', 'orderId_1']);
  expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
});

describe('what was copied', () => {
  const city = ['customers', 'address', 'city'];
  const money = ['shop', 'definitions', 'money'];
  const select = (path: IdPath) => selectFields([path]);

  test('stands beside a reference, not in its definition', () => {
    const { dispatch, getState } = createShopStore();
    dispatch(convertToDefinition({ path: city }));
    dispatch(duplicateSelected);
    dispatch(select(['orders', 'orderId']));
    dispatch(copyToClipboard);
    dispatch(select(city));
    dispatch(pasteFromClipboard());

    const { mainModel } = getState();
    // `orderId` comes directly behind the selected reference and pushes `city_1` back, which shows
    // that it stands beside `city` and not at the end.
    expect(getChildren(mainModel, city.slice(0, -1)).map(({ name }) => name)).toEqual([
      'street',
      'city',
      'orderId',
      'city_1',
    ]);
    expect(mainModel.definitions?.properties?.at(-1)).not.toHaveProperty('properties');
  });

  // Each row gives what is cut and the path of what it refers to, which is removed before the
  // paste.
  test.each<[string, Thunk, IdPath]>([
    ['an entity without its parent field', selectBoxes(['orders']), ['customers', 'customerId']],
    [
      'a reference without its definition',
      replaceByDefinition({ path: city, refIdPath: money, refType: 'model' }),
      money,
    ],
  ])('leads to nothing that is gone since: %s', (_name, choose, path) => {
    const { dispatch, getState } = createShopStore();
    dispatch(choose);
    dispatch(cutItem());
    dispatch(removeFields({ paths: [path] }));
    dispatch(selectBoxes(['customers']));
    const before = getState().mainModel;
    dispatch(pasteFromClipboard());

    // Without this, a paste that did nothing would pass, since an unchanged model has no faults
    // either.
    expect(getState().mainModel).not.toBe(before);
    expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
  });
});

test('an entity that a diagram view lacks is shown there, or copied, as the person says', async () => {
  const { dispatch, getState } = createShopStore();
  const listMembers = () => {
    const { collections = [], diagramViews = [] } = getState().mainModel;
    return [collections.length, diagramViews[0]?.entities?.length];
  };
  dispatch(selectBoxes(['orders']));
  dispatch(copyToClipboard);
  dispatch(openTab({ id: 'overview' }));
  const [entities = 0, shown = 0] = listMembers();
  // Pastes once and answers the question if one is asked. The result tells whether it was asked,
  // followed by the number of entities in the model and in the view.
  const press = async (button: string) => {
    dispatch(pasteFromClipboard());
    const [question] = getState().dialogs;
    question?.answer(button);
    await Promise.resolve();
    await expect.poll(() => getState().dialogs).toEqual([]);
    return [question !== undefined, ...listMembers()];
  };

  expect(await press('cancel')).toEqual([true, entities, shown]);
  // A copy is new to both the model and the view, so both numbers rise by one.
  expect(await press('copy')).toEqual([true, entities + 1, shown + 1]);
  // Showing adds the existing entity to the view alone: the model keeps its count, while the view
  // now has two more than at the start.
  expect(await press('show')).toEqual([true, entities + 1, shown + 2]);
  expect(getState().mainModel.diagramViews?.[0]?.entities).toContain('orders');
  // It is there now, so only a copy can be meant.
  expect(await press('none')).toEqual([false, entities + 2, shown + 3]);
  expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
});
