/*
 * Checks what happens to fields when their type changes: to a shared definition, back to a plain
 * type, or between JSON and the table's own types. The tests run real thunks on a real store, made
 * either from the example shop or from a single table, and then compare the resulting model. Most
 * go through sitAt, which describes an item as the properties pane would and chooses a type from
 * what is offered there.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { getChildren, getParentPath } from '../../modelling/edits/fieldTree.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getItemCategory } from '../../modelling/itemCategory.ts';
import { createShopStore, shopModel } from '../../testing/exampleShop.ts';
import { addField } from '../editing/fields/addFields.ts';
import { convertToDefinition } from '../editing/fields/convertToDefinition.ts';
import { pasteFields } from '../editing/fields/pasteFields.ts';
import { selectFields } from '../editing/fields/selectFields.ts';
import { isEnableAddAttribute } from '../frame/commands/menuItemRules.ts';
import { getSelectedContext } from '../frame/commands/selectedContext.ts';
import type { WindowServices } from '../store/services.ts';
import { createWindowStore, type WindowStore } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { chooseType, getTypeChoices } from './chooseType.ts';
import { describeShownItem } from './shownItem.ts';

/**
 * Wraps a store in the few steps that the tests repeat. State is read anew at each call, so a
 * result of show goes stale with the next dispatch that changes the model.
 */
const sitAt = ({ dispatch, getState }: WindowStore) => {
  const show = (ownPath: IdPath) => {
    const { mainModel: model } = getState();
    // Path and category both come from the current model, because a conversion to a definition can
    // change them for the same own path.
    const path = getParentPath(model, ownPath);
    const selected = { category: getItemCategory(model, path), path };
    const shown = describeShownItem({
      target: getTarget(getState()),
      model,
      selected,
      look: {},
      diagramId: undefined,
    })!;
    // Owner and choices together are what chooseType needs besides the value.
    return { ...shown, choices: getTypeChoices(shown.selection, shown.owner) };
  };
  return {
    dispatch,
    show,
    model: () => getState().mainModel,
    choose: (path: IdPath, value: string) => dispatch(chooseType({ ...show(path), value })),
    takesFields: (path: IdPath) => {
      // This really moves the selection in the store, since the menu rule judges the selected
      // context. Call it for one path after another, as map does.
      dispatch(selectFields([path]));
      return isEnableAddAttribute(getSelectedContext(getState())!);
    },
  };
};

const openTable = (...properties: readonly Field[]) => {
  const collections = [{ id: 'table', type: 'object', collectionName: 'table', properties }];
  const { id, modelName, definitions } = shopModel;
  // The shop's definitions are emptied but otherwise kept, so the first definition that a test
  // makes stands at index 0.
  const mainModel = {
    id,
    modelName,
    appTarget: 'DYNAMODB',
    collections,
    definitions: { ...definitions!, properties: [] },
  };
  // The services object is empty, so what these tests dispatch must not need a service.
  return sitAt(createWindowStore({ services: {} as WindowServices, preloadedState: { mainModel } }));
};

const customerId = ['customers', 'customerId'];
const address = ['customers', 'address'];

test('a reference shows its definition as its type, and keeps its key and its relationship under another one', () => {
  const { dispatch, show, choose, model } = sitAt(createShopStore());
  // The order counts: the new definitions line up behind 'money' as customerId and address, which
  // is why index 2 below means address.
  for (const path of [customerId, address]) dispatch(convertToDefinition({ path }));
  const { tabs, choices } = show(customerId);
  const editable = tabs[0]?.structure.filter(({ disabled }) => !disabled).map(({ fieldKeyword }) => fieldKeyword);
  expect(editable).toEqual(expect.arrayContaining(['type', 'primaryKey']));
  expect(choices.definitions.map(({ name }) => name)).toEqual(['money', 'customerId', 'address']);

  choose(customerId, choices.definitions[2]?.value ?? '');
  expect(show(customerId).owner.values).toMatchObject({ $ref: '#model/definitions/address', primaryKey: true });
  // 'string' is no definition's value, so the reference first takes over its definition's content
  // and then changes type. The id stays 'customerId', and with it the relationships that name the
  // field.
  choose(customerId, 'string');
  expect(show(customerId).owner.values).toMatchObject({ id: 'customerId', type: 'string', primaryKey: true });
  expect(model().relationships).toEqual(shopModel.relationships);
});

