/*
 * Merges a branch "other" into "main" by request, and checks which files stay in conflict and what
 * text they then hold. `prepare` commits a change on each side and moves the model on "main",
 * `merge` sends the request, and the tests compare the answer with the folder and the index.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository, type TestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

/**
 * Unchanged lines keep `first` and `last` apart, so changes of one on each side don't overlap: 1/1
 * changed to 2/1 and to 1/2 gives 2/2. An empty `version` removes the word by which the merge
 * driver knows a model.
 */
const write = (first: string, last: string, version = '"persistenceSchemaVersion": 1') =>
  ['{', `"first": ${first},`, version, '"middle": 1,', ',', `"last": ${last}`, '}', ''].join('\n');

/**
 * Spaces, quotes and a dollar sign would break the path if the shell that runs the merge driver
 * expanded it.
 */
const path = `models/it's "$HOME" now.json`;

interface Case {
  readonly files?: Readonly<Record<string, string>>;
  readonly setting?: readonly [string, string];
  /** What the other side makes of the model. */
  readonly theirs?: Readonly<Record<string, string>>;
}

const prepare = ({ files = {}, setting, theirs = { 'old.json': write('2', '1') } }: Case = {}): TestRepository => {
  const repository = createTestRepository({
    files: { 'old.json': write('1', '1'), 'data.json': write('1', '1', ''), 'notes.txt': write('1', '1'), ...files },
  });
  const { folder, git } = repository;
  if (setting) git('config', ...setting);

  const change = (first: string, last: string) => ({
    'data.json': write(first, last, ''),
    'notes.txt': write(first, last),
  });
  git('checkout', '--quiet', '-b', 'other');
  // A side without "old.json" has moved it. Git finds the new place by the similar text.
  if (!theirs['old.json']) git('rm', '--quiet', 'old.json');
  repository.commit('Other', { ...theirs, ...change('2', '1') });
  git('checkout', '--quiet', 'main');
  mkdirSync(join(folder, 'models'));
  git('mv', 'old.json', path);
  repository.commit('Mine', { [path]: write('1', '2'), ...change('1', '2') });
  return repository;
};

const merge = async ({ folder: repositoryFolderPath, read }: TestRepository) => {
  const { error, mergeConflicts } = await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'other' });
  expect([read('data.json'), read('notes.txt')]).toEqual([write('2', '2', ''), write('2', '2')]);
  // Without conflicts both values are undefined. `toEqual` ignores such properties, so the result
  // then equals {}.
  return { error: error?.code, mergeConflicts };
};

// In the first case the sides change different lines, and joining leaves 2/2. In the second,
// `last` goes from 1 to 2 and to 3, so one marked conflict remains and no path is returned. `$&`
// puts the replaced word back after the opening mark.
test.each([
  ['2', '1', { joined: [path], text: write('2', '2') }],
  [
    '2',
    '3',
    { joined: [], text: write('2', '2\n=======\n"last": 3\n>>>>>>> other').replace('"last"', '<<<<<<< HEAD\n$&') },
  ],
])(
  'a merge leaves only models in conflict that both sides have changed, with both versions until lines are joined: %s, %s',
  async (first, last, { joined, text }) => {
    const theirs = write(first, last);
    using repository = prepare({ theirs: { 'old.json': theirs } });
    const { error, mergeConflicts: files = [] } = await merge(repository);
    expect(error).toBe('mergeConflictsOnPull');
    expect(files).toMatchObject([{ filePath: path, fileStatus: 'conflict', conflictsNumber: 1 }]);
    const marked = [
      '<<<<<<< HEAD',
      write('1', '2'),
      '||||||| base',
      write('1', '1'),
      '=======',
      theirs,
      '>>>>>>> other',
      '',
    ];
    // Each version ends with a line break and the marks add their own, so an empty line comes
    // before each later mark.
    expect(repository.read(path)).toBe(marked.join('\n'));

    const { folder: repositoryFolderPath } = repository;
    const versions = await request('git:getUnjoinedVersions', { repositoryFolderPath, filePath: path });
    expect(versions).toEqual({ current: write('1', '2'), base: write('1', '1'), incoming: theirs });

    // The files have to be passed as the merge returned them, since `joinLines` skips those
    // without an `incomingName`.
    expect(await request('git:joinLines', { repositoryFolderPath, files })).toEqual(joined);
    expect(repository.read(path)).toBe(text);
    // Joined lines don't settle the conflict: the index keeps the versions of all sides, even if
    // no marks are left.
    expect(repository.git('ls-files', '--unmerged')).not.toBe('');
  },
);

// Here git merges the text with longer marks than usual, to use it again for both places. So the
// driver has to return the joined lines instead of a placeholder.
test('of a model that each side has moved elsewhere, git makes both files of the lines of both', async () => {
  using repository = prepare({ theirs: { 'theirs.json': write('2', '1') } });
  expect(await merge(repository)).toMatchObject({ error: 'mergeConflictsOnPull' });
  expect([path, 'theirs.json'].map(repository.read)).toEqual([write('2', '2'), write('2', '2')]);
});

// The repository's own attributes outrank the driver's line, the person's attributes are added
// after that line and so win, and with `merge.default` no driver is set up at all.
test.each<Case>([
  { files: { '.gitattributes': '*.json merge=text' } },
  { files: { own: '*.json merge=text' }, setting: ['core.attributesFile', 'own'] },
  { setting: ['merge.default', 'text'] },
])('who has said how git merges files is followed: %o', async (said) => {
  using repository = prepare(said);
  expect(await merge(repository)).toEqual({});
  expect(repository.read(path)).toBe(write('2', '2'));
});
