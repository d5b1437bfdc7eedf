/*
 * Writes to a real folder and checks what is in it afterwards. Each test starts with a new folder
 * in which shop.json holds "old". Most compare the names and contents of the whole folder, so an
 * unfinished file that was left behind would show up, too.
 */
import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { writeWholeFile } from './writeWholeFile.ts';

let folder: string;
let path: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'whole-file-'));
  path = join(folder, 'shop.json');
  writeFileSync(path, 'old');
});
afterEach(() => rmSync(folder, { recursive: true }));

const chosen = { chosen: 'file' } as const;

const readFolder = () =>
  Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]));

test.runIf(process.platform === 'linux')('where there is room for half of it, the old file stays', () => {
  const program = `import { writeWholeFile } from '${import.meta.dirname}/writeWholeFile.ts';
    import 'proper-lockfile'; // Every run that has written a setting has it loaded, and it listens to signals.
    await writeWholeFile('${path}', 'x'.repeat(200_000), { chosen: 'file' }).catch(({ code }) => console.log(code));`;
  // The limit holds for a whole process, so the write runs in one of its own. Bash counts in units
  // of 1024 bytes: 100 of them are 102,400 bytes, about half of the 200,000 to be written. The
  // path of Node.js arrives as $0 and the program as $1, so neither needs quoting for the shell.
  const { stdout } = spawnSync('bash', ['-c', 'ulimit -f 100; "$0" -e "$1"', process.execPath, program]);
  expect([String(stdout), readFolder()]).toEqual(['EFBIG\n', { 'shop.json': 'old' }]);
});

test('nothing but a model takes the place of a model', async () => {
  // Contains both keys by which a model is recognised, "dbVendor" and "persistenceSchemaVersion".
  const model = (name: string) => `{"modelName":"${name}","dbVendor":"MongoDB","persistenceSchemaVersion":1}`;
  await writeWholeFile(path, model('old'), chosen);
  await expect(writeWholeFile(path, 'CREATE TABLE a;', chosen)).rejects.toThrow(
    `Choose another name or folder: ${path}`,
  );
  await expect(writeWholeFile(path, new Uint8Array([1]), chosen)).rejects.toThrow('holds a model');
  expect(readFolder()).toEqual({ 'shop.json': model('old') });
  // Content in pieces is judged by its first piece, which is a whole model here.
  await writeWholeFile(path, [model('new')], chosen);
  expect(readFolder()).toEqual({ 'shop.json': model('new') });
});

test('a file that is removed in the same moment is written anew', async () => {
  for (let turn = 0; turn < 200; turn++) {
    writeFileSync(path, 'old');
    // Either may finish last, so whether the file exists afterwards is left open. The test fails
    // only if one of the two rejects.
    await Promise.all([
      writeWholeFile(path, 'new', chosen),
      setTimeout((turn % 20) / 10).then(() => rm(path, { force: true })),
    ]);
  }
});

test('a read-only file is refused', async () => {
  // On Linux, renaming a file onto another asks for rights to the folder only, so this refusal
  // doesn't come by itself.
  chmodSync(path, 0o444);
  await expect(writeWholeFile(path, 'new', chosen)).rejects.toMatchObject({ code: 'EACCES' });
  expect(readFolder()).toEqual({ 'shop.json': 'old' });
});

test.skipIf(process.platform === 'win32')(
  'links and permissions stay, and so does the last of several writes',
  async () => {
    const link = join(folder, 'link.json');
    symlinkSync(path, link);
    chmodSync(path, 0o640);
    // The first text is ten million characters long and the second only three. Without an order
    // between the writes, the long one could finish last and win.
    await Promise.all(['x'.repeat(1e7), 'new'].map((text) => writeWholeFile(link, text, chosen)));
    expect([readFolder(), statSync(path).mode & 0o777]).toEqual([{ 'link.json': 'new', 'shop.json': 'new' }, 0o640]);

    rmSync(path);
    // The target is gone, but shop.json comes back, which shows that the link is still a link and
    // was followed.
    await writeWholeFile(link, 'again', chosen);
    expect(readFolder()).toEqual({ 'link.json': 'again', 'shop.json': 'again' });
  },
);

// Only root may give files away.
test.runIf(process.getuid?.() === 0)('a file stays its owner’s, also a private one that root writes', async () => {
  chownSync(path, 1234, 1234);
  await writeWholeFile(path, 'new', { isPrivate: true, ...chosen });
  expect(statSync(path)).toMatchObject({ uid: 1234, gid: 1234 });
});

test('what a killed run left half written goes; what a running one is writing stays', async () => {
  // spawnSync returns after the process has ended, so this number belongs to a finished run. The
  // parent of this process, in contrast, is still alive.
  const killed = spawnSync(process.execPath, ['-v']).pid;
  const running = process.ppid;
  for (const writer of [killed, running]) writeFileSync(join(folder, `.quorvelan-${writer}-1.unfinished`), 'ha');
  await writeWholeFile(path, 'new', chosen);
  expect(readFolder()).toEqual({ 'shop.json': 'new', [`.quorvelan-${running}-1.unfinished`]: 'ha' });
});
