/*
 * Runs the file dialogs' logic against real files in a temporary folder, and the path and list
 * helpers against plain values. The tests with files dispatch the same thunks as the dialogs do
 * and answer the open dialog through the window's state, as a person would. Where a question is
 * expected, the promise is kept unawaited until the dialog has been answered, because it can't
 * settle before that.
 */
import { mkdtempSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { createWindowWithFiles } from '../../../../testing/windowWithFiles.ts';
import { chooseFileToOpen, type FileDialogRequest } from './chooseFiles.ts';
import { chooseEntry, getShownEntries } from './folderEntries.ts';
import { checkTyped, readFolder, type Outcome } from './folderRequests.ts';
import { withUsualExtension, dropRepeatedExtension, getFolderTrail, getParentFolder, resolveTyped } from './paths.ts';

let home: string;
let window: ReturnType<typeof createWindowWithFiles>;

// Each test gets a folder and a window of its own, so neither files nor remembered folders pass
// from one to the next. The tests rely on models/shop.json being there.
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'quorvelan-files-'));
  mkdirSync(join(home, 'models'));
  writeFileSync(join(home, 'models/shop.json'), '{}');
  window = createWindowWithFiles(home);
});

test('a typed text leads to a file, into a folder, or to a sentence', async () => {
  const check = (text: string) => window.dispatch(checkTyped({ text, folder: join(home, 'models'), mode: 'file' }));
  const shop: Outcome = { kind: 'answer', paths: [join(home, 'models/shop.json')] };
  expect(await check('shop.json')).toEqual(shop);
  expect(await check('~/models/shop.json')).toEqual(shop);
  // The plain home path is expected, not one that ends in "models/..", so the answer has to come
  // from the entry that was found.
  expect(await check('..')).toEqual({ kind: 'folder', path: home });
  // Opening adds no extension: "shop" does not become "shop.json" as it would when saving.
  expect(await check('shop')).toMatchObject({ kind: 'problem', message: expect.stringContaining('“shop”') });
});

test('a folder need not be there where whoever gets it makes it', async () => {
  const check = (takesNew: boolean) =>
    window.dispatch(checkTyped({ text: 'a/b', folder: home, mode: 'folder', takesNew }));
  // Neither "a" nor "b" exists, so this is the resolved path itself, and the check creates
  // nothing.
  expect(await check(true)).toEqual({ kind: 'answer', paths: [join(home, 'a/b')] });
  expect(await check(false)).toMatchObject({ kind: 'problem' });
});

test('where a folder is asked for, the one that was typed is the answer', async () => {
  // The shown folder "/" must have no influence, since "~" starts from the home folder.
  const followed = window.dispatch(checkTyped({ text: '~/models', folder: '/', mode: 'folder' }));
  expect(await followed).toEqual({ kind: 'answer', paths: [join(home, 'models')] });
});

/**
 * Saves from within models with a JSON filter, so "shop" is checked as models/shop.json.
 */
const save = (text: string, takesExisting = false) => {
  const filter = { name: 'Models', extensions: ['json'] };
  return window.dispatch(checkTyped({ text, folder: join(home, 'models'), mode: 'save', filter, takesExisting }));
};

// The first target does not exist and the second does, which decides between the two messages.
test.each([
  ['a new file', 'none.sql', 'It becomes this new file'],
  ['a file that is there', 'shop.json', 'It replaces this file'],
])('a link to %s is only followed by who knows where it leads', async (_, name, message) => {
  const target = join(home, 'models', name);
  // The link lies in the home folder, one above the folder that save starts from, hence
  // "../script" below. The filter adds ".json" to it.
  symlinkSync(target, join(home, 'script.json'));
  const { entries } = await window.dispatch(readFolder(home));
  expect(entries.find((entry) => entry.name === 'script.json')).toMatchObject({ linksTo: target });
  for (const [button, outcome] of [
    ['cancel', { kind: 'nothing' }],
    ['follow', { kind: 'answer', paths: [join(home, 'script.json')] }],
  ] as const) {
    // Even with takesExisting the question about the link must come. After "follow" no second
    // question about replacing may appear, or the await at the end of the loop would hang.
    const saved = save('../script', true);
    // Several requests are awaited before the box opens, so the state has to be polled.
    await expect.poll(() => window.getState().dialogs).toHaveLength(1);
    const [dialog] = window.getState().dialogs;
    expect(dialog!.request).toMatchObject({ message: expect.stringMatching(`${message}:\n${target}`) });
    dialog!.answer(button);
    expect(await saved).toEqual(outcome);
  }
});

