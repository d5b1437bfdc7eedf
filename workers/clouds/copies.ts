import { appendFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RegisteredSchema } from './store.ts';

type Content = Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>;

export interface Copy {
  /** The folders and the name of the copy, with an extension for its kind. */
  readonly steps: readonly string[];
  readonly content: Content;
  /** Files that it refers to, which are saved beside it. */
  readonly companions?: RegisteredSchema['references'];
}

/**
 * Saves copies with the same relative places as the originals, so that a plugin finds the files that others refer to.
 * The names come from a server, so none may lead out of the folder, or to another file.
 */
export const createSaver = (folder: string) => {
  const claim = createPlaces();
  const write = async (steps: readonly string[], content: Content, onPiece: () => void) => {
    const path = join(folder, ...steps);
    // One by one: after a cancellation the folder has been removed, and must not be created again.
    for (let depth = 1; depth < steps.length; depth++)
      await mkdir(join(folder, ...steps.slice(0, depth))).catch(() => {});
    await writeFile(path, '');
    for await (const piece of content) await appendFile(path, piece).then(onPiece);
    return path;
  };

  let apart = 0;
  return async ({ steps: given, content, companions = [] }: Copy, onPiece: () => void): Promise<string> => {
    const safe = given.map(toSafeName);
    const steps = claim(['files', ...safe]) ? ['files', ...safe] : [String(apart++), ...safe];
    for (const { name, text } of companions) {
      const beside = [...steps.slice(0, -1), ...name.replace(/^\.\//, '').split('/').map(toSafeName)];
      if (claim(beside)) await write(beside, [text], onPiece);
    }
    return write(steps, content, onPiece);
  };
};

/**
 * Creates a check that returns false if a place is taken. In a storage, a file and a folder may have the same name, and
 * case matters.
 */
const createPlaces = () => {
  const files = new Set<string>();
  const folders = new Set<string>();
  return (steps: readonly string[]): boolean => {
    const above = steps.map((_, depth) =>
      steps
        .slice(0, depth + 1)
        .join('/')
        .normalize()
        .toLowerCase(),
    );
    const own = above.pop() ?? '';
    if (files.has(own) || folders.has(own) || above.some((path) => files.has(path))) return false;

    files.add(own);
    for (const path of above) folders.add(path);
    return true;
  };
};

const toSafeName = (name: string): string =>
  name
    .slice(-80)
    .toWellFormed()
    .replace(/[<>:"/\\|?*\p{Cc}]|[. ]$|^$/gu, '_')
    .replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '$1_');
