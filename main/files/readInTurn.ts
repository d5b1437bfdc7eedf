import { readFile } from 'node:fs/promises';

/** The content of several files, as that of one. Only one of them is in memory at a time. */
export async function* readInTurn(paths: readonly string[]): AsyncGenerator<Buffer> {
  for (const path of paths) yield await readFile(path);
}
