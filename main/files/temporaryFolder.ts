import { mkdtempSync, rmSync } from 'node:fs';
import { lstat, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isRunning } from '../processes/isRunning.ts';

/** Made when it is first asked for. It also goes when this process ends meanwhile: what is in it may be private. */
export const createTemporaryFolder = (purpose: string) => {
  let path: string | undefined;
  const remove = (): void => {
    if (path) rmSync(path, { recursive: true, force: true, maxRetries: 5 });
    process.off('exit', remove);
  };
  const get = (): string => {
    if (!path) process.once('exit', remove);
    void (tidied ??= removeLeftovers().catch(() => {}));
    return (path ??= mkdtempSync(join(tmpdir(), `quorvelan-${purpose}-${process.pid}-`)));
  };
  return { get, remove };
};

let tidied: Promise<void> | undefined;

/**
 * What runs of this user that were killed have left, workers too. Somebody else could put a link to another folder into
 * theirs while it is being emptied, which matters to those who may remove it: root.
 */
const removeLeftovers = async (): Promise<void> => {
  const user = process.geteuid?.();
  for (const name of await readdir(tmpdir())) {
    const maker = Number(/^quorvelan-[a-z-]+-(\d+)-\w{6}$/.exec(name)?.[1]);
    if (!(maker > 0) || isRunning(maker)) continue;
    const path = join(tmpdir(), name);
    const owner = (await lstat(path).catch(() => undefined))?.uid;
    if (user === undefined || owner === user) await rm(path, { recursive: true }).catch(() => {});
  }
};
