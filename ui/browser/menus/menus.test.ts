/*
 * Checks what the browser's menus offer and what their entries do to the model once run. Several
 * cases call open, which fills a store with the small model below and selects a path, then build a
 * menu from the state and dispatch the run of an entry that find looks up. Others ask the rule
 * functions directly with a target and a path, or start from the example shop and graph stores.
 * Expected values depend on the order of the model's collections, properties and definitions, so a
 * change to that shared data reaches many cases.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../../config/builtInTargets.ts';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { Field } from '../../../model/field.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import type { Model } from '../../../model/model.ts';
import { addAnnotation } from '../../editing/items/addAnnotation.ts';
import { createDiagramActions } from '../../diagram/page/diagramActions.ts';
import { resizeToContent } from '../../editing/diagramViews/fitBoxes.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { createGraphStore, films } from '../../../testing/graphPlugin.ts';
import { selectionChanged } from '../../store/selection.ts';
import type { ShownItem, ShownMenu } from '../../frame/commands/commands.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { targetsChanged } from '../../store/targets.ts';
import { getReferenceItemChildren } from './definitionItems.ts';
import { addFieldOrImport } from './importFields.ts';
import { menuCommands } from './menuCommands.ts';
import { moveObject } from './moveObject.ts';
import { getAvailabilityOfOption } from '../../../modelling/fieldTypes/freeChoices.ts';
import { getNestableEntities } from '../../../modelling/entities/nesting.ts';
import { addChildEntity } from '../../editing/entities/changeNesting.ts';
import { getNewFieldMenu } from './newFieldMenu.ts';
import { checkIfItemCanContainType, checkIfItemCanConvertToDefinitions } from './typeRules.ts';

/**
 * The code differs from the name only by its capitals, so an expected 'SIZE' shows that the
 * technical name was used, while 'size' is the id or the name.
 */
const definition = (name: string, childType: string): Field => ({
  id: name,
  name,
  code: name.toUpperCase(),
  type: childType,
  childType,
});

const choice: Field = { id: 'choice', type: 'choice', choice: 'oneOf', properties: [] };
/**
 * Shop, order and line form a chain of parents within one bucket. Part shares the bucket but has
 * no parent, and log has no bucket at all. The nesting and moving cases rely on these differences,
 * and others on line being at index 2 with exactly two properties.
 */
const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: 'Shop',
  collections: [
    { id: 'shop', collectionName: 'Shop', bucketId: 'sales' },
    { id: 'order', collectionName: 'Order', bucketId: 'sales', parentCollection: 'shop' },
    {
      id: 'line',
      collectionName: 'Line',
      bucketId: 'sales',
      parentCollection: 'order',
      properties: [definition('price', 'number'), choice],
    },
    { id: 'part', collectionName: 'Part', bucketId: 'sales' },
    { id: 'log', collectionName: 'Log' },
  ],
  definitions: {
    id: 'definitions',
    type: 'definitions',
    properties: [definition('name', 'string'), definition('size', 'number'), definition('label', 'string')],
  },
};

test('offers to nest what is free, near, and not around the entity', () => {
  // Order and shop are around line already, and log is outside its bucket, which leaves part.
  expect(getNestableEntities(model, 'line').map(({ id }) => id)).toEqual(['part']);
});

test('what is nested stands below its parent, on the diagram too, and makes room when that grows', () => {
  const { dispatch, getState } = createShopStore();
  const nesting = { ...mongoDbTarget, featuresConfigJSON: { nestedCollections: true } };
  dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, nesting)));
  // A function and not a value, because the layout has to be read again after each dispatch.
  const placeOfOrders = () => getState().layout.erd.find(({ id }) => id === 'orders');

  dispatch(addChildEntity({ parentId: 'customers', childId: 'orders' }));
  expect(placeOfOrders()).toMatchObject({ x: 100, y: 230 });
  dispatch(resizeToContent([{ id: 'customers', width: 240, height: 300 }]));
  // The y goes from 230 to 430 once the parent is 300 high, while the x stays at 100.
  expect(placeOfOrders()).toMatchObject({ x: 100, y: 430 });
});

