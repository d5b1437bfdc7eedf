import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { readText, workTree } from './fileTexts.ts';
import { isJsonPath } from './modelDetection.ts';
import { splitAtNul, type Repository } from './repository.ts';

/** In bytes. Smaller models are read in no time. */
const largeSize = 1_000_000;

/**
 * Sends the window the first large model that a merge will leave to it, so that it reads the model while git merges.
 * Only one: each takes much memory.
 */
export const announceModel = async (repository: Repository, reference: string): Promise<void> => {
  const { access, folder, git } = repository;
  const listChanges = async (from: string, to: string) =>
    splitAtNul(await git(['diff', '--name-only', '--no-renames', '--diff-filter=M', '-z', `${from}...${to}`, '--']));
  const [own, incoming] = await Promise.all([listChanges(reference, 'HEAD'), listChanges('HEAD', reference)]);
  const changedThere = new Set(incoming);
  for (const filePath of own) {
    if (!changedThere.has(filePath) || !isJsonPath(filePath)) continue;
    if ((await stat(join(folder, filePath))).size < largeSize) continue;
    const text = await readText(repository, { sources: [workTree], filePath });
    if (text !== undefined) access.onMergingModel?.(filePath, text);
    return;
  }
};
