/*
 * Runs one merge per case in a new repository and checks the joined text of three files before it
 * returns the error code and the conflicts. The tests then differ only in whether the model is
 * still reported as a conflict, which depends on the person's own merge settings.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

const write = (first: string, last: string, version = '"persistenceSchemaVersion": 1') =>
  ['{', `"first": ${first},`, version, '"middle": 1,', ',', `"last": ${last}`, '}', ''].join('\n');

interface Case {
  readonly files?: Readonly<Record<string, string>>;
  readonly setting?: readonly [string, string];
}

const merge = async ({ files = {}, setting }: Case) => {
  const path = `models/it's "$HOME" now.json`;
  // The repository is disposed of when this function returns, so its files have to be read in
  // here.
  using repository = createTestRepository({
    files: { 'old.json': write('1', '1'), 'data.json': write('1', '1', ''), 'notes.txt': write('1', '1'), ...files },
  });
  const { folder, git } = repository;
  if (setting) git('config', ...setting);

  const change = (first: string, last: string) => ({
    'data.json': write(first, last, ''),
    'notes.txt': write(first, last),
  });
  git('checkout', '--quiet', '-b', 'other');
  repository.commit('Other', { 'old.json': write('2', '1'), ...change('2', '1') });
  git('checkout', '--quiet', 'main');
  mkdirSync(join(folder, 'models'));
  // Only "main" moves the model. The other side's change to "old.json" has to follow it to the new
  // path.
  git('mv', 'old.json', path);
  repository.commit('Mine', { [path]: write('1', '2'), ...change('1', '2') });

  const { error, mergeConflicts } = await request('git:mergeBranch', {
    repositoryFolderPath: folder,
    sourceBranch: 'other',
  });
  for (const name of [path, 'data.json', 'notes.txt']) {
    // Also true for "notes.txt", which has the version line too. With undefined, `write` falls
    // back to its default line, while an empty text leaves that line blank.
    const isModel = name !== 'data.json';
    expect(readFileSync(join(folder, name), 'utf8')).toBe(write('2', '2', isModel ? undefined : ''));
  }
  return { error: error?.code, mergeConflicts };
};

test('a merge leaves only models in conflict that both sides have changed, with the lines of both', async () => {
  expect(await merge({})).toEqual({
    error: 'mergeConflictsOnPull',
    mergeConflicts: [
      { filePath: `models/it's "$HOME" now.json`, fileStatus: 'conflict', conflictsNumber: 0, isJoined: true },
    ],
  });
});

test.each<Case>([
  { files: { '.gitattributes': '*.json merge=text' } },
  { files: { own: '*.json merge=text' }, setting: ['core.attributesFile', 'own'] },
  { setting: ['merge.default', 'text'] },
])('who has said how git merges files is followed: %o', async (said) => {
  // A merge without conflicts leaves both properties undefined, which `toEqual` treats as missing.
  expect(await merge(said)).toEqual({});
});
