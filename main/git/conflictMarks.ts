import { createReadStream } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import type { Repository } from './repository.ts';

/**
 * How many places of a file still have both sides in them. None in a file that is gone or no text. Each status asks for
 * it, so a large model is looked through piece by piece, and never held as a whole.
 */
export const countConflicts = async ({ folder }: Repository, filePath: string): Promise<number> => {
  const place = join(folder, filePath);
  let count = 0;
  try {
    if (!(await lstat(place)).isFile()) return 0;
    let before = '\n';
    for await (const piece of createReadStream(place, 'latin1')) {
      const text = `${before}${piece as string}`;
      count += text.split(mark).length - 1;
      before = text.slice(1 - mark.length);
    }
  } catch {
    return 0;
  }
  return count;
};

const mark = '\n<<<<<<< ';
