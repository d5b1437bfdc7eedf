import { mkdtempSync, rmSync } from 'node:fs';
import { lstat, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isRunning } from '../processes/isRunning.ts';

/**
 * Creates the folder when it is first needed. It is also removed when this process ends, as its content may be private.
 */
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

const removeLeftovers = async (): Promise<void> => {
  for (const { purpose, path } of await listLeftovers())
    if (purpose !== mergePurpose) await rm(path, { recursive: true }).catch(() => {});
};

/** The next start takes the models of a merge from its folder, and then removes that. */
export const mergePurpose = 'git-merge';

/**
 * Lists the folders that killed processes of this user have left. If another user's folders were included, that user
 * could replace one with a link to another folder while it is being emptied, which would be dangerous for root.
 */
export const listLeftovers = async (): Promise<readonly { readonly purpose: string; readonly path: string }[]> => {
  const user = process.geteuid?.();
  const found = (await readdir(tmpdir())).map(async (name) => {
    const [, purpose = '', maker] = /^quorvelan-([a-z-]+)-(\d+)-\w{6}$/.exec(name) ?? [];
    if (!(Number(maker) > 0) || isRunning(Number(maker))) return [];
    const path = join(tmpdir(), name);
    const owner = (await lstat(path).catch(() => undefined))?.uid;
    return user === undefined || owner === user ? [{ purpose, path }] : [];
  });
  return (await Promise.all(found)).flat();
};