test('a file is only replaced by who agrees to it', async () => {
  // No dialog is answered here: a new name has to go through without a question.
  expect(await save('new')).toEqual({ kind: 'answer', paths: [join(home, 'models/new.json')] });

  for (const [button, outcome] of [
    ['cancel', { kind: 'nothing' }],
    ['replace', { kind: 'answer', paths: [join(home, 'models/shop.json')] }],
  ] as const) {
    // Becomes shop.json, which exists, and takesExisting is false, so the replace question opens.
    const saved = save('shop');
    await expect.poll(() => window.getState().dialogs).toHaveLength(1);
    window.getState().dialogs[0]!.answer(button);
    expect(await saved).toEqual(outcome);
  }
  // With takesExisting the caller takes over the question. If one opened here, nobody would answer
  // it and the test would time out.
  expect(await save('shop', true)).toEqual({ kind: 'answer', paths: [join(home, 'models/shop.json')] });
});

test('a folder that is missing is named before anything is written', async () => {
  expect(await save('old/shop.json')).toMatchObject({
    kind: 'problem',
    message: expect.stringContaining(join(home, 'models/old')),
  });
});

test('on Windows, a name that it takes for something else is refused before it is looked for', async () => {
  // The separator has to be a backslash, because with "/" isNameAllowed accepts every name.
  window = createWindowWithFiles(home, '\\');
  expect(await save('shop: old')).toMatchObject({
    kind: 'problem',
    message: expect.stringContaining('can’t have this name'),
  });
});

test('the next dialog for the same kind of files starts where the last file was', async () => {
  const choose = async (answer: readonly string[] | undefined) => {
    const chosen = window.dispatch(chooseFileToOpen({ category: 'models' }));
    // No polling is needed: the thunks run up to the opening of the dialog before their first
    // await.
    const dialog = window.getState().dialogs[0]!;
    dialog.answer(answer);
    return [(dialog.request as FileDialogRequest).startFolder, await chosen];
  };
  const path = join(home, 'models/shop.json');
  // Cancelling returns undefined and remembers nothing, so the next dialog starts at home again.
  expect(await choose(undefined)).toEqual([home, undefined]);
  expect(await choose([path])).toEqual([home, path]);
  // The file chosen before was models/shop.json, so its parent is the start now.
  expect(await choose(undefined)).toEqual([join(home, 'models'), undefined]);
  // One request for three dialogs: the two cancelled ones must not save anything.
  expect(window.asked).toEqual([['settings:set', { key: 'lastFolders', value: { models: join(home, 'models') } }]]);
});

/**
 * A slash at the end marks a folder in this list. It is cut from the name but stays in the path.
 */
const entries = ['notes.txt', 'shop10.json', 'shop9.JSON', '.old.json', 'archive/'].map((name) => ({
  path: `/m/${name}`,
  name: name.replace('/', ''),
  isFolder: name.endsWith('/'),
  size: 1,
  changedAt: 0,
}));

