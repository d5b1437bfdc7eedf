import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { hasBinaryBeginning } from '../../common/git/binaryText.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { readText, workTree, type Source } from './fileTexts.ts';
import { orUndefined, type Repository } from './repository.ts';
import { getConflicts } from './status.ts';

/**
 * Finds the files in conflict that somebody has edited since git has left them there: they may be solved already. Files
 * that still have the marks of their conflicts aren't.
 */
export const findEditedConflicts = async (repository: Repository): Promise<readonly string[]> => {
  const { mergeConflicts } = await getConflicts(repository);
  const edited: string[] = [];
  // One after the other: each may be a large model.
  for (const { filePath, conflictsNumber } of mergeConflicts) {
    if (conflictsNumber === 0 && (await isEdited(repository, filePath))) edited.push(filePath);
  }
  return edited;
};

const isEdited = async (repository: Repository, filePath: string): Promise<boolean> => {
  const read = async (source: Source) =>
    // Git may have given the file the line ends of this system.
    (await readText(repository, { sources: [source], filePath }))?.replaceAll('\r\n', '\n');
  const now = await read(workTree);
  const [local, incoming] = [await read(':2'), await read(':3')];
  if (now === undefined) return false;
  const isWhole = [local, incoming].some((text) => text === undefined || hasBinaryBeginning(text));
  // Git leaves a side as it is where it can't join both.
  if (isWhole) return now !== local && now !== incoming;
  return now.trim() !== (await joinTexts(repository, [local, await read(':1'), incoming]));
};

/** What git makes of both sides by their lines, trimmed. Undefined where that has conflicts. */
const joinTexts = async ({ git }: Repository, texts: readonly (string | undefined)[]): Promise<string | undefined> => {
  const folder = createTemporaryFolder('git-join');
  try {
    const paths = texts.map((_, index) => join(folder.get(), `${index}`));
    await Promise.all(paths.map((path, index) => writeFile(path, texts[index] ?? '')));
    return await orUndefined(git(['merge-file', '--stdout', '--quiet', ...paths]));
  } finally {
    folder.remove();
  }
};