test('two definitions can’t be each other’s type', () => {
  const { dispatch, show, choose, model } = sitAt(createShopStore());
  dispatch(convertToDefinition({ path: address }));
  // Index 0 is 'money', which the shop already has; the converted address comes after it.
  const id = model().definitions?.properties?.[1]?.id ?? '';
  choose(['shop', 'definitions', 'money'], id);

  // Nothing is left to offer: 'money' now refers to this definition, so choosing it would close a
  // circle, and a definition can't be its own type.
  expect(show(['shop', 'definitions', id]).choices.definitions).toEqual([]);
});

test('a reference takes fields only where its definition does', () => {
  const { dispatch, takesFields } = sitAt(createShopStore());
  for (const path of [customerId, address]) dispatch(convertToDefinition({ path }));

  expect([customerId, address].map(takesFields)).toEqual([false, true]);
});

test('commands judge a selected reference by itself, and not by its definition', () => {
  const store = createShopStore();
  store.dispatch(convertToDefinition({ path: customerId }));

  // The item has the field's own id and key although its type now lives in the definition.
  expect(getSelectedContext(store.getState())?.item).toMatchObject({ id: 'customerId', primaryKey: true });
});

test('a text takes fields once it is said to hold JSON', () => {
  // The two fields differ in id, name and subtype, so only the subtype can explain the different
  // answers.
  const text = { id: 'text', name: 'text', type: 'string', childType: 'string' };
  const { takesFields } = openTable(text, { ...text, id: 'json', name: 'json', subtype: 'object' });

  expect([takesFields(['table', 'text']), takesFields(['table', 'json'])]).toEqual([false, true]);
});

test('what is pasted into a JSON text gets the types of JSON, at every depth', () => {
  // The number sits inside the map to show that conversion goes below the pasted field itself: map
  // becomes jsonObject, and the count in it jsonNumber.
  const count = { id: 'count', name: 'count', type: 'numeric', childType: 'number' };
  const value = { id: 'map', name: 'map', type: 'document', childType: 'map', properties: [count] };
  const { dispatch, model } = openTable(value, { id: 'json', name: 'json', type: 'string', subtype: 'object' });
  dispatch(pasteFields({ fields: [{ value, originalPath: ['table', 'map'] }], path: ['table', 'json'] }));

  expect(getChildren(model(), ['table', 'json'])).toMatchObject([
    { name: 'map', type: 'jsonObject', properties: [{ name: 'count', type: 'jsonNumber' }] },
  ]);
});

test('a JSON text that becomes a map keeps its fields', () => {
  const properties = [{ id: 'count', name: 'count', type: 'jsonNumber' }];
  const { choose, model } = openTable({ id: 'json', name: 'json', type: 'string', subtype: 'object', properties });
  choose(['table', 'json'], 'map');

  // The opposite direction to pasting: jsonNumber turns back into the table's own number, and the
  // field isn't dropped.
  expect(getChildren(model(), ['table', 'json'])).toMatchObject([{ name: 'count', childType: 'number' }]);
});

test('a set of texts that becomes one of numbers holds numbers', () => {
  const { dispatch, choose, model } = openTable();
  dispatch(addField({ id: 'set', path: ['table'], fieldType: 'stringSet' }));
  choose(['table', 'set'], 'numberSet');

  // One entry is expected, so the set's member is converted and no second one is added beside it.
  expect(getChildren(model(), ['table', 'set']).map(typeOf)).toEqual(['number']);
});

test('a definition takes along neither the key of a table nor the siblings of a field', () => {
  const { dispatch, model } = openTable(
    { id: 'key', name: 'key', type: 'string', partitionKey: true, dependencies: ['other'] },
    { id: 'other', name: 'other', type: 'string' },
  );
  dispatch(convertToDefinition({ path: ['table', 'key'] }));

  // Key and dependencies stay on the field in the table, which is now a reference.
  expect(getChildren(model(), ['table'])[0]).toMatchObject({ partitionKey: true, dependencies: ['other'] });
  // The list of keys is compared in full and in order, so a partitionKey or dependencies copied
  // into the definition would fail here.
  expect(model().definitions?.properties?.map(Object.keys)).toEqual([['id', 'name', 'type', 'definitionRefs']]);
});