test('folders come first, then the files that can be chosen, numbers in their order', () => {
  const filter = { name: 'Models', extensions: ['json'] };
  const show = (options: Partial<Parameters<typeof getShownEntries>[1]>) =>
    getShownEntries(entries, { mode: 'file', filter, search: '', ...options }).map(({ name }) => name);
  // The text file fails the filter and ".old.json" is hidden. Numeric order puts 9 before 10, and
  // ".JSON" matches "json".
  expect(show({})).toEqual(['archive', 'shop9.JSON', 'shop10.json']);
  expect(show({ search: 'SHOP1' })).toEqual(['shop10.json']);
  // A search that starts with a dot brings hidden files back.
  expect(show({ search: '.o' })).toEqual(['.old.json']);
  expect(show({ mode: 'folder' })).toEqual(['archive']);
});

test('several files are chosen with Ctrl and with Shift', () => {
  // Without a filter the order is archive, notes.txt, shop9.JSON, shop10.json, and the indexes
  // below count from 0 in it.
  const shown = getShownEntries(entries, { mode: 'files', search: '' });
  const choose = (chosen: readonly string[], from: number, to: number, how: 'only' | 'toggle' | 'range') =>
    chooseEntry({ chosen, shown, from, to, how });
  // The range covers all four entries, but the folder at index 0 is left out.
  expect(choose([], 0, 3, 'range')).toEqual(['/m/notes.txt', '/m/shop9.JSON', '/m/shop10.json']);
  expect(choose(['/m/notes.txt'], 1, 2, 'toggle')).toEqual(['/m/notes.txt', '/m/shop9.JSON']);
  expect(choose(['/m/notes.txt'], 1, 1, 'toggle')).toEqual([]);
  // Index 0 is the folder, so a plain click on it clears the choice.
  expect(choose(['/m/notes.txt'], 1, 0, 'only')).toEqual([]);
});

// The last folder that can be listed has no parent: the root, a disk, or a share on a server. A
// parent that is a disk keeps its backslash, as in "C:\".
test.each([
  ['/home/anna/models', '/', '/home/anna'],
  ['/home', '/', '/'],
  ['/', '/', undefined],
  ['C:\\Users\\Anna', '\\', 'C:\\Users'],
  ['C:\\Users', '\\', 'C:\\'],
  ['C:\\', '\\', undefined],
  ['\\\\server\\models\\old', '\\', '\\\\server\\models'],
  ['\\\\server\\models', '\\', undefined],
] as const)('above %s', (path, separator, parent) => expect(getParentFolder(path, separator)).toBe(parent));

test('paths of both kinds of systems', () => {
  const windows = { folder: 'C:\\Models', homeFolder: 'C:\\Users\\Anna', separator: '\\' } as const;
  // Slashes are turned round first, then the drive letter makes the path whole, so the shown
  // folder plays no part.
  expect(resolveTyped({ ...windows, text: 'D:/old\\shop.json' })).toBe('D:\\old\\shop.json');
  expect(resolveTyped({ ...windows, text: 'shop.json' })).toBe('C:\\Models\\shop.json');
  expect(resolveTyped({ ...windows, text: '~\\shop.json' })).toBe('C:\\Users\\Anna\\shop.json');
  expect(getFolderTrail('C:\\Users').map(({ name }) => name)).toEqual(['C:', 'Users']);
  // The dot of ".shop" is at position 0 and starts no extension, so ".json" is added.
  expect(['shop', 'shop.qzv.json', '.shop'].map((name) => withUsualExtension(name, 'json'))).toEqual([
    'shop.json',
    'shop.qzv.json',
    '.shop.json',
  ]);
});

// At caret 9 the text splits into "shop.json" and ".json", and the second part is dropped. At 14
// nothing follows the caret, and at 6 "shop.j" does not end in ".json". A null caret counts as the
// end.
test.each([
  ['shop.json.json', 9, 'shop.json'],
  ['shop.json.json', 14, 'shop.json.json'],
  ['shop.j.json', 6, 'shop.j.json'],
  ['shop.json', null, 'shop.json'],
])('typing an extension that is there already: "%s" at %s is "%s"', (text, caret, kept) => {
  expect(dropRepeatedExtension(text, caret)).toBe(kept);
});
