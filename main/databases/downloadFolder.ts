import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Made when it is first asked for. It is this process's to remove: a worker may be killed at any moment. */
export const createDownloadFolder = () => {
  let path: string | undefined;
  const remove = (): void => {
    if (path) rmSync(path, { recursive: true, force: true, maxRetries: 5 });
    process.off('exit', remove);
  };
  const get = (): string => {
    if (!path) process.once('exit', remove);
    return (path ??= mkdtempSync(join(tmpdir(), 'quorvelan-cloud-')));
  };
  return { get, remove };
};