const open = (path: readonly string[]) => {
  const store = createShopStore();
  store.dispatch(modelReplaced({ model }));
  // A path starts with the id of the entity, and the ids of fields follow.
  store.dispatch(selectionChanged({ selectedObject: { category: 'field', path }, selectedObjects: [] }));
  return store;
};
/**
 * Follows the texts down through submenus, one level for each. Groups are flattened first, so an
 * entry is found in whichever group it stands. A text that is missing on the way gives undefined,
 * because the search goes on in an empty menu.
 */
const find = (menu: ShownMenu, ...texts: readonly string[]): ShownItem | undefined => {
  const [first, ...below] = texts;
  const item = menu.flat().find(({ text }) => text === first);
  return below.length > 0 ? find(item?.groups ?? [], ...below) : item;
};

test.each([
  ['JSON', '2020-12', true],
  ['JSON', 'draft-04', false],
  ['MONGODB', '8.x', false],
])('a condition is offered where schemas have some: %s %s', (appTarget, dbVersion, expected) => {
  const store = open(['line', 'price']);
  // Replaces the model after the selection was made, so only the target and its version differ
  // between the rows of the table.
  store.dispatch(modelReplaced({ model: { ...model, appTarget, dbVersion } }));
  expect(find(getNewFieldMenu(store.getState(), 'append'), 'Conditional') !== undefined).toBe(expected);
});

test('a menu adds what fits beside a field: types, alternatives, definitions', () => {
  const store = open(['line', 'price']);
  const menu = getNewFieldMenu(store.getState(), 'append');
  // Appending beside price makes line the parent, so the menu shows what line can take. The types
  // form one group here, which puts the other kinds at index 1 and the definitions at index 2.
  expect(menu.map((group) => group.map(({ text }) => text))).toEqual([
    ['string', 'number', 'integer', 'object', 'array', 'boolean', 'null', 'any'],
    ['Pattern Field', 'Choice', 'Conditional', 'Pick from field list...'],
    ['Model definition', 'External definition...'],
  ]);
  // The entity has a oneOf.
  expect(
    find(menu, 'Choice')
      ?.groups?.flat()
      .map(({ text }) => text),
  ).toEqual(['anyOf', 'allOf', 'not']);
  // Definitions are grouped by type, in the order in which each type first occurs: name and label
  // are strings, so label comes before size although the model lists it last.
  expect(find(menu, 'Model definition')?.groups?.map((group) => group.map(({ text }) => text))).toEqual([
    ['Open definitions...'],
    ['name', 'label'],
    ['size'],
  ]);

  // Each entry comes from the menu built above, whose thunks keep the path of price. They can
  // therefore run one after another without building the menu again.
  const add = (...texts: readonly string[]) => store.dispatch(find(menu, ...texts)?.run as Thunk);
  add('boolean');
  add('Model definition', 'size');
  add('Choice', 'anyOf');
  // Skips price and the oneOf choice. The three new fields follow in the order in which they were
  // added, so appending puts a field at the end of the parent and not directly behind the selected
  // one.
  const fields = store.getState().mainModel.collections?.[2]?.properties?.slice(2);
  expect(fields).toMatchObject([
    { type: 'boolean' },
    { type: 'reference', refIdPath: ['model', 'definitions', 'size'] },
    { type: 'choice', choice: 'anyOf' },
  ]);

  const withoutChoices = { ...jsonTarget, featuresConfigJSON: { disableChoices: true } };
  store.dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, withoutChoices)));
  // Without choices the conditional entry goes too, while the pattern field and the field list
  // stay.
  expect(getNewFieldMenu(store.getState(), 'append')[1]?.map(({ text }) => text)).toEqual([
    'Pattern Field',
    'Pick from field list...',
  ]);
});

