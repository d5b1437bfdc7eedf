import { lstat, open } from 'node:fs/promises';
import { join } from 'node:path';
import type { Repository } from './repository.ts';

/**
 * Counts the conflicts in a file that aren't solved yet. Returns 0 for a missing or binary file. Each status needs the
 * number, so large models are only read again after a change.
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

/** Reads the file piece by piece, so that it is never in memory as a whole. */
const countMarks = async (place: string): Promise<number> => {
  const buffer = Buffer.alloc(1024 * 1024);
  // The end of the previous piece is kept, since a mark may begin there. For the first line, a line break is added.
  let start = buffer.write('\n');
  let count = 0;
  const file = await open(place);
  try {
    while (true) {
      const { bytesRead } = await file.read(buffer, start, buffer.length - start);
      if (bytesRead === 0) return count;
      const bytes = buffer.subarray(0, start + bytesRead);
      // The line break before the mark is checked separately: searching for both together would be slow, as there are
      // so many line breaks.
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
