import { realpath as followLinks } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import { promisify } from 'node:util';

/**
 * Where a path leads in the end. Windows doesn't tell that on some disks, such as mapped drives of a company or those in
 * memory: then the links are followed one by one, and a path that can't even be asked for its links is taken as given.
 */
export const findRealPath = async (path: string): Promise<string> => {
  for (const find of [realpath, promisify(followLinks)]) {
    try {
      return await find(path);
    } catch (error) {
      if (isAnswer(error)) throw error;
    }
  }
  return resolve(path);
};

/** Nothing is there, or a link leads nowhere or in a circle. */
const isAnswer = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR', 'ELOOP'].includes((error as NodeJS.ErrnoException).code ?? '');
