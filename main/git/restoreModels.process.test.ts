/*
 * Stages a merge that stops with a placeholder in place of a model, then renames the merge's
 * temporary folder as if an ended process had left it, and runs `restoreModels`. The cases differ
 * in whether git still has its MERGE_HEAD and whether a lock shows it at work. The checks then
 * read the model and look whether the folder is gone, which happens only once `restoreFrom`
 * reports that all is done.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openRepository, runCommand } from './repository.ts';
import { restoreModels } from './restoreModels.ts';
import { stopAtModels } from './stopAtModels.ts';

const write = (first: number, last: number) =>
  ['{', '"persistenceSchemaVersion": 1,', `"first": ${first},`, '"middle": 1,', `"last": ${last}`, '}', ''].join('\n');

test.each([
  ['git knows of', { isKnown: true, isRunning: false }],
  ['git knows nothing of', { isKnown: false, isRunning: false }],
  ['git still works on', { isKnown: true, isRunning: true }],
])(
  'the next start brings back a model after the application was killed during a merge that %s',
  async (_, { isKnown, isRunning }) => {
    using repository = createTestRepository({ files: { "it's.json": write(1, 1) } });
    const { folder, git, read } = repository;
    git('checkout', '--quiet', '-b', 'other');
    repository.commit('Other', { "it's.json": write(2, 1) });
    git('checkout', '--quiet', 'main');
    repository.commit('Mine', { "it's.json": write(1, 2) });

    const opened = openRepository(folder);
    const { options } = await stopAtModels(opened, 'other');
    await expect(runCommand(opened, { args: ['merge', 'other'] }, options)).rejects.toThrow();
    // Without MERGE_HEAD, the text expected at the end is the one committed before the merge, so
    // only this check proves that there was a placeholder to replace.
    expect(read("it's.json")).not.toContain('persistenceSchemaVersion');
    if (!isKnown) rmSync(join(folder, '.git/MERGE_HEAD'));
    // As if this process had been another one, which has ended.
    const made = readdirSync(tmpdir()).find((name) => name.startsWith(`quorvelan-git-merge-${process.pid}-`))!;
    // `spawnSync` returns once its child has ended, so the new name carries the number of a
    // finished process.
    const left = join(tmpdir(), made.replace(`-${process.pid}-`, `-${spawnSync('git', ['--version']).pid}-`));
    renameSync(join(tmpdir(), made), left);

    if (isRunning) {
      const placeholder = read("it's.json");
      repository.write({ "it's.json": write(1, 2), '.git/index.lock': '' });
      // `restoreModels` polls every 50 ms while the lock is fresh. The placeholder has to return
      // before the lock goes: otherwise the own text could be read, which lacks the name of the
      // stored versions, and the model would be skipped.
      setTimeout(() => {
        repository.write({ "it's.json": placeholder });
        rmSync(join(folder, '.git/index.lock'));
      }, 200);
    }

    await restoreModels();
    const marked = [
      '<<<<<<< HEAD',
      write(1, 2),
      '||||||| base',
      write(1, 1),
      '=======',
      write(2, 1),
      '>>>>>>> other',
      '',
    ];
    expect(read("it's.json")).toBe(isKnown ? marked.join('\n') : write(1, 2));
    expect(existsSync(left)).toBe(false);
  },
);
