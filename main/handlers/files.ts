import { createReadStream, type Dirent } from 'node:fs';
import { chmod, mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { buffer } from 'node:stream/consumers';
import {
  fileOvertaken,
  type Chosen,
  type FileChannels,
  type FileDescription,
  type Place,
} from '../../common/channels/files.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { getText } from '../../config/texts/getText.ts';
import { decodeFile } from '../files/decodeFile.ts';
import { findPersonalFolders } from '../files/personalFolders.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { readInTurn } from '../files/readInTurn.ts';
import { ensureFolderAnswers } from '../processes/ensureFolderAnswers.ts';
import { resolveLink, writeWholeFile, type Content } from '../files/writeWholeFile.ts';
import { findRealPath } from '../../workers/findRealPath.ts';
import { temporaryTexts } from '../../workers/temporaryTexts.ts';

export const createHandlers = (): Handlers<keyof FileChannels> => ({
  'files:readText': async ({ path }) => decodeFile(await readFile(path)),
  'files:writeText': ({ path, text, ...options }, writer) => write(path, text, { writer, ...options }),
  'files:readBytes': async ({ path, start = 0, length = Infinity }) =>
    length === 0 ? '' : (await buffer(createReadStream(path, { start, end: start + length - 1 }))).toString('base64'),
  'files:writeBytes': async ({ path, bytes, chosen }, writer) =>
    void (await write(path, Buffer.from(bytes, 'base64'), { writer, chosen })),
  ...temporaryTexts,
  'files:join': async ({ path, pieces, chosen }, writer) =>
    void (await write(path, readInTurn(pieces), { writer, chosen })),
  'files:createTemporaryFolder': (_, asking) => createFolderFor(asking),
  'files:removeTemporaryFolder': ({ path }) => removeTemporaryFolder(path),
  'files:remove': ({ path }) => rm(path, { force: true }),
  'files:createFolder': async ({ path, isPrivate }) => {
    await mkdir(path, { recursive: true });
    if (isPrivate) await chmod(path, 0o700);
  },
  'files:describe': async ({ path }, asking) => describeFile(await toNameOnDisk(path), asking),
  'files:isAmong': async ({ path, others }) => {
    const finding = others.map((other) => other && findPlaceOnDisk(other));
    const [place, ...places] = await Promise.all([findPlaceOnDisk(path), ...finding]);
    return places.includes(place);
  },
  'files:listFolder': async ({ path }, asking) => {
    const entries = await readdir(path, { withFileTypes: true });
    const describe = async (entry: Dirent) => {
      const whole = join(path, entry.name);
      const description = await describeFile(whole, asking);
      const linksTo = entry.isSymbolicLink() ? await followLink(whole) : undefined;
      // A link to a file that isn't there is shown, too: saving under its name would make that file.
      const missing = { path: whole, name: entry.name, isFolder: false, size: 0, changedAt: 0 };
      return linksTo === undefined ? description : { ...missing, ...description, linksTo };
    };
    return (await Promise.all(entries.map(describe))).filter((description) => description !== undefined);
  },
  'files:followLink': ({ path }) => followLink(path),
  'files:listPlaces': async (_, asking) => {
    const usual: readonly Place[] = [
      { name: 'Home', path: homedir() },
      ...(await findPersonalFolders()),
      ...(process.platform === 'win32' ? disks : [{ name: 'Computer', path: '/' }]),
    ];
    const found = await Promise.all(
      usual.map(async (place) => ((await describeFile(place.path, asking)) ? [place] : [])),
    );
    return found.flat();
  },
});

const followLink = async (path: string): Promise<string | undefined> => {
  const target = await resolveLink(resolve(path));
  return target === resolve(path) ? undefined : findPlaceOnDisk(target);
};

/**
 * Finds the real path of a file, even if it doesn't exist yet in a folder that is a link. On a disk that doesn't answer,
 * the path stays as it is: a model there mustn't keep anybody from opening others, or from saving it elsewhere.
 */
const findPlaceOnDisk = async (path: string): Promise<string> => {
  const folder = dirname(resolve(path));
  const isSilent = await ensureFolderAnswers(folder).then(
    () => false,
    () => true,
  );
  if (isSilent) return resolve(path);
  return findRealPath(path).catch(async () => resolve(await findRealPath(folder).catch(() => folder), basename(path)));
};

/**
 * Returns the path as it is written on disk. Many disks ignore differences such as "shop.json" and "Shop.json", or an
 * umlaut of two characters, but git and comparisons of paths don't. Names of links are kept.
 */
const toNameOnDisk = async (path: string): Promise<string> => {
  const given = resolve(path);
  const real = await findRealPath(given).catch(() => given);
  const fold = (name: string) => name.normalize().toLowerCase();
  return fold(real) === fold(given) ? real : given;
};

const disks = [...'CDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter): Place => ({ name: `${letter}:`, path: `${letter}:\\` }));

interface OwnWrite {
  readonly writer: Peer;
  /** Undefined while the file is being written. */
  readonly changedAt?: number;
}

/** The last files that this process wrote, by path. */
const ownWrites = new Map<string, OwnWrite>();

interface Writing extends Pick<OwnWrite, 'writer'> {
  readonly isPrivate?: boolean;
  readonly isOutside?: boolean;
  readonly chosen: Chosen;
  readonly replaces?: number | undefined;
}

const write = async (
  given: string,
  content: Content,
  { writer, isPrivate, isOutside, chosen, replaces }: Writing,
): Promise<number> => {
  const path = chosen === 'file' ? await toNameOnDisk(given) : given;
  const before = ownWrites.get(path);
  ownWrites.set(path, { writer });
  // The window may not know yet when its own last write was.
  const isKnown = (changedAt: number): boolean =>
    changedAt === replaces ||
    [before, ownWrites.get(path)].some((own) => own?.writer === writer && own.changedAt === changedAt);
  const ensureKnown = async (): Promise<void> => {
    const found = await stat(path).catch(() => undefined);
    if (isKnown(found?.mtimeMs ?? 0)) return;
    throw Object.assign(new Error(getText('TERMINAL__ERROR_MODEL_CHANGED_OUTSIDE')), { code: fileOvertaken });
  };
  try {
    await writeWholeFile(path, content, {
      isPrivate,
      chosen,
      ...(replaces !== undefined && { beforeReplacing: ensureKnown }),
    });
    const { mtimeMs: changedAt } = await stat(path);
    if (isOutside) ownWrites.delete(path);
    else ownWrites.set(path, { writer, changedAt });
    return changedAt;
  } catch (error) {
    ownWrites.set(path, { writer, changedAt: 0, ...before });
    throw error;
  }
};

/**
 * Finds the tab that wrote the file last. The same page may be open in a second tab, which doesn't know what the first
 * one saved.
 */
const findWriter = (path: string, changedAt: number, asking: Peer): FileDescription['writer'] => {
  const own = ownWrites.get(path);
  if (!own || (own.changedAt ?? changedAt) !== changedAt) return undefined;
  return own.writer === asking ? 'thisWindow' : 'anotherWindow';
};

/** Describes a file, or the one that a link leads to. Returns undefined if it doesn't exist or can't be read. */
const describeFile = async (path: string, asking: Peer): Promise<FileDescription | undefined> => {
  const details = await stat(path).catch(() => undefined);
  const writer = details && findWriter(path, details.mtimeMs, asking);
  return (
    details && {
      path,
      name: basename(path) || path,
      isFolder: details.isDirectory(),
      size: details.size,
      changedAt: details.mtimeMs,
      ...(writer && { writer }),
    }
  );
};

/** The functions that remove temporary folders, by path. No other folder is ever removed with its content. */
const temporaryFolders = new Map<string, () => void>();

const createFolderFor = (asking: Peer): string => {
  const folder = createTemporaryFolder('files');
  const path = folder.get();
  temporaryFolders.set(path, folder.remove);
  asking.onClose(() => removeTemporaryFolder(path));
  return path;
};

const removeTemporaryFolder = (path: string): void => {
  temporaryFolders.get(path)?.();
  temporaryFolders.delete(path);
};
