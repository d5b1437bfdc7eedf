import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileVersions } from '../../common/git/records.ts';
import { readSeveralOrigins } from './comparisons.ts';
import { toText } from './fileTexts.ts';
import type { Repository } from './repository.ts';

/**
 * Returns the versions of a model that `stopAtModels` has left in conflict. Reading them from the file is faster than
 * unpacking them with git. They are empty if the file is too long, or was changed since.
 */
export const getUnjoinedVersions = async (repository: Repository, filePath: string): Promise<FileVersions> => {
  const [file, origins] = await Promise.all([
    readAtOnce(join(repository.folder, filePath)).catch(() => Buffer.alloc(0)),
    readSeveralOrigins(repository, filePath),
  ]);
  const [current = '', base = '', incoming = ''] = splitVersions(file).map(toText);
  return { current, incoming, base: origins ?? base };
};

/**
 * Reads a file in four parts at the same time, since getting the memory for a large file takes longer than reading it.
 */
const readAtOnce = async (path: string): Promise<Buffer> => {
  const file = await open(path);
  try {
    const content = Buffer.alloc((await file.stat()).size);
    const length = Math.ceil(content.length / 4);
    const starts = [0, 1, 2, 3].map((part) => part * length).filter((start) => start < content.length);
    await Promise.all(starts.map((start) => file.read(content.subarray(start, start + length), { position: start })));
    return content;
  } finally {
    await file.close();
  }
};

/**
 * Splits the file at the marks. The current and the incoming version don't contain lines like these, but a common
 * version that git has merged from several may do so.
 */
export const splitVersions = (file: Buffer): readonly Buffer[] => {
  const marks = ['\n||||||| base\n', '\n=======\n', '\n>>>>>>> '] as const;
  const beforeBase = file.indexOf(marks[0]);
  const beforeIncoming = file.lastIndexOf(marks[1]);
  const end = file.lastIndexOf(marks[2]);
  if (beforeBase === -1 || beforeIncoming < beforeBase || end < beforeIncoming) return [];
  return [
    file.subarray(file.indexOf('\n') + 1, beforeBase),
    file.subarray(beforeBase + marks[0].length, beforeIncoming),
    file.subarray(beforeIncoming + marks[1].length, end),
  ];
};
