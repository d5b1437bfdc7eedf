/*
 * Checks what a view's fields, pipeline, database and keys become when its source, or a field that
 * it shows, changes. The first tests dispatch editing thunks to a store of their own and read the
 * main model back, partly through a helper that regenerates the pipeline from the fields. From the
 * copied duality view on, the tests call the modelling functions directly on plain models.
 * References are paths of ids while pipelines hold names, so most expectations turn on the
 * difference between the two.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { addCompositeKeys } from '../../../config/plugins/compositeKeys.ts';
import { updateViews } from '../../../formats/mongoDb/pipeline/updateView.ts';
import { copyObjects } from '../../../modelling/edits/copyObjects.ts';
import { changeChildren } from '../../../modelling/edits/fieldTree.ts';
import { repairLinks } from '../../../modelling/edits/repairLinks.ts';
import { markKeyFieldsInModel } from '../../../modelling/keys/markKeyFields.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { findJoin, getRelatedTables } from '../../../modelling/views/joins.ts';
import { showField } from '../../../modelling/views/shownFields.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { undo } from '../../store/history.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { getChangeAction } from '../changeActions.ts';
import { addReferencedFieldsToView } from '../fields/addFieldsToView.ts';
import { addJoinSubqueryToView, addLookupToView, setDualityViewJoinSubqueryChildTable } from '../fields/addJoins.ts';
import { changeFieldBusinessName } from '../fields/fieldNames.ts';
import { changeSubtype } from '../fields/fieldType.ts';
import { removeFields } from '../fields/removeFields.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { changeViewEntity } from './changeViewSource.ts';

/**
 * The first part of the path is the view's id, which is what the thunks for views look up. The
 * const assertion keeps the category a literal type.
 */
const selected = { category: 'view', path: ['openOrders'] } as const;

const openShop = () => {
  const { dispatch, getState } = createShopStore();
  return {
    dispatch,
    getState,
    // Regenerates the pipeline from the current model on each call, without writing the result to
    // the store. Only the first view is returned.
    getView: () => updateViews({ target: mongoDbTarget, model: getState().mainModel }).views![0]!,
    // Finds the thunk by its name, so a test also fails if the action isn't registered under that
    // name.
    change: (action: string, fieldKeyword: string, value: string) =>
      dispatch(getChangeAction(action)({ selected, fieldKeyword, value })),
  };
};

test('a view’s fields follow its pipeline, in one step, and the pipeline follows the entity', () => {
  const { dispatch, getView, change } = openShop();
  change('changePipeline', 'pipeline', '[{"$project":{"who":"$buyer"}}]');
  const [who] = getView().properties!;
  // The reference holds the ids of the entity and its field, not the text "$buyer". That lets it
  // survive a renaming.
  expect(who).toMatchObject({ name: 'who', refIdPath: ['orders', 'buyer'] });

  change('changePipeline', 'pipeline', '[{"$project":{"who":"$buyer","orderId":1}}]');
  // Comparing with the whole earlier field, id included, shows that a second reading of the
  // pipeline reuses the field instead of making a new one.
  expect(getView().properties).toEqual([who, expect.objectContaining({ name: 'orderId' })]);
  // Changing a pipeline dispatches twice, once for the text and once for the fields, yet a single
  // undo has to take back both.
  dispatch(undo);
  expect(getView().properties).toEqual([who]);

  // Only the entity's field is renamed. The view keeps its own name "who", while the expression is
  // derived through the reference and so turns from "$buyer" into "$payer".
  dispatch(changeFieldBusinessName({ path: ['orders', 'buyer'], value: 'payer' }));
  expect(getView().pipeline).toBe('[{"$project":{"who":"$payer"}}]');
});

test('on another collection, a view shows the fields of that one and lies in its database', () => {
  const { dispatch, getState, getView, change } = openShop();
  // The field has the same name as the one in orders but another id, so only a match by name can
  // carry it over. The bucket differs as well, which lets the test see the view move.
  const archived = {
    id: 'old',
    type: 'object',
    collectionName: 'old',
    bucketId: 'archive',
    properties: [{ id: 'oldBuyer', name: 'buyer', type: 'string' }],
  };
  dispatch(modelReplaced({ model: { ...shopModel, collections: [...shopModel.collections!, archived] } }));
  dispatch(addReferencedFieldsToView({ path: selected.path, placing: 'add', fields: [['orders', 'buyer']] }));
  change('changeViewCollection', 'viewOn', 'old');

  expect(getView()).toMatchObject({
    bucketId: 'archive',
    properties: [{ name: 'buyer', refIdPath: ['old', 'oldBuyer'] }],
  });
  // Read from the state itself, since the helper returns a regenerated view.
  expect(getState().mainModel.views![0]!.viewOn).toBe('old');
});

