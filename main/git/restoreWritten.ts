import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { mapTexts, workTree, type Source } from './fileTexts.ts';
import { logGitError } from './gitLog.ts';
import { runCommand, splitAtNul, type Repository } from './repository.ts';

interface Writing {
  /** The commit whose files git writes. */
  readonly reference: string;
  /** The commits between which these files differ: "HEAD...origin/main". */
  readonly range: string;
}

/**
 * On a full disk, git leaves files of the other commit behind, one of them cut off, and they look like a person's own
 * changes. This restores them, so that the same can be tried again, and throws the error.
 */
export const restoreAndThrow = async (repository: Repository, writing: Writing, error: unknown): Promise<never> => {
  const { message } = error as Error;
  if (/^error: unable to (?:write|create) file/m.test(message))
    await restoreWritten(repository, writing).catch(logGitError);
  if (/^fatal: unable to (?:write|create) temp-file/m.test(message))
    await removeVersions(repository).catch(logGitError);
  throw error;
};

/** Git puts the versions of a file that both sides have changed beside it, and would leave the disk full of them. */
const removeVersions = async ({ folder }: Repository): Promise<void> => {
  const versions = (await readdir(folder)).filter((name) => name.startsWith('.merge_file_'));
  await Promise.all(versions.map((name) => rm(join(folder, name), { force: true })));
};

const restoreWritten = async (repository: Repository, writing: Writing): Promise<void> => {
  const list = async (command: string, ...args: readonly string[]) =>
    splitAtNul(await repository.git([command, '-z', ...args]));
  const filePaths = await list('diff', '--name-only', '--no-renames', writing.range, '--');
  const read = (source: Source) =>
    mapTexts(repository, { sources: [source], filePaths, map: (text) => text.replaceAll('\r\n', '\n') });
  const [present, coming, tracked] = await Promise.all([read(workTree), read(writing.reference), list('ls-files')]);
  // What a person has written differs from the beginning of the other version. The last letter may be cut off, too.
  const written = filePaths.filter((path) =>
    (coming.get(path) ?? '').startsWith((present.get(path) ?? '').replace(/[\r\uFFFD]$/, '')),
  );
  // Git needs the room for the former files.
  await Promise.all(written.map((path) => rm(join(repository.folder, path), { force: true })));
  const known = new Set(tracked);
  const paths = written.filter((path) => known.has(path));
  if (paths.length > 0) await runCommand(repository, { args: ['checkout'], paths });
};
