import { lstat, open } from 'node:fs/promises';
import { join } from 'node:path';
import type { Repository } from './repository.ts';

/**
 * How many places of a file still have both sides in them. None in a file that is gone or no text. Each status asks for
 * it, so a large model is only looked through after it has changed.
 */
export const countConflicts = async ({ folder }: Repository, filePath: string): Promise<number> => {
  const place = join(folder, filePath);
  const entry = await lstat(place).catch(() => undefined);
  if (!entry?.isFile()) return 0;
  const state = [entry.ino, entry.size, entry.mtimeMs, entry.ctimeMs].join(' ');
  const known = counted.get(place);
  if (known?.state === state) return known.count;
  const count = countMarks(place).catch(() => 0);
  counted.set(place, { state, count });
  return count;
};

const counted = new Map<string, { readonly state: string; readonly count: Promise<number> }>();

/** Piece by piece: the file is never held as a whole. */
const countMarks = async (place: string): Promise<number> => {
  const buffer = Buffer.alloc(1024 * 1024);
  // What a mark may begin with is kept from the piece before. The first line has none.
  let start = buffer.write('\n');
  let count = 0;
  const file = await open(place);
  try {
    while (true) {
      const { bytesRead } = await file.read(buffer, start, buffer.length - start);
      if (bytesRead === 0) return count;
      const bytes = buffer.subarray(0, start + bytesRead);
      // Not looked for together with the end of the line before: there are too many of these.
      for (let at = bytes.indexOf(mark); at !== -1; at = bytes.indexOf(mark, at + 1)) {
        if (bytes[at - 1] === lineFeed) count++;
      }
      start = bytes.copy(buffer, 0, Math.max(0, bytes.length - mark.length));
    }
  } finally {
    await file.close();
  }
};

const mark = Buffer.from('<<<<<<< ');
const lineFeed = 0x0a;