test('on another entity, the alternatives in a view remain different ones', () => {
  // Neither alternative has a name, so nothing but the id tells them apart when fields are merged.
  const alternative = (id: string) => ({ id, type: 'document', subschema: true, properties: [] });
  const choice = {
    id: 'either',
    type: 'choice',
    choice: 'oneOf',
    properties: ['left', 'right'].map(alternative),
  } as const;
  const view = { id: 'openOrders', name: 'openOrders', viewOn: 'orders', properties: [choice] };
  const { dispatch, getState } = createWindowStore({
    services: {} as WindowServices,
    preloadedState: { mainModel: { ...shopModel, appTarget: 'Vodaravo', views: [view] } },
  });
  // The choice refers to no field of orders, so the change of entity has to leave it whole, with
  // both alternatives in their order.
  dispatch(changeViewEntity({ selected, fieldKeyword: 'viewOn', value: 'customers' }));

  expect(getState().mainModel.views).toMatchObject([{ viewOn: 'customers', properties: [choice] }]);
});

test('a lookup shows the fields of its collection, and loses them with it', () => {
  const { dispatch, getState, getView } = openShop();
  // Both fields of the lookup are given as paths of ids. The pipeline below shows them as names.
  const lookup = {
    from: 'customers',
    localField: ['orders', 'buyer'],
    foreignField: ['customers', 'customerId'],
    as: 'who',
  };
  dispatch(addLookupToView({ viewId: 'openOrders', ...lookup }));
  // The shown fields of the lookup follow its collection: with the address gone, customerId is the
  // only one left for the projection of "who".
  dispatch(removeFields({ paths: [['customers', 'address']] }));
  dispatch(changeFieldBusinessName({ path: ['orders', 'buyer'], value: 'payer' }));

  expect(JSON.parse(getView().pipeline!)).toEqual([
    { $lookup: { from: 'customers', localField: 'payer', foreignField: 'customerId', as: 'who' } },
    { $project: { who: { customerId: 1 }, _id: 0 } },
  ]);
  dispatch(removeObjects(['customers']));
  // A lookup that still pointed to the removed collection would count as a fault in the model or
  // its layout.
  expect(findFaults(getState().mainModel, getState().layout, mongoDbTarget)).toEqual([]);
});

test('a duality view joins related tables, and each join holds the fields of its own', () => {
  const { dispatch, getState } = openShop();
  dispatch(modelReplaced({ model: { ...shopModel, views: [{ ...shopModel.views![0]!, duality: true }] } }));
  // The view's own entity, orders, isn't among its related tables.
  expect(getRelatedTables(getState().mainModel, selected.path).map(({ id }) => id)).toEqual(['customers']);

  // Leaves the new field selected, and the subquery is then inserted relative to that selection.
  // This is why it ends up before "buyer" in the expected list.
  dispatch(addReferencedFieldsToView({ path: selected.path, placing: 'add', fields: [['orders', 'buyer']] }));
  dispatch(
    addJoinSubqueryToView({ path: getState().selection.selectedObject.path, placing: 'insert', entityId: 'customers' }),
  );
  // Read again, because inserting has moved the selection to the subquery. The address has to go
  // into that one, not beside it.
  const { path } = getState().selection.selectedObject;
  dispatch(addReferencedFieldsToView({ path, placing: 'add', fields: [['customers', 'address']] }));
  expect(findJoin(getState().mainModel, path)?.entity?.id).toBe('customers');
  expect(getState().mainModel.views![0]!.properties).toMatchObject([
    { name: 'customers', type: 'joinSubquery', properties: [{ name: 'address' }] },
    { referencedColumnName: 'buyer' },
  ]);

  // Kept to compare with after the round trip. As an array, the subquery holds a single item, and
  // the fields move down into that item. Back as an object it must equal this value exactly, ids
  // included.
  const asObject = getItemByPath(getState().mainModel, path);
  dispatch(changeSubtype({ path, value: 'array' }));
  expect(getItemByPath(getState().mainModel, path)?.properties).toMatchObject([
    { arrayItem: true, properties: asObject?.properties },
  ]);
  dispatch(changeSubtype({ path, value: 'object' }));
  expect(getItemByPath(getState().mainModel, path)).toEqual(asObject);

  // The value is JSON with the path of the joined table, so a bare id is refused with an error
  // that quotes it.
  expect(() => dispatch(setDualityViewJoinSubqueryChildTable({ path, value: 'orders' }))).toThrow('Value: orders');
  dispatch(setDualityViewJoinSubqueryChildTable({ path, value: '{"joinedCollectionRefIdPath":["orders"]}' }));
  // Fields of the former table mean nothing in the new one, so the join starts empty.
  expect(findJoin(getState().mainModel, path)).toMatchObject({ item: { properties: [] }, entity: { id: 'orders' } });
});

