import { rmSync, type Stats } from 'node:fs';
import { access, constants, open, readdir, readlink, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { refuseToReplaceModel } from './refuseToReplaceModel.ts';
import { isRunning } from '../processes/isRunning.ts';
import { whenFree } from './whenFree.ts';
import { findRealPath } from '../../workers/findRealPath.ts';

/** A long text may come in chunks, and bytes as a stream. */
export type Content = string | readonly string[] | Uint8Array | AsyncIterable<Uint8Array>;

interface Writing {
  readonly path: string;
  readonly content: Content;
  readonly isPrivate: boolean;
}

/**
 * Settles when all of the content is safely on disk. Whatever happens, a full disk or a kill, the file holds the old
 * content or the new one. It keeps its owner and permissions, and a link stays a link.
 */
export const writeWholeFile = (path: string, content: Content, { isPrivate = false } = {}): Promise<void> => {
  // Of two writes to one file, the later one has to stay.
  const key = resolve(path);
  const write = () => replaceFile({ path, content, isPrivate });
  const writing = (lastWrites.get(key) ?? Promise.resolve()).then(write, write);
  lastWrites.set(key, writing);
  return writing.finally(() => lastWrites.get(key) === writing && lastWrites.delete(key));
};

const lastWrites = new Map<string, Promise<void>>();
const unfinished = new Set<string>();
process.once('exit', () => unfinished.forEach((path) => rmSync(path, { force: true })));
// A file that passes its size limit is a write that fails. Without a listener, the library of our locks ends the process.
process.on('SIGXFSZ', () => {});
let draftCount = 0;

const replaceFile = async ({ path: given, content, isPrivate }: Writing): Promise<void> => {
  const before = await stat(given).catch(() => undefined);
  // A device or a pipe can't be replaced, only written to.
  if (before && !before.isFile()) return writeFile(given, content);
  const path = before ? await findRealPath(given) : await followLink(resolve(given));
  if (before) await checkWritable(path, before);
  if (before) await refuseToReplaceModel(path, content);
  await removeLeftovers(dirname(path));

  const draft = join(dirname(path), `.quorvelan-${process.pid}-${++draftCount}.unfinished`);
  unfinished.add(draft);
  try {
    await writeDraft({ path: draft, content, isPrivate }, before);
    await whenFree(() => rename(draft, path));
    await syncFolder(dirname(path));
  } catch (error) {
    await rm(draft, { force: true }).catch(() => {});
    // The person knows nothing of the draft.
    if (error instanceof Error) error.message = error.message.replace(draft, () => path);
    throw error;
  } finally {
    unfinished.delete(draft);
  }
};

/** A link may lead to a file that isn't there: to a disk that isn't plugged in, for example. It stays a link all the same. */
const followLink = async (path: string, steps = 0): Promise<string> => {
  const next = steps < 40 ? await readlink(path).catch(() => undefined) : undefined;
  return next === undefined ? path : followLink(resolve(dirname(path), next), steps + 1);
};

/** Until its folder is on disk, too, a loss of power takes the new name back. Not every system has such a thing. */
const syncFolder = async (folder: string): Promise<void> => {
  const handle = await open(folder).catch(() => undefined);
  await handle?.sync().catch(() => {});
  await handle?.close();
};

/** Renaming asks only whether the folder may be written to. A file that nobody may write is safe from root, too. */
const checkWritable = async (path: string, { mode }: Stats): Promise<void> => {
  await access(path, constants.W_OK);
  if ((mode & 0o222) === 0) throw Object.assign(new Error(`The file is read-only: ${path}`), { code: 'EACCES' });
};

const writeDraft = async ({ path, content, isPrivate }: Writing, before: Stats | undefined): Promise<void> => {
  const file = await open(path, 'wx', isPrivate || before ? 0o600 : 0o666);
  try {
    // Unlike a single `write`, this goes on until every byte is taken, or fails.
    await writeFile(file, content);
    // Not everybody may give a file away, and not every disk knows owners.
    if (before) await file.chown(before.uid, before.gid).catch(() => file.chown(-1, before.gid).catch(() => {}));
    if (before && !isPrivate) await file.chmod(before.mode).catch(() => {});
    await file.sync();
  } finally {
    await file.close();
  }
};

const tidiedFolders = new Map<string, Promise<unknown>>();

/** What runs that were killed had half written, once for each folder. */
const removeLeftovers = (folder: string): Promise<unknown> => {
  const tidy = async () => {
    const leftovers = (await readdir(folder)).filter((name) => {
      const writer = Number(/^\.quorvelan-(\d+)-\d+\.unfinished$/.exec(name)?.[1]);
      return writer === process.pid || (writer > 0 && !isRunning(writer));
    });
    await Promise.all(leftovers.map((name) => rm(join(folder, name), { force: true })));
  };
  const tidied = tidiedFolders.get(folder) ?? tidy().catch(() => {});
  tidiedFolders.set(folder, tidied);
  return tidied;
};
