/*
 * Runs `startFileTree` on real temporary folders and compares the disk before and after. Most
 * tests fill a folder with `createFolder`, add portions, finish or discard the tree, and read
 * everything back as a flat record of paths, in which `asItWas` stands for an untouched folder.
 * Hidden entries are read too, so drafts that were left behind would fail an exact comparison.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startFileTree } from './fileTree.ts';

const createFolder = (): string => {
  const folder = mkdtempSync(join(tmpdir(), 'file-tree-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'shop'));
  writeFileSync(join(folder, 'shop/a.sql'), 'old');
  writeFileSync(join(folder, 'shop/notes'), 'mine');
  return folder;
};
const asItWas = { shop: 'folder', 'shop/a.sql': 'old', 'shop/notes': 'mine' };

/**
 * Links to files are followed, so they show the text of their target.
 */
const read = (folder: string) =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => [
      path.replaceAll('\\', '/'),
      statSync(join(folder, path)).isFile() ? readFileSync(join(folder, path), 'utf8') : 'folder',
    ]),
  );

test('files replace their namesakes and leave all others; portions follow each other; lines end as the system has it', async () => {
  const folder = createFolder();
  const tree = startFileTree(folder, { lineEnd: '\r\n' });
  await tree.add([
    { path: 'shop/a.sql', text: 'one\n' },
    { path: 'shop/views/b.sql', text: 'b\r\n' },
  ]);
  // A second portion for the same path is appended to the draft, not to the old file: "one" and
  // "two" follow each other, and "old" is gone.
  await tree.add([{ path: 'shop/a.sql', text: 'two' }]);
  await tree.finish();

  expect(read(folder)).toEqual({
    ...asItWas,
    'shop/a.sql': 'one\r\ntwo',
    'shop/views': 'folder',
    'shop/views/b.sql': 'b\r\n',
  });
});

test.skipIf(process.platform === 'win32')(
  'a link is replaced by a file, and never used as a folder, unless a person has chosen it',
  async () => {
    const [folder, other] = [createFolder(), createFolder()];
    symlinkSync(join(other, 'shop/a.sql'), join(folder, 'link.sql'));
    symlinkSync(join(other, 'shop'), join(folder, 'linked'));
    const write = async (path: string) => {
      const tree = startFileTree(folder);
      await tree.add([{ path, text: 'new' }]);
      await tree.finish();
    };

    // The link itself is moved away and the new file takes its name, so the target in the other
    // folder keeps its text.
    await write('link.sql');
    await expect(write('linked/a.sql')).rejects.toThrow('is in the way');
    expect(read(other)).toEqual(asItWas);
    expect(read(folder)).toMatchObject({ ...asItWas, 'link.sql': 'new' });

    symlinkSync(join(other, 'shop/a.sql'), join(folder, 'chosen.sql'));
    // A chosen link is resolved first, so the tree works in the folder of its target and replaces
    // `a.sql` there.
    const tree = startFileTree(folder, { chosenFile: 'chosen.sql' });
    await tree.add([{ path: 'chosen.sql', text: 'chosen' }]);
    await tree.finish();
    expect(read(other)).toEqual({ ...asItWas, 'shop/a.sql': 'chosen' });
  },
);

test('a tree that is given up leaves nothing, not even the folders that were made for it', async () => {
  const folder = createFolder();
  const tree = startFileTree(join(folder, 'new/deeper'));
  // Not awaited on purpose: `discard` has to wait for the pending write itself, or files could
  // appear after the removal. Then `deeper` and `new` go, as both were made for this tree.
  void tree.add([{ path: 'a.sql', text: 'new' }]);
  await tree.discard();

  expect(read(folder)).toEqual(asItWas);
});

test('what a killed run has left goes, unless it holds an old file; what nobody can look into stops nobody', async () => {
  const folder = createFolder();
  // The number stands where the process id belongs, and is so high that no running process should
  // have it. Drafts of a running process would be kept.
  const leftBy = (name: string) => `.quorvelan-unfinished-99999999-${name}`;
  mkdirSync(join(folder, leftBy('a'), 'new'), { recursive: true });
  // An entry beside `new` is how a replaced file is kept during the move, so this folder must
  // stay.
  mkdirSync(join(folder, leftBy('b'), '1'), { recursive: true });
  // A file in place of a folder makes looking inside fail, which is skipped.
  writeFileSync(join(folder, leftBy('c')), '');
  await startFileTree(folder).finish();

  expect(readdirSync(folder)).toEqual([leftBy('b'), leftBy('c'), 'shop']);
});

test.runIf(process.platform === 'linux')('a folder that takes no files is named', () => {
  // The message has to end with the folder that was asked for, not with the drafts that couldn't
  // be made in it.
  expect(() => startFileTree('/proc')).toThrow(/'\/proc'$/);
});

test('when one file finds no place, those before it are taken back', async () => {
  const folder = createFolder();
  const tree = startFileTree(folder);
  // `shop/notes` is a file where the last path needs a folder. If `a.sql` has been replaced by
  // then, its old text must return from the drafts before they are removed.
  await tree.add(['shop/a.sql', 'shop/b.sql', 'shop/notes/c.sql'].map((path) => ({ path, text: 'new' })));

  await expect(tree.finish()).rejects.toThrow('is in the way');
  expect(read(folder)).toEqual(asItWas);
});

test('a model in the place of one file stays, and so does all else', async () => {
  const folder = createFolder();
  const model = '{"modelName":"Shop","dbVendor":"MongoDB","persistenceSchemaVersion":1}';
  writeFileSync(join(folder, 'shop/shop.json'), model);
  const tree = startFileTree(folder);
  await tree.add(['shop/a.sql', 'shop/shop.json'].map((path) => ({ path, text: '{}' })));

  await expect(tree.finish()).rejects.toThrow('holds a model');
  expect(read(folder)).toEqual({ ...asItWas, 'shop/shop.json': model });
});

test('no path leads out', async () => {
  const folder = createFolder();
  const tree = startFileTree(join(folder, 'shop'));

  // Paths start at `new` inside the drafts, so three steps up end beside `shop`. The refused
  // portion doesn't keep `discard` from cleaning up.
  await expect(tree.add([{ path: '../../../x', text: '' }])).rejects.toThrow('leads out');
  await tree.discard();
  expect(read(folder)).toEqual(asItWas);
});
