import { appendFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RegisteredSchema } from './store.ts';

type Content = Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>;

export interface Copy {
  /** Its folders, and its name with an ending that tells its kind. */
  readonly steps: readonly string[];
  readonly content: Content;
  /** Files that it names, to lie beside it. */
  readonly companions?: RegisteredSchema['references'];
}

/**
 * Files keep their places towards each other, so that a plugin finds the one that another names. Their names are a
 * stranger's: none leads out of the folder, or onto another file.
 */
export const createSaver = (folder: string) => {
  const claim = createPlaces();
  const write = async (steps: readonly string[], content: Content, onPiece: () => void) => {
    const path = join(folder, ...steps);
    // One by one: after a cancel the folder is gone, and must stay so.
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

/** False where a place is taken. In a storage one name may be a file and a folder, and capitals make a difference. */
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
