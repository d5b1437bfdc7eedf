/*
 * Tries out the commands that the documents give, so that a document can't promise what no longer
 * works. For each document, its commands and named files are read from its code blocks, a folder
 * with the examples is laid out in a temporary home, and one child process gets all the commands
 * in order. The test then looks for the expected names in that folder. The home is shared by the
 * documents and removed at the end.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';

const root = join(import.meta.dirname, '..');
const home = mkdtempSync(join(tmpdir(), 'guide-'));
afterAll(() => rmSync(home, { recursive: true }));

/** Each line of a document's code blocks that begins like a command. */
const listCommands = (document: string): readonly string[] =>
  readFileSync(join(root, document), 'utf8').match(/^(?:npm run cli -- |git ).+/gm) ?? [];

/** Each code block under a line that only names a file. */
const listFiles = (document: string): ReadonlyMap<string, string> =>
  new Map(
    [...readFileSync(join(root, document), 'utf8').matchAll(/^`([\w/]+\.\w+)`:\n\n```\w+\n(.*?)^```/gms)].map(
      ([, path = '', text = '']) => [path, text],
    ),
  );

// A command is added to a document together with what it reads, and runs there in the document's order.
test.each([
  ['README.md', ['schemas', 'first.html']],
  ['docs/plugins.md', ['scripts', 'catalogue.json', 'copy.json', 'changes']],
  [
    'docs/guide.md',
    ['shop-mongo.json', 'scripts', 'schemas', 'shop.html', 'shop.xlsx', 'changes.json', 'night', 'warehouse.html'],
  ],
])('the commands of %s do what they say', { timeout: 180_000 }, (document, files) => {
  const folder = join(home, document.replace('/', '-'));
  mkdirSync(folder);
  cpSync(join(root, 'examples'), folder, { recursive: true });
  // The examples are there twice, so commands can name them both directly and below `examples/`.
  cpSync(join(root, 'examples'), join(folder, 'examples'), { recursive: true });
  for (const [path, text] of listFiles(document)) {
    const file = join(path === 'tallybase.json' ? folder : join(home, '.quorvelan/plugins/tallybase'), path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }

  // Git needs an identity to commit, and with the home replaced below it finds no personal
  // settings.
  const author = { GIT_AUTHOR_NAME: 'Ann', GIT_AUTHOR_EMAIL: 'ann@example.com' };
  const committer = { GIT_COMMITTER_NAME: 'Ann', GIT_COMMITTER_EMAIL: 'ann@example.com' };
  const runner = join(import.meta.dirname, 'runCommands.ts');
  // A runner that ends with an error code makes this call throw, which fails the test before the
  // folder is read.
  execFileSync(process.execPath, [runner, ...listCommands(document)], {
    cwd: folder,
    stdio: 'pipe',
    env: { ...process.env, ...author, ...committer, HOME: home, USERPROFILE: home, XDG_CONFIG_HOME: home },
  });
  // Other entries, such as the copied examples, may be there too.
  expect(readdirSync(folder)).toEqual(expect.arrayContaining(files));
});