test('an entity’s own definitions aren’t offered inside of what it shows of the model', () => {
  // The path leads through a reference: from the entity user to its field size, and on to the
  // model definition shared that size refers to. It exists only once the model is replaced below.
  const store = open(['user', 'size', 'shared']);
  const block = (id: string, properties: readonly Field[]) => ({ id, type: 'definitions', properties }) as const;
  const refIdPath = ['model', 'definitions', 'shared'];
  const reference: Field = { id: 'size', name: 'size', type: 'reference', refType: 'model', ref: 'shared', refIdPath };
  const user = {
    id: 'user',
    collectionName: 'User',
    properties: [reference],
    definitions: block('own', [definition('internal', 'string')]),
  };
  const definitions = block('definitions', [{ ...definition('shared', 'object'), properties: [] }]);
  store.dispatch(modelReplaced({ model: { ...model, collections: [user], definitions } }));
  const isOffered = (placing: 'add' | 'append') =>
    find(getNewFieldMenu(store.getState(), placing), 'Internal definition') !== undefined;

  // With 'add' the new field would land inside the shared object, which belongs to the model. With
  // 'append' it lands one level higher, where the entity's own definitions can be used.
  expect([isOffered('add'), isOffered('append')]).toEqual([false, true]);
});

test('objects move among those that they are shown with', () => {
  const store = open(['part']);
  const order = () =>
    store
      .getState()
      .mainModel.collections?.map(({ id }) => id)
      .join(' ');
  const part = { category: 'collection', path: ['part'] } as const;
  // Nothing happens: log is the only collection behind part, and it isn't in the same bucket.
  store.dispatch(moveObject(part, 'down'));
  expect(order()).toBe('shop order line part log');
  // From index 3 the search goes backwards past line and order, which have parents, and stops at
  // shop. So part moves to index 0 and not just one place up.
  store.dispatch(moveObject(part, 'up'));
  expect(order()).toBe('part shop order line log');

  // An edge of a graph is listed as the relationship that it is.
  const relationships = [{ id: 'likes' }, { id: 'knows' }] as unknown as NonNullable<Model['relationships']>;
  // Bare ids are enough here: two items without a bucket count as neighbours, and parents aren't
  // compared for relationships.
  store.dispatch(modelReplaced({ model: { ...store.getState().mainModel, relationships } }));
  store.dispatch(moveObject({ category: 'graphConnection', path: ['knows'] }, 'up'));
  expect(store.getState().mainModel.relationships?.map(({ id }) => id)).toEqual(['knows', 'likes']);
});

test('only what has another before or behind it is offered to be moved there', () => {
  const { dispatch, getState } = createShopStore();
  // Gives a pair: whether the item can go up, then whether it can go down.
  const canGo = (category: ItemCategory, ...path: readonly string[]) => {
    dispatch(selectionChanged({ selectedObject: { category, path }, selectedObjects: [] }));
    return [menuCommands.moveUp, menuCommands.moveDown].map((command) => command?.isEnabled?.(getState()));
  };
  expect(canGo('bucket', 'sales')).toEqual([false, true]);
  expect(canGo('collection', 'orders')).toEqual([true, false]);
  // Neither way is open, as no other relationship is shown beside it.
  expect(canGo('relationship', 'places')).toEqual([false, false]);
  expect(canGo('field', 'customers', 'customerId')).toEqual([false, true]);
  expect(canGo('field', 'customers', 'address')).toEqual([true, false]);
});

const { fieldConfiguration } = jsonTarget;
/**
 * A JSON target whose arrays take nothing but numbers. The copy is made level by level, so that
 * the built-in target keeps its own map.
 */
const target = {
  ...jsonTarget,
  fieldConfiguration: {
    ...fieldConfiguration,
    parentChildMap: { ...fieldConfiguration.parentChildMap, contain: { array: ['number'] } },
  },
};
const place = { target, model, path: ['line', 'price'] };

test('only offers definitions that the field can hold', () => {
  // Of the three definitions only size is a number, so the array can hold just that one. Its path
  // is the base path with its id added, and the technical display name makes the label 'SIZE'.
  const items = getReferenceItemChildren({
    target,
    model,
    displayName: 'technical',
    holder: { id: 'list', type: 'array' },
    basePath: ['model', 'definitions'],
    refType: 'model',
    definitions: model.definitions?.properties,
  });
  expect(items).toEqual([
    { name: 'SIZE', type: 'number', refIdPath: ['model', 'definitions', 'size'], refType: 'model' },
  ]);
});

