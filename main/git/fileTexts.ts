import { constants } from 'node:buffer';
import { lstat, readFile, readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { hasGitErrorCode } from '../../common/git/errorCodes.ts';
import { isLfsPointer } from '../../common/git/lfsPointer.ts';
import { mapAtOnce } from '../../common/mapAtOnce.ts';
import { orUndefined, type Repository } from './repository.ts';

/**
 * A place of a file's version: a commit ("HEAD", a branch, a hash), the index (":2" and ":3"), or the working folder.
 */
export type Source = string;
export const workTree: Source = './';

interface Reading<Result> {
  /** The file is read from the first of these that has it. */
  readonly sources: readonly Source[];
  readonly filePaths: readonly string[];
  readonly map: (text: string) => Result;
}

/**
 * Maps the texts of existing files, by their paths. Only a few texts are in memory at the same time, since a repository
 * may have gigabytes.
 */
export const mapTexts = async <Result>(
  repository: Repository,
  { sources, filePaths, map }: Reading<Result>,
): Promise<ReadonlyMap<string, Result>> => {
  const found = new Map<string, Result>();
  for (const source of sources) {
    const missing = filePaths.filter((path) => !found.has(path));
    for (let start = 0; start < missing.length; start += textsAtOnce) {
      const portion = missing.slice(start, start + textsAtOnce);
      const texts = await readPortion(repository, { source, filePaths: portion });
      for (const [index, path] of portion.entries()) {
        const text = texts[index];
        if (text !== undefined) found.set(path, map(text));
      }
    }
  }
  return found;
};

export const readText = async (
  repository: Repository,
  { sources, filePath }: { readonly sources: readonly Source[]; readonly filePath: string },
): Promise<string | undefined> =>
  (await mapTexts(repository, { sources, filePaths: [filePath], map: (text) => text })).get(filePath);

const textsAtOnce = 20;

type Texts = readonly (string | undefined)[];

const readPortion = async (
  repository: Repository,
  { source, filePaths }: { readonly source: Source; readonly filePaths: readonly string[] },
): Promise<Texts> => {
  if (source === workTree) return mapAtOnce(filePaths, (path) => readWorkTreeFile(repository, path));
  const names = await mapAtOnce(filePaths, (path) => toLine(repository, `${source}:${path}`));
  const texts = await readObjects(repository, names);
  return mapAtOnce([...texts.entries()], async ([index, text]) =>
    text !== undefined && isLfsPointer(text) && /\.json$/i.test(filePaths[index] ?? '')
      ? fetchLargeFile(repository, { name: names[index] ?? '', pointer: text })
      : text,
  );
};

/**
 * Loads the file like a checkout. This is only done for models, since the content of other large files isn't needed.
 */
const fetchLargeFile = async (
  { gitBytes }: Repository,
  { name, pointer }: { readonly name: string; readonly pointer: string },
): Promise<string> => {
  const content = await gitBytes(['cat-file', '--filters', name]).catch((error: unknown) => {
    if (hasGitErrorCode(error, 'untrustedRepository')) throw error;
  });
  return content ? toText(content) : pointer;
};

/** Git reads one name per line, so a name with a line break is replaced by its hash. */
const toLine = async ({ git }: Repository, name: string): Promise<string> =>
  name.includes('\n') ? ((await orUndefined(git(['rev-parse', '--verify', name]))) ?? '') : name;

/**
 * Reads a file of the working folder. For a link, git stores its destination as the text. Links in foreign repositories
 * may lead to any file, or to a device that never ends, so they aren't opened.
 */
const readWorkTreeFile = async ({ folder }: Repository, path: string): Promise<string | undefined> => {
  const place = join(folder, path);
  try {
    // Decoding the whole content in one piece is faster: Node.js would create a text of many pieces, which are copied
    // again when they are first read.
    return (await lstat(place)).isSymbolicLink() ? await readlink(place) : toText(await readFile(place));
  } catch {
    return undefined;
  }
};

/** Each answer consists of a line with the size, the content and a line break. */
const readObjects = async ({ gitBytes }: Repository, names: readonly string[]): Promise<Texts> => {
  const output = await gitBytes(['cat-file', '--batch'], { input: `${names.join('\n')}\n` });
  let position = 0;
  return names.map(() => {
    const lineEnd = output.indexOf('\n', position);
    const [, kind, size] = / (\w+) (\d+)$/.exec(output.toString('utf8', position, lineEnd)) ?? [];
    const start = lineEnd + 1;
    position = size === undefined ? start : start + Number(size) + 1;
    return kind === 'blob' ? toText(output.subarray(start, position - 1)) : undefined;
  });
};

/** Decodes a text. If it is too long for a string, it counts as binary, so that the other files can still be read. */
export const toText = (content: Buffer): string =>
  content.length > constants.MAX_STRING_LENGTH ? '\0' : content.toString();