test('a duality view that is copied with its tables joins the copies', () => {
  const subquery = { id: 'subquery', type: 'joinSubquery', joinedCollectionRefIdPath: ['customers'], properties: [] };
  const source = { ...shopModel, views: [{ ...shopModel.views![0]!, duality: true, properties: [subquery] }] };
  // Only "sales" is asked for, and the copy brings along the tables and the view in it.
  const { model, idMap } = copyObjects({ target: mongoDbTarget, source, model: source, ids: ['sales'] });

  // The source's view stays first and the copy is second. Its subquery must name the new id of
  // customers, or the copy would join the original table.
  expect(model.views?.[1]?.properties).toMatchObject([{ joinedCollectionRefIdPath: [idMap['customers']] }]);
});

test('the item of a subquery that gives a list holds the fields of the table that the list joins', () => {
  // Names no table itself, so the join has to be found on the list above it.
  const item = { id: 'item', type: 'joinSubquery', arrayItem: true, properties: [] };
  const list = { id: 'list', type: 'joinSubquery', joinedCollectionRefIdPath: ['customers'], properties: [item] };
  const view = { ...shopModel.views![0]!, duality: true, properties: [list] };

  expect(findJoin({ ...shopModel, views: [view] }, [view.id, 'list', 'item'])?.entity?.id).toBe('customers');
});

test('a key of a view marks its fields, and forgets those that the view loses', () => {
  const key = { fieldKeyword: 'compositePartitionKey', fieldType: 'tagInput', isCompositeKey: true };
  const target = { ...mongoDbTarget, viewLevelConfigJSON: [{ tabName: 'Details', structure: [key] }] };
  // Builds the view's field from the entity's field, so that it carries a reference that can break
  // later.
  const shown = showField(shopModel, { id: '', type: '' }, { refIdPath: ['orders', 'buyer'], name: 'buyer' });
  const before = { ...shopModel.views![0]!, properties: [shown] };
  // The key names the id of the view's own field here, not that of the field in orders.
  const after = { ...before, compositePartitionKey: [{ keyId: shown.id }] };
  const marked = markKeyFieldsInModel({ ...shopModel, views: [after] }, { target, category: 'view', before, after });
  expect(marked.views![0]!.properties).toMatchObject([{ compositePartitionKey: true }]);

  // Without fields in orders, the view's field refers to nothing. The repair drops it, and then
  // the key entry that named it.
  const emptied = changeChildren(marked, ['orders'], () => []);
  expect(repairLinks({ target, model: emptied }, marked).views).toMatchObject([
    { properties: [], compositePartitionKey: [] },
  ]);
});

test('a key of a view that names a field of its entity marks that, and goes with it', () => {
  const key = { fieldKeyword: 'compositePartitionKey', fieldType: 'tagInput', isCompositeKey: true };
  const viewLevelConfigJSON = [{ tabName: 'Details', structure: [key] }];
  // The key has to be known to the fields' configuration as well in this test, where the mark
  // lands on a field of an entity.
  const fieldConfiguration = addCompositeKeys(mongoDbTarget.fieldConfiguration, viewLevelConfigJSON);
  const target = { ...mongoDbTarget, viewLevelConfigJSON, fieldConfiguration };
  // With no fields in the view, the key's id "buyer" can only be found in the entity that the view
  // is on.
  const before = { ...shopModel.views![0]!, viewOn: 'orders', properties: [] };
  const after = { ...before, compositePartitionKey: [{ keyId: 'buyer' }] };
  const marked = markKeyFieldsInModel({ ...shopModel, views: [after] }, { target, category: 'view', before, after });
  expect(getItemByPath(marked, ['orders', 'buyer'])).toMatchObject({ compositePartitionKey: true });

  // Filters the fields of orders and returns what the repair leaves of the view's key. Both calls
  // start from the same marked model, so neither affects the other.
  const keyAfter = (kept: (id: string) => boolean) => {
    const model = changeChildren(marked, ['orders'], (fields) => fields.filter(({ id }) => kept(id)));
    return repairLinks({ target, model }, marked).views![0]!.compositePartitionKey;
  };
  // Keeping only "buyer" leaves the key as it is; losing only "buyer" empties it.
  expect([keyAfter((id) => id === 'buyer'), keyAfter((id) => id !== 'buyer')]).toEqual([[{ keyId: 'buyer' }], []]);
});
