import { rmSync, type Stats } from 'node:fs';
import { access, constants, open, readdir, readlink, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { Chosen } from '../../common/channels/files.ts';
import { prepareOwnPlace } from './ownPlace.ts';
import { refuseToReplaceModel } from './refuseToReplaceModel.ts';
import { isRunning } from '../processes/isRunning.ts';
import { retryWhileInUse } from './retryWhileInUse.ts';
import { findRealPath } from '../../workers/findRealPath.ts';

/** The content of a file. A long text may be given in chunks, and bytes as a stream. */
export type Content = string | readonly string[] | Uint8Array | AsyncIterable<Uint8Array>;

interface Writing {
  readonly path: string;
  readonly content: Content;
  readonly isPrivate?: boolean | undefined;
  readonly chosen: Chosen;
  /** Runs when all is written, right before it takes the place of the file. Where this fails, the file stays. */
  readonly beforeReplacing?: (() => Promise<void>) | undefined;
}

/**
 * Writes a file, and resolves when all of it is safely on disk. After a full disk or a killed process, the file has
 * either the old content or the new one. Its owner and permissions are kept. A link stays a link, unless the application
 * has named the file itself.
 *
 * @param chosen who has named the file. Nobody may leave that out: a stranger's repository can have links.
 */
export const writeWholeFile = (
  path: string,
  content: Content,
  { isPrivate = false, ...options }: Omit<Writing, 'path' | 'content'>,
): Promise<void> => {
  // Writes to the same file wait for each other, so that the last one is kept.
  const key = resolve(path);
  const write = () => replaceFile({ path, content, isPrivate, ...options });
  const writing = (lastWrites.get(key) ?? Promise.resolve()).then(write, write);
  lastWrites.set(key, writing);
  return writing.finally(() => lastWrites.get(key) === writing && lastWrites.delete(key));
};

const lastWrites = new Map<string, Promise<void>>();
const unfinished = new Set<string>();
process.once('exit', () => unfinished.forEach((path) => rmSync(path, { force: true })));
// Exceeding the limit for the size of files should only fail the write. Without this listener, the library for locks
// would end the process.
process.on('SIGXFSZ', () => {});
let draftCount = 0;

const replaceFile = async ({ path: given, content, isPrivate, chosen, beforeReplacing }: Writing): Promise<void> => {
  if (chosen !== 'file') prepareOwnPlace(chosen.folder, given);
  const found = await stat(given).catch(() => undefined);
  // A device or a pipe can't be replaced, only written to.
  if (found && !found.isFile()) return writeFile(given, content);
  const replaced = found && (await findReplaceable(given, found, content));
  const before = replaced === undefined ? undefined : found;
  const path = replaced ?? (await resolveLink(resolve(given)));
  await removeLeftovers(dirname(path));

  const draft = join(dirname(path), `.quorvelan-${process.pid}-${++draftCount}.unfinished`);
  unfinished.add(draft);
  try {
    await writeDraft({ path: draft, content, isPrivate, chosen }, before);
    await retryWhileInUse(async () => {
      await beforeReplacing?.();
      await rename(draft, path);
    });
    await syncFolder(dirname(path));
  } catch (error) {
    await rm(draft, { force: true }).catch(() => {});
    // The person doesn't know about the draft, so the message must not name it.
    if (error instanceof Error) error.message = error.message.replace(draft, () => path);
    throw error;
  } finally {
    unfinished.delete(draft);
  }
};

/**
 * Finds the file to replace, and throws if that is forbidden. Returns undefined if the file was removed just now, as a
 * backup is when its model has been saved.
 */
const findReplaceable = async (given: string, found: Stats, content: Content): Promise<string | undefined> => {
  try {
    const path = await findRealPath(given);
    await checkWritable(path, found);
    await refuseToReplaceModel(path, content);
    return path;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
};

/**
 * Finds the file that a link leads to, even if that doesn't exist, for example on a disk that isn't plugged in. The
 * link itself is kept.
 */
export const resolveLink = async (path: string, steps = 0): Promise<string> => {
  const next = steps < 40 ? await readlink(path).catch(() => undefined) : undefined;
  return next === undefined ? path : resolveLink(resolve(dirname(path), next), steps + 1);
};

/** Without this, the new name of the file could be lost in a power failure. Not every system supports it. */
const syncFolder = async (folder: string): Promise<void> => {
  const handle = await open(folder).catch(() => undefined);
  await handle?.sync().catch(() => {});
  await handle?.close();
};

/**
 * Renaming only needs permission to write into the folder. A read-only file must not be replaced either, not even by
 * root.
 */
const checkWritable = async (path: string, { mode }: Stats): Promise<void> => {
  try {
    await access(path, constants.W_OK);
    if ((mode & 0o222) === 0) throw Object.assign(new Error(`The file is read-only: ${path}`), { code: 'EACCES' });
  } catch (error) {
    // Its folder may well be writable, so the message must not speak of that.
    // Windows, and a file that is locked for everybody, answer with EPERM.
    const isFileReadOnly = ['EACCES', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '');
    throw Object.assign(error as Error, isFileReadOnly && { isFileReadOnly });
  }
};

const writeDraft = async ({ path, content, isPrivate }: Writing, before: Stats | undefined): Promise<void> => {
  const file = await open(path, 'wx', isPrivate || before ? 0o600 : 0o666);
  try {
    // Unlike a single `write`, this continues until all bytes are written, or fails.
    await writeFile(file, Array.isArray(content) ? encode(content) : content);
    // Changing the owner may be forbidden, and some disks have no owners.
    if (before) await file.chown(before.uid, before.gid).catch(() => file.chown(-1, before.gid).catch(() => {}));
    if (before && !isPrivate) await file.chmod(before.mode).catch(() => {});
    await file.sync();
  } finally {
    await file.close();
  }
};

const blockSize = 1024 * 1024;

/** Encodes chunks into the same memory again and again, since getting new memory takes longer than writing the file. */
function* encode(chunks: readonly string[]): Generator<Uint8Array> {
  const block = Buffer.allocUnsafeSlow(blockSize);
  let end = 0;
  for (const chunk of chunks) {
    // No character of a string takes more than three bytes.
    const longest = chunk.length * 3;
    if (end + longest > blockSize) {
      yield block.subarray(0, end);
      end = 0;
    }
    if (longest > blockSize) yield Buffer.from(chunk);
    else end += block.write(chunk, end);
  }
  yield block.subarray(0, end);
}

const tidiedFolders = new Map<string, Promise<unknown>>();

/** Removes unfinished drafts of killed processes, once for each folder. */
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
