/*
 * Tests the tree's actions, its dropdown and its collapsed nodes together, on a real store with
 * the example shop and without rendering anything. Each test opens a store of its own, so no edit
 * carries over to the next. Most compare an outline of the visible nodes, which is read from the
 * store again at each call because an edit leads to a new tree.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { addLayout, splitLayout } from '../../../formats/modelFile/layoutSettings.ts';
import { isNodeDraggingPossible } from '../../../diagrams/tree/dropPlaces.ts';
import { deriveOrUpdate, text } from '../../../testing/polyglotShop.ts';
import { insertFields } from '../../../modelling/edits/fieldTree.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { moveUpField } from '../../editing/fields/moveFields.ts';
import { setSelectedObject } from '../../editing/selection/selectObjects.ts';
import { readOnlyModeChanged } from '../../frame/readOnlyMode.ts';
import { rowsDragged } from '../../browser/navigationPane.ts';
import { openTab } from '../../editing/tabs/tabActions.ts';
import { collapseAllNodeDTD, expandAllNodeDTD, unfoldToSelected } from './collapseNodes.ts';
import { getNodeDropdown } from './nodeDropdown.ts';
import { getShownTree } from './shownTree.ts';
import { createTreeActions } from './treeActions.ts';

/**
 * The second argument would open the dropdown. Here it does nothing, as the tests ask
 * getNodeDropdown directly.
 */
const openCustomers = () => {
  const store = createShopStore();
  store.dispatch(openTab({ id: 'customers' }));
  const getNodes = () => getShownTree(store.getState())!.nodes;
  return {
    ...store,
    actions: createTreeActions(store, () => {}),
    // Finds only nodes that are visible now. For one under a collapsed node it gives undefined in
    // spite of the exclamation mark, so such a node has to be opened first.
    at: (id: string) => getNodes().find(({ item }) => item.id === id)!,
    // Each level adds a dot: city within address within customers has depth 2 and is written
    // '..city'.
    outline: () =>
      getNodes()
        .map(({ depth, face }) => `${'.'.repeat(depth)}${face.name}`)
        .join(' '),
  };
};

test('a version from the history takes no other types or fields', () => {
  const { dispatch, getState, actions, at } = openCustomers();
  const canChange = () => [
    getNodeDropdown(getState(), at('city')).length > 0,
    actions.canTake(at('customers'), [at('city').path]),
  ];
  actions.expandAll();
  // Both must be possible at first, or the refusals below would not show that the mode causes
  // them.
  expect(canChange()).toEqual([true, true]);

  dispatch(readOnlyModeChanged('historyMode'));
  expect(canChange()).toEqual([false, false]);
});

test('nodes open one level at a time, or all at once; that is no edit, but the file keeps it', () => {
  const { dispatch, getState, actions, at, outline } = openCustomers();
  actions.select(at('city'));
  actions.toggle(at('customers'));
  expect([outline(), getState().selection.selectedObject.path]).toEqual(['customers', ['customers']]);

  // Opening customers takes it off the list and puts address on it instead, which is why the
  // settings below hold that one path.
  actions.toggle(at('customers'));
  expect(outline()).toBe('customers .customerId .address');
  const { mainModel, layout, history } = getState();
  // The list goes into the settings of the file and is read back from them, and has to be the same
  // after both steps.
  const settings = addLayout(undefined, layout);
  expect(settings['dtDiagram']).toEqual({ collapsedNodes: [['customers', 'address']] });
  expect(splitLayout({ ...mainModel, settings })).toMatchObject({ layout: { dtDiagram: settings['dtDiagram'] } });
  expect(history.undoable).toEqual([]);

  // Closing customers has selected it, so both commands work on that node. Unlike a toggle,
  // expanding opens address below it as well.
  dispatch(collapseAllNodeDTD);
  dispatch(expandAllNodeDTD);
  expect(outline()).toBe('customers .customerId .address ..street ..city');
});

