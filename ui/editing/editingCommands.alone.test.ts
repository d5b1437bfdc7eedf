/*
 * Runs editing commands by their ids against a store with the example shop, and looks at the
 * model, the selection and the history afterwards. The commands are registered once for all tests,
 * while each test creates a store of its own. Most steps build on the selection that the step
 * before has left, so their order matters.
 */
import { expect, test } from 'vitest';
import { builtInTargets } from '../../config/builtInTargets.ts';
import { menuCommands } from '../browser/menus/menuCommands.ts';
import { createShopStore, shopModel } from '../../testing/exampleShop.ts';
import { selectionChanged } from '../store/selection.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { getShownMenu, registerCommands, runCommand } from '../frame/commands/commands.ts';
import { editingCommands } from './editingCommands.ts';
import { addField } from './fields/addFields.ts';
import { setSelectedObject, setSelectedObjects } from './selection/selectObjects.ts';
import type { CommandId } from '../frame/commands/commandId.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { mainMenu } from '../frame/commands/mainMenu.ts';
import { windowCommands } from '../app/windowCommands.ts';

// This has to happen before the tests run, since `runCommand` is given nothing but an id to find a
// command by.
registerCommands(windowCommands);
registerCommands(editingCommands);
registerCommands(menuCommands);

test.each(builtInTargets.map(({ target }) => target.link))('every command has a name in models of %s', (appTarget) => {
  const store = createShopStore();
  store.dispatch(modelReplaced({ model: { id: 'new', appTarget, modelName: 'New' } }));
  const shown = mainMenu.flatMap(({ groups }) => getShownMenu(store.getState(), groups).flat());
  // Comparing the ids with an empty list, instead of counting, makes a failure name the commands
  // that have no text.
  expect(shown.filter(({ text }) => text === '').map(({ id }) => id)).toEqual([]);
});

test('a field is added where the selection is, copied, pasted, and all of it undone', () => {
  const store = createShopStore();
  const [entity] = shopModel.collections ?? [];
  const id = entity?.id ?? '';
  const getFields = () => store.getState().mainModel.collections?.[0]?.properties?.length;
  const before = getFields();
  store.dispatch(selectionChanged({ selectedObject: { category: 'collection', path: [id] }, selectedObjects: [] }));

  runCommand(store, 'addField');
  runCommand(store, 'copy');
  runCommand(store, 'paste');
  // One field comes from adding and one from pasting. Copying changes no field and, as the names
  // below show, leaves no step in the history.
  expect(getFields()).toBe(Number(before) + 2);
  expect(store.getState().history.undoable.map(({ name }) => name)).toEqual([
    'newFieldAction',
    'pasteLatestCopyAction',
  ]);

  // There are two steps to take back. The third undo finds none left and must leave the fields as
  // they were at first.
  runCommand(store, 'undo');
  runCommand(store, 'undo');
  runCommand(store, 'undo');
  expect(getFields()).toBe(before);
});

test('after a field is deleted the next one is selected, and in the end what held them', async () => {
  const store = createShopStore();
  const [entity] = shopModel.collections ?? [];
  const ids = entity?.properties?.map((field) => field.id) ?? [];
  const getSelected = () => store.getState().selection.selectedObject;
  const path = [entity?.id ?? '', ids[0] ?? ''];
  store.dispatch(selectionChanged({ selectedObject: { category: 'field', path }, selectedObjects: [] }));

  runCommand(store, 'delete');
  // A relationship begins at the first one.
  store.getState().dialogs.at(-1)?.answer('remove');
  // Lets the promise callbacks that follow the answer run before the selection is looked at.
  await new Promise((resolve) => setTimeout(resolve));
  expect(getSelected()).toMatchObject({ category: 'field', path: [entity?.id, ids[1]] });
  // Each run deletes the field that the one before has selected, so one run for each remaining id
  // empties the entity.
  for (const _ of ids.slice(1)) runCommand(store, 'delete');
  expect(getSelected()).toMatchObject({ category: 'collection', path: [entity?.id] });

  // Each deletion is a step of its own: a single undo brings back just the field that went last.
  runCommand(store, 'undo');
  expect(store.getState().mainModel.collections?.[0]?.properties).toHaveLength(1);
});

test('where several fields are deleted or cut, the next one is selected', () => {
  const store = createShopStore();
  const at = (id: string): SelectedItem => ({ category: 'field', path: ['customers', 'address', id] });
  // Selects the given fields, runs the command on them and returns what is selected afterwards.
  const run = (command: CommandId, ...ids: readonly string[]) => {
    store.dispatch(setSelectedObjects({ selectedObjects: ids.map(at) }));
    runCommand(store, command);
    return store.getState().selection.selectedObject;
  };
  // With these two the address has four fields. Deleting two leaves `city` and `country`, cutting
  // `city` leaves one, and pasting makes it two again.
  for (const id of ['zip', 'country']) store.dispatch(addField({ path: ['customers', 'address'], id }));

  expect(run('delete', 'street', 'zip')).toMatchObject(at('city'));
  expect(run('cut', 'city')).toMatchObject(at('country'));
  runCommand(store, 'paste');
  expect(store.getState().mainModel.collections?.[0]?.properties?.[1]?.properties).toHaveLength(2);
});

// The entity has just these two fields, so the cases cover the first and the last position.
// Pasting must restore the order, not merely the number.
test.each(['customerId', 'address'])('a field that is cut and pasted at once stays where it was (%s)', (id) => {
  const store = createShopStore();
  const getNames = () => store.getState().mainModel.collections?.[0]?.properties?.map(({ name }) => name);
  store.dispatch(setSelectedObject({ category: 'field', path: ['customers', id] }));
  runCommand(store, 'cut');
  expect(getNames()).toHaveLength(1);
  runCommand(store, 'paste');
  expect(getNames()).toEqual(['customerId', 'address']);
});