test('a field of several types may hold what one of them may', () => {
  // Builds a field of the given types and asks whether it may hold a child of the first one.
  const canHold = (type: string, ...types: string[]) =>
    checkIfItemCanContainType({
      ...place,
      item: { id: 'field', type: 'multiple', multipleTypes: types.map((each) => ({ id: each, type: each })) },
      type,
      parentType: '',
    });

  // In the first case the array refuses a string but the document takes it, and one is enough. In
  // the last no member is a structure, so none is left to ask.
  expect([canHold('string', 'array', 'document'), canHold('string', 'array'), canHold('string', 'string')]).toEqual([
    true,
    false,
    false,
  ]);
});

test('a choice, and what is a definition already, can’t become one', () => {
  const canConvert = (...path: string[]) => checkIfItemCanConvertToDefinitions({ target, model, path });

  // Price passes. The choice is refused for its kind, and name because its parent is the model's
  // block of definitions.
  expect([
    canConvert('line', 'price'),
    canConvert('line', 'choice'),
    canConvert('model', 'definitions', 'name'),
  ]).toEqual([true, false, false]);
});

test('an item has one choice of each kind', () => {
  const { choiceItem } = getAvailabilityOfOption({ target, model, path: ['line'] });

  // Line has a oneOf among its properties already, so only anyOf is still free.
  expect([choiceItem('oneOf'), choiceItem('anyOf')]).toEqual([false, true]);
});

test('an edge that is pressed in a graph gets attributes, like its row in the browser', () => {
  const { dispatch, getState } = createGraphStore(films);
  const actions = createDiagramActions({ dispatch, getState, diagramId: undefined, onPickColor: () => {} });
  actions.onContextMenu({ category: 'relationship', path: ['KNOWS'] }, { x: 0, y: 0 }, { x: 0, y: 0 });

  // The edge was pressed as a relationship, but the menu opens for the graph connection, the kind
  // that can hold fields.
  expect(getState().contextMenu?.category).toBe('graphConnection');
  expect(menuCommands.addField?.isEnabled?.(getState())).toBe(true);
  // Takes the path from the selection, so this also needs the press to have selected the edge.
  dispatch(addFieldOrImport({ path: getState().selection.selectedObject.path, placing: 'add' }));
  expect(getState().mainModel.graphConnections?.[2]?.properties).toHaveLength(2);
});

test('a container joins a diagram view with all that lies in it', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(selectionChanged({ selectedObject: { category: 'bucket', path: ['sales'] }, selectedObjects: [] }));
  expect(menuCommands.addToDiagramView?.isEnabled?.(getState())).toBe(true);
  // The first entry of the first group. The defaults turn a missing menu into undefined instead of
  // an error while destructuring.
  const [[overview] = []] = menuCommands.addToDiagramView?.getGroups?.(getState()) ?? [];
  dispatch(overview!.run!);
  const [view] = getState().mainModel.diagramViews ?? [];
  // Compared as sets, since the order of the entities in the view doesn't matter here.
  expect(new Set(view?.entities)).toEqual(new Set(['customers', 'orders', 'openOrders', 'note']));
});

test('a rectangle that moves up comes to the front', () => {
  const { dispatch, getState } = createShopStore();
  // Adds two rectangles and keeps the id of the first, which lies behind the second.
  const [back] = ['rectangle', 'rectangle'].map(() => dispatch(addAnnotation({ type: 'rectangle' })));
  dispatch(selectionChanged({ selectedObject: { category: 'decorativeSymbol', path: [back!] }, selectedObjects: [] }));
  expect(menuCommands.moveDown?.isEnabled?.(getState())).toBe(false);
  dispatch(menuCommands.moveUp!.run!);
  // Later in the list means further to the front. For symbols, moving up therefore leads towards
  // the end of the list, whereas a collection that moves up goes towards the start.
  expect(getState().layout.decorativeSymbols.at(-1)?.id).toBe(back);
});
