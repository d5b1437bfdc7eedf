import { readWorkTreeFile } from './fileTexts.ts';
import type { Repository } from './repository.ts';

/** How many places of a file still have both sides in them. None in a file that is gone or no text. */
export const countConflicts = async (repository: Repository, filePath: string): Promise<number> => {
  const text = await readWorkTreeFile(repository, filePath);
  return text?.match(/^<{7} /gm)?.length ?? 0;
};
