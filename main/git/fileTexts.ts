import { constants } from 'node:buffer';
import { lstat, readFile, readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { hasGitErrorCode } from '../../common/git/errorCodes.ts';
import { isLfsPointer } from '../../common/git/lfsPointer.ts';
import { mapAtOnce } from '../../common/mapAtOnce.ts';
import { orNothing, type Repository } from './repository.ts';

/** Where a version of a file is: in a commit ("HEAD", a branch, a hash), in the index (":2" and ":3"), or as it is now. */
export type Source = string;
export const workTree: Source = './';

interface Reading<Result> {
  /** A file is taken from the first that has it. */
  readonly sources: readonly Source[];
  readonly filePaths: readonly string[];
  readonly map: (text: string) => Result;
}

/** By path, for those that are there. Only a few texts are held at a time, since a repository may have gigabytes. */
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

/** As a checkout would. Only for models: nothing here reads what other large files hold. */
const fetchLargeFile = async (
  { gitBytes }: Repository,
  { name, pointer }: { readonly name: string; readonly pointer: string },
): Promise<string> => {
  const content = await gitBytes(['cat-file', '--filters', name]).catch((error: unknown) => {
    if (hasGitErrorCode(error, 'untrustedRepository')) throw error;
  });
  return content ? toText(content) : pointer;
};

/** Git reads names line by line. */
const toLine = async ({ git }: Repository, name: string): Promise<string> =>
  name.includes('\n') ? ((await orNothing(git(['rev-parse', '--verify', name]))) ?? '') : name;

/** To git, a link is the text of where it leads. A stranger's may lead anywhere, and to what never ends. */
const readWorkTreeFile = async ({ folder }: Repository, path: string): Promise<string | undefined> => {
  const place = join(folder, path);
  try {
    // Decoded in one piece: asked for a text, Node.js makes many, which are copied again when they are first read.
    return (await lstat(place)).isSymbolicLink() ? await readlink(place) : toText(await readFile(place));
  } catch {
    return undefined;
  }
};

/** Each answer is a line with the size, that many bytes, and a line's end. */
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

/** Some files are longer than any text can be. Such a one counts as binary, and the others beside it can still be read. */
export const toText = (content: Buffer): string =>
  content.length > constants.MAX_STRING_LENGTH ? '\0' : content.toString();
