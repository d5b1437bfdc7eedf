import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { UnjoinedVersions } from '../../common/git/records.ts';
import { findBlocks, type RelatedText } from '../../common/git/relatedText.ts';
import { readSeveralOrigins } from './comparisons.ts';
import type { Repository } from './repository.ts';

/**
 * The versions of a model that `stopAtModels` has just left in conflict. All are in its file, which is read in less time
 * than git takes to unpack one. Where somebody has changed it since, they are empty.
 */
export const getUnjoinedVersions = async (repository: Repository, filePath: string): Promise<UnjoinedVersions> => {
  const [file, origins] = await Promise.all([
    readFile(join(repository.folder, filePath)),
    readSeveralOrigins(repository, filePath),
  ]);
  const [current = nothing, base = nothing, incoming = nothing] = splitVersions(file);
  return { current: current.toString(), incoming: relate(current, incoming), base: origins ?? relate(current, base) };
};

const nothing = Buffer.alloc(0);

/** No line of the current and the incoming version is like a mark. A base that git has made of several may have some. */
const splitVersions = (file: Buffer): readonly Buffer[] => {
  const marks = ['\n||||||| base\n', '\n=======\n', '\n>>>>>>> '] as const;
  const [beforeBase, beforeIncoming, end] = [
    file.indexOf(marks[0]),
    file.lastIndexOf(marks[1]),
    file.lastIndexOf(marks[2]),
  ];
  if (beforeBase === -1 || beforeIncoming < beforeBase || end < beforeIncoming) return [];
  return [
    file.subarray(file.indexOf('\n') + 1, beforeBase),
    file.subarray(beforeBase + marks[0].length, beforeIncoming),
    file.subarray(beforeIncoming + marks[1].length, end),
  ];
};

const relate = (known: Buffer, text: Buffer): RelatedText => {
  const knownBlocks = cut(known);
  const places = new Map(knownBlocks.map((block, index) => [readBeginning(block), index]));
  const own: Buffer[] = [];
  const blocks = cut(text).map((block) => {
    const index = places.get(readBeginning(block));
    if (index !== undefined && knownBlocks[index]?.equals(block)) return index;
    own.push(block);
    return -1;
  });
  return { blocks, own: Buffer.concat(own).toString() };
};

const cut = (text: Buffer): readonly Buffer[] =>
  findBlocks(text).map((start, index, starts) => text.subarray(start, starts[index + 1]));

/** The id of an entry is in it. */
const readBeginning = (block: Buffer): string => block.toString('latin1', 0, 100);
