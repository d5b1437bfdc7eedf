import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
} from 'node:fs';
import { appendFile, mkdir } from 'node:fs/promises';
import { EOL } from 'node:os';
import { basename, dirname, join, resolve, sep } from 'node:path';
import type { FilePortion } from '../../common/channels/fileTrees.ts';
import { isRunning } from '../processes/isRunning.ts';
import { createBlockedError, lookAtOwnPlace } from './ownPlace.ts';
import { refuseToMoveOntoModel } from './refuseToReplaceModel.ts';
import { retryWhileInUseSync } from './retryWhileInUse.ts';

export interface FileTree {
  add(portions: readonly FilePortion[]): Promise<void>;
  finish(): Promise<void>;
  discard(): Promise<void>;
}

interface TreeOptions {
  readonly lineEnd?: string;
  /** The name of the file that a person has chosen, which may be a link. The application has named all others. */
  readonly chosenFile?: string | undefined;
}

/**
 * Writes several files together. They are written into a hidden folder inside the destination, which is on the same
 * disk, and moved to their places at the end. Until then, and after a failure, the destination is unchanged.
 */
export const startFileTree = (given: string, { lineEnd = EOL, chosenFile = '' }: TreeOptions = {}): FileTree => {
  const chosen = chosenFile && followLink(resolve(given, chosenFile));
  const folder = chosen ? dirname(chosen) : resolve(given);
  if (statSync(folder, { throwIfNoEntry: false })?.isFile()) throw createBlockedError(folder);
  const firstMade = mkdirSync(folder, { recursive: true });
  const drafts = makeDrafts(folder);
  const written = join(drafts, 'new');
  const folders = new Set<string>();

  const remove = (): void => {
    unfinished.delete(remove);
    rmSync(drafts, { recursive: true, force: true, maxRetries: 5 });
    if (firstMade) removeEmptyFolders(folder, firstMade);
  };
  unfinished.add(remove);

  const write = async (portions: readonly FilePortion[]): Promise<void> => {
    const files = [
      ...Map.groupBy(portions, ({ path }) =>
        resolveInside(written, chosen && path === chosenFile ? basename(chosen) : path),
      ),
    ];
    for (const [path] of files) {
      if (!folders.has(dirname(path))) await mkdir(dirname(path), { recursive: true });
      folders.add(dirname(path));
    }
    const append = ([path, own]: (typeof files)[number]) => {
      const text = own.map((portion) => portion.text).join('');
      return appendFile(path, lineEnd === '\n' ? text : text.replace(/\r?\n/g, lineEnd));
    };
    // Files may only be removed after all writing has ended.
    const failed = (await Promise.allSettled(files.map(append))).find((result) => result.status === 'rejected');
    if (failed) throw failed.reason;
  };

  let last = Promise.resolve();
  return {
    add: (portions) => (last = last.then(() => write(portions))),
    finish: () => last.then(() => void (folders.size > 0 && moveIntoPlace(written, folder, drafts))).finally(remove),
    discard: () => last.then(remove, remove),
  };
};

const followLink = (path: string): string => (existsSync(path) ? realpathSync(path) : path);

const makeDrafts = (folder: string): string => {
  removeLeftovers(folder);
  const drafts = join(folder, `.quorvelan-unfinished-${process.pid}-`);
  try {
    return mkdtempSync(drafts);
  } catch (error) {
    // The person doesn't know about the folder of drafts, so the message must not name it.
    if (error instanceof Error) error.message = error.message.replace(`${drafts}XXXXXX`, () => folder);
    throw error;
  }
};

/**
 * Removes the drafts of runs that were killed. A run that was killed while it moved its files has old ones among them,
 * which exist nowhere else: these stay.
 */
const removeLeftovers = (folder: string): void => {
  for (const name of readdirSync(folder)) {
    const writer = Number(/^\.quorvelan-unfinished-(\d+)-/.exec(name)?.[1]);
    if (!writer || isRunning(writer)) continue;
    try {
      const isNewOnly = readdirSync(join(folder, name)).every((entry) => entry === 'new');
      if (isNewOnly) rmSync(join(folder, name), { recursive: true, force: true });
    } catch {
      // In a shared folder, the drafts may belong to another user who alone may read them.
    }
  }
};

const unfinished = new Set<() => void>();
process.once('exit', () => unfinished.forEach((remove) => remove()));

const resolveInside = (folder: string, path: string): string => {
  const whole = resolve(folder, path);
  if (!whole.startsWith(folder + sep)) throw new Error(`The path "${path}" leads out of its folder.`);

  return whole;
};

/** Moves all files synchronously, so that neither a cancellation nor the end of this process can interrupt it. */
const moveIntoPlace = (written: string, folder: string, keptIn: string): void => {
  const moves: { readonly from: string; readonly to: string }[] = [];
  const move = (from: string, to: string): void => {
    retryWhileInUseSync(() => renameSync(from, to));
    moves.push({ from, to });
  };
  const merge = (source: string, destination: string): void => {
    for (const entry of readdirSync(source, { withFileTypes: true })) {
      const from = join(source, entry.name);
      const to = join(destination, entry.name);
      const present = lookAtOwnPlace(to, entry.isDirectory() ? 'folder' : 'file');
      if (present?.isDirectory()) {
        merge(from, to);
        continue;
      }
      if (present) {
        if (present.isFile()) {
          refuseToMoveOntoModel(from, to);
          chmodSync(from, present.mode);
        }
        move(to, join(keptIn, String(moves.length)));
      }
      move(from, to);
    }
  };

  try {
    merge(written, folder);
  } catch (error) {
    for (const { from, to } of moves.toReversed()) retryWhileInUseSync(() => renameSync(to, from));
    throw error;
  }
};

const removeEmptyFolders = (deepest: string, highest: string): void => {
  for (let folder = deepest; folder.startsWith(highest) && readdirSync(folder).length === 0; folder = dirname(folder)) {
    rmdirSync(folder);
  }
};
