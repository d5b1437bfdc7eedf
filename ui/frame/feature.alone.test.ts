/*
 * Tests `registerFeatures` and its neighbours against the app's own features, which the bare
 * import of `features.ts` brings in. The tests share one module-wide set of commands and menus, so
 * what one test registers is still there for the next.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../testing/exampleShop.ts';
import '../app/features.ts';
import { createSlice } from '../store/slice.ts';
import { getShownMenu, isCommandEnabled } from './commands/commands.ts';
import { defineDialog } from './dialogs/dialogs.ts';
import { registerFeatures } from './feature.ts';
import { readOnlyModeChanged } from './readOnlyMode.ts';

const command = { text: 'MAIN_MENU___UNDO', run: () => {} } as const;

test('a feature puts its own entries into the menus', () => {
  // The command needs its slot in the same call: without a menu entry, `tidy` would count as lost
  // and the call would throw.
  registerFeatures([{ commands: { tidy: command }, menus: { '+help': ['tidy'] } }]);
  expect(
    getShownMenu(createShopStore().getState(), [['+help']])
      .flat()
      .map(({ id }) => id),
  ).toContain('tidy');
});

test('a model that is only shown can be looked through, and not changed', () => {
  const { dispatch, getState } = createShopStore();
  const getEnabled = () =>
    ['addEntity', 'saveModel', 'replace', 'find', 'selectAll'].filter((id) => isCommandEnabled(getState(), id));
  // All five are enabled first, so the three that drop out below do so because of the mode.
  expect(getEnabled()).toHaveLength(5);
  dispatch(readOnlyModeChanged('compMode'));
  expect(getEnabled()).toEqual(['find', 'selectAll']);
});

// The row with `lost` stands last: its command is registered before the check throws, and it stays
// registered.
test.each([
  ['Two commands are called "undo"', () => registerFeatures([{ commands: { undo: command } }])],
  ['Two dialogs are called "messageBox"', () => defineDialog('messageBox')],
  ['Two slices are called "dialogs"', () => createSlice('dialogs', [], {})],
  ['both have a change "stepTaken"', () => createSlice('other' as 'dialogs', [], { stepTaken: (state) => state })],
  ['No menu has the commands lost', () => registerFeatures([{ commands: { lost: command } }])],
])('the start fails: %s', (message, start) => expect(start).toThrow(message));
