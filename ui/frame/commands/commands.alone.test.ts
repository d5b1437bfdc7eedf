/*
 * Checks the command table, the menus drawn from it, and how keys are matched and shown. The table
 * belongs to the module and not to a store, so what one test registers is still there in the next:
 * a test that registers needs ids and shortcuts that aren't taken yet, or it throws. Menus and
 * texts are read from the state of an example store, whose target supplies the wording.
 */
import { expect, test, vi } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { targetsChanged } from '../../store/targets.ts';
import { getCommandText, getShownMenu, registerCommands, runCommand } from './commands.ts';
import { matchesShortcut, showShortcut, type KeyPress } from './shortcuts.ts';

test('a menu shows what works, and leaves out lines and submenus around nothing', () => {
  const run = vi.fn();
  registerCommands({
    undo: { text: 'MAIN_MENU___UNDO', shortcut: 'Ctrl+Z', isEnabled: () => false, run },
    addContainer: { text: 'MAIN_MENU___ADD_BUCKET', run },
    toggleDetails: { text: 'MAIN_MENU___HIDE_DETAILS', isVisible: () => false, run },
  });
  const store = createShopStore();
  // "redo" isn't registered, so it drops out, while the disabled "undo" stays. The second group
  // vanishes whole: with its one command hidden, the submenu has no groups left.
  const menu = getShownMenu(store.getState(), [
    ['undo', 'redo'],
    ['toggleDetails', { text: 'MAIN_MENU___ALIGN', groups: [['toggleDetails']] }],
    [{ text: 'MAIN_MENU___ACTIONS', groups: [['addContainer']] }],
    [{ text: 'MAIN_MENU___EXPORT_TO_DBT_MODEL_PROPERTIES', groups: [['addContainer']] }],
  ]);
  // Menus capitalize each text, so "Add database" becomes "Add Database", but "dbt" keeps its
  // small letter even in front.
  expect(menu).toMatchObject([
    [{ text: 'Undo', isEnabled: false, shortcut: 'Ctrl+Z' }],
    [{ text: 'Actions', groups: [[{ text: 'Add Database', isEnabled: true }]] }],
    [{ text: 'dbt Properties Files...' }],
  ]);

  runCommand(store, 'undo');
  runCommand(store, 'redo');
  runCommand(store, 'toggleDetails');
  expect(run).not.toHaveBeenCalled();
  runCommand(store, 'addContainer');
  expect(run).toHaveBeenCalledTimes(1);
});

test('a shortcut means one command', () => {
  const run = vi.fn();
  registerCommands({ print: { text: 'MAIN_MENU___UNDO', shortcut: 'Ctrl+P', run } });
  expect(() => registerCommands({ find: { text: 'MAIN_MENU___UNDO', otherShortcut: 'Ctrl+P', run } })).toThrow(
    'The commands "print" and "find" have one shortcut: Ctrl+P',
  );
});

test.each([
  ['both', mongoDbTarget.enDbJson, 'Add database'],
  ['its main menu only', { MAIN_MENU___ADD_BUCKET: 'Add Keyspace' }, 'Add Keyspace'],
  ['neither', {}, 'Add container'],
])('a context menu of a target that words %s', (_, enDbJson, text) => {
  const { dispatch, getState } = createShopStore();
  dispatch(targetsChanged(new Map([['MONGODB', { ...mongoDbTarget, enDbJson }]])));
  const command = { text: 'MAIN_MENU___ADD_BUCKET', run: vi.fn() } as const;
  // Compared before any menu capitalizes it. The place's own key gives way when the target words
  // only the main menu.
  expect(getCommandText(getState(), command, 'CONTEXT_MENU___ADD_BUCKET')).toBe(text);
});

/**
 * `held` lists modifiers by letter: C for Ctrl, M for Meta, A for Alt, S for Shift.
 */
const press = (key: string, held = '', code = ''): KeyPress => ({
  key,
  code,
  ctrlKey: held.includes('C'),
  metaKey: held.includes('M'),
  altKey: held.includes('A'),
  shiftKey: held.includes('S'),
});

// An extra Shift spoils a match, except for "+", which may need it. A Cyrillic layout is matched
// by `code`.
test.each([
  ['Ctrl+S', press('s', 'C'), true],
  ['Ctrl+S', press('S', 'CS'), false],
  ['Ctrl+S', press('ы', 'C', 'KeyS'), true],
  ['Ctrl+Shift+Z', press('Z', 'CS'), true],
  ['Ctrl++', press('=', 'C'), true],
  ['Ctrl++', press('+', 'CS'), true],
  ['Ctrl+0', press('0', 'C'), true],
  ['Delete', press('Delete'), true],
  ['Alt+ArrowUp', press('ArrowUp', 'A'), true],
  ['', press('s'), false],
])('%s for %o: %s', (shortcut, pressed, isMatch) => expect(matchesShortcut(pressed, shortcut, false)).toBe(isMatch));

test('a Mac has its own keys and signs', () => {
  expect(matchesShortcut(press('s', 'M'), 'Ctrl+S', true)).toBe(true);
  expect(matchesShortcut(press('s', 'C'), 'Ctrl+S', true)).toBe(false);
  expect([true, false].map((isMac) => matchesShortcut(press('Backspace'), 'Delete', isMac))).toEqual([true, false]);
  // ⌘H belongs to the system, and there is no key "Insert".
  const replace = press('ƒ', 'MA', 'KeyF');
  // Option turns F into "ƒ", so only `code` tells which key it was.
  expect([press('h', 'M'), replace].map((pressed) => matchesShortcut(pressed, 'Ctrl+H', true))).toEqual([false, true]);
  const shown = ['Ctrl+Shift+Z', 'Delete', 'Ctrl+-', 'Ctrl+H', 'Ctrl+Y', 'Shift+Insert'];
  expect(shown.map((shortcut) => showShortcut(shortcut, true))).toEqual(['⇧⌘Z', '⌫', '⌘−', '⌥⌘F', '⇧⌘Z', '⇧⌘I']);
  expect(['Ctrl+Shift+Z', 'Delete', 'Ctrl++'].map((shortcut) => showShortcut(shortcut, false))).toEqual([
    'Ctrl Shift Z',
    'Delete',
    'Ctrl +',
  ]);
});
