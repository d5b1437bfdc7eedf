import { createHash } from 'node:crypto';
import { existsSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

export const projectRoot = join(import.meta.dirname, '..');

/**
 * Runs the work only if its sources have changed since it last succeeded. The stamp is stored beside the result, so
 * that both are deleted together.
 */
export const whenChanged = async (
  { stamp, sources }: { readonly stamp: string; readonly sources: readonly string[] },
  work: () => Promise<void>,
): Promise<void> => {
  const stampFile = join(projectRoot, stamp);
  const wanted = hashOf(sources);
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === wanted) return;

  await work();
  mkdirSync(dirname(stampFile), { recursive: true });
  writeFileSync(stampFile, wanted);
};

const hashOf = (patterns: readonly string[]): string => {
  const hash = createHash('sha256');
  const isFile = /\.\w+$/;
  for (const file of globSync([...patterns], { cwd: projectRoot }).toSorted()) {
    if (isFile.test(file)) hash.update(`${file}\0`).update(readFileSync(join(projectRoot, file)));
  }
  return hash.digest('hex');
};