test('what is selected elsewhere comes out from under collapsed nodes', () => {
  const { dispatch, actions, at, outline } = openCustomers();
  actions.toggle(at('address'));
  dispatch(setSelectedObject({ category: 'field', path: ['customers', 'address', 'city'] }));
  // On the page an effect dispatches this whenever the selection changes. Without the page, the
  // test has to do it.
  dispatch(unfoldToSelected(['customers']));
  expect(outline()).toContain('..city');
});

test('several fields are dropped in one step, but none into itself', () => {
  const { getState, actions, at, outline } = openCustomers();
  expect(actions.canTake(at('address'), [at('address').path])).toBe(false);

  // The paths are taken before the drop, while both fields are still within address. Their order
  // here is the order in which they land.
  const paths = [at('street').path, at('city').path];
  actions.drop({ parent: at('customers'), area: 'children', next: at('customerId'), paths, isCopy: false });
  expect(outline()).toBe('customers .street .city .customerId .address');
  // Two fields were moved, but a single undo must bring both back.
  expect(getState().history.undoable).toHaveLength(1);
});

test('the dropdown changes a type, and then offers what that type has to say', () => {
  const { dispatch, getState, at } = openCustomers();
  const getItems = (id: string) => getNodeDropdown(getState(), at(id)).flat();
  // Items with groups are the details, so those without are the types, and the target must offer
  // every type it has.
  expect(getItems('city').filter(({ groups }) => !groups)).toHaveLength(
    Object.keys(mongoDbTarget.fieldConfiguration.options).length,
  );

  // getItems reads the state afresh, so the modes looked up next are those of the new type.
  dispatch(getItems('city').find(({ id }) => id === 'numeric')!.run!);
  const modes = getItems('city')
    .find(({ id }) => id === 'of mode')!
    .groups!.flat();
  dispatch(modes.find(({ text }) => text === 'double')!.run!);
  expect(at('city').item).toMatchObject({ type: 'numeric', mode: 'double' });
});

test('the definitions of an entity have a tree of their own', () => {
  const { dispatch, outline } = openCustomers();
  expect(outline()).toContain('customerId');
  // The id is the same, but the other page has a root of its own, and none of the fields appear in
  // its outline.
  dispatch(openTab({ id: 'customers', page: 'internaldefinitions' }));
  expect(outline()).toBe('Collection definitions');
});

test('of a derived entity only its own fields are dragged, and the others keep their order', () => {
  const { dispatch, getState, actions, at, outline } = openCustomers();
  const empty = { id: 'derived', appTarget: 'MONGODB', modelName: 'Derived', buckets: [], collections: [] };
  const { model } = deriveOrUpdate({ target: mongoDbTarget, model: empty });
  const { id = '', ref = '' } = model.collections?.[0] ?? {};
  // The added field is the only one that does not come from the derivation.
  dispatch(modelReplaced({ model: insertFields(model, { parentPath: [id, ref] }, [text('extra')]) }));
  dispatch(openTab({ id }));
  const tree = getShownTree(getState())!;
  expect(tree.nodes.filter((node) => isNodeDraggingPossible(tree, node))).toEqual([at('extra')]);

  // The derived fields are put in another order first. The outline then shows that dropping the
  // entity's own field among them leaves that order alone.
  dispatch(moveUpField(at('fullName')));
  actions.drop({ parent: tree.root, area: 'children', next: at('fullName'), paths: [at('extra').path], isCopy: false });
  expect(outline()).toBe('customers .extra .fullName .customerId .home ..street');
});

test('a tree takes fields from the object browser, and nothing else', () => {
  const { dispatch, actions } = openCustomers();
  const street = { category: 'field', path: ['customers', 'address', 'street'] } as const;
  dispatch(rowsDragged([street]));
  expect(actions.getCarriedFields()).toEqual([street.path]);

  // A single row that is not a field empties the whole list, so the street is not carried either.
  dispatch(rowsDragged([street, { category: 'collection', path: ['orders'] }]));
  expect(actions.getCarriedFields()).toEqual([]);
});
