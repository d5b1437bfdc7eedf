import { readFile } from 'node:fs/promises';

/** Reads several files as if they were one. Only one of them is in memory at a time. */
export async function* readInTurn(paths: readonly string[]): AsyncGenerator<Buffer> {
  for (const path of paths) yield await readFile(path);
}
