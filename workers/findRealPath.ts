import { realpath as followLinks } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import { promisify } from 'node:util';

/**
 * Resolves all links in a path. Windows can't do that on some disks, such as network drives or RAM disks: then the
 * links are resolved one by one, and a path that can't be read is returned as it is.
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

/** Whether the error means that nothing exists there, or that a link has no target or leads in a circle. */
const isAnswer = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR', 'ELOOP'].includes((error as NodeJS.ErrnoException).code ?? '');
