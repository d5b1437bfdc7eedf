import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Made when it is first asked for. It also goes when this process ends meanwhile: what is in it may be private. */
export const createTemporaryFolder = (purpose: string) => {
  let path: string | undefined;
  const remove = (): void => {
    if (path) rmSync(path, { recursive: true, force: true, maxRetries: 5 });
    process.off('exit', remove);
  };
  const get = (): string => {
    if (!path) process.once('exit', remove);
    return (path ??= mkdtempSync(join(tmpdir(), `quorvelan-${purpose}-`)));
  };
  return { get, remove };
};
