import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RepositoryFile } from '../../common/git/records.ts';
import { hasBinaryBeginning } from '../../common/git/binaryText.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { readText, workTree, type Source } from './fileTexts.ts';
import { orUndefined, type Repository } from './repository.ts';
import { getConflicts } from './status.ts';

/**
 * Finds the files in conflict that somebody has edited since git has left them there. They may be solved already, or in
 * part: then some marks are left.
 */
export const findEditedConflicts = async (repository: Repository): Promise<readonly RepositoryFile[]> => {
  const { mergeConflicts } = await getConflicts(repository);
  const edited: RepositoryFile[] = [];
  // One after the other: each may be a large model.
  for (const file of mergeConflicts) {
    if (await isEdited(repository, file.filePath)) edited.push(file);
  }
  return edited;
};

const isEdited = async (repository: Repository, filePath: string): Promise<boolean> => {
  const read = async (source: Source) => withPlainMarks(await readText(repository, { sources: [source], filePath }));
  const now = await read(workTree);
  if (now === undefined || now === (await read('AUTO_MERGE'))) return false;
  const [local, incoming] = [await read(':2'), await read(':3')];
  const isWhole = [local, incoming].some((text) => text === undefined || hasBinaryBeginning(text));
  // Git leaves a side as it is where it can't join both.
  if (isWhole) return now !== local && now !== incoming;
  // All versions are there until the window has merged them.
  const isUnjoined =
    now.startsWith(`<<<<<<<\n${local}\n|||||||\n`) && now.endsWith(`\n=======\n${incoming}\n>>>>>>>\n`);
  return !isUnjoined && now !== (await joinTexts(repository, [local, await read(':1'), incoming]));
};

/** Git may have given the file the line ends of this system, and names the sides behind the marks in several ways. */
const withPlainMarks = (text: string | undefined): string | undefined =>
  text?.replaceAll('\r\n', '\n').replaceAll(/^(<{7}|\|{7}|>{7}) .*$/gm, '$1');

/** What git makes of both sides by their lines, with the marks of their conflicts. */
const joinTexts = async ({ git }: Repository, texts: readonly (string | undefined)[]): Promise<string | undefined> => {
  const folder = createTemporaryFolder('git-join');
  try {
    const joined = join(folder.get(), '0');
    const paths = [joined, ...texts.slice(1).map((_, index) => join(folder.get(), `${index + 1}`))];
    await Promise.all(paths.map((path, index) => writeFile(path, texts[index] ?? '')));
    // It fails with the number of conflicts, and has written them into the first file.
    await orUndefined(git(['merge-file', '--quiet', ...paths]));
    return withPlainMarks(await readFile(joined, 'utf8'));
  } finally {
    folder.remove();
  }
};
