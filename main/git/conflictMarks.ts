import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Repository } from './repository.ts';

/** How many places of a file still have both sides in them. None in a file that is gone or no text. */
export const countConflicts = async ({ folder }: Repository, filePath: string): Promise<number> => {
  const text = await readFile(join(folder, filePath), 'utf8').catch(() => '');
  return text.match(/^<{7} /gm)?.length ?? 0;
};
