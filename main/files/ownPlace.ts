import { lstatSync, mkdirSync, rmSync, type Stats } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';

/**
 * Prepares the place for a file that the application names itself, below a folder that a person has chosen. Links are
 * followed for what the person has chosen, and for nothing else: a stranger's repository may have one there that leads
 * to any file of this person.
 */
export const prepareOwnPlace = (chosenFolder: string, path: string): void => {
  const steps = relative(resolve(chosenFolder), resolve(path)).split(sep);
  if (steps[0] === '..') throw new Error(`The path "${path}" leads out of its folder.`);

  for (let depth = 1; depth < steps.length; depth++)
    lookAtOwnPlace(join(chosenFolder, ...steps.slice(0, depth)), 'folder');
  mkdirSync(dirname(path), { recursive: true });
  if (lookAtOwnPlace(path, 'file')?.isSymbolicLink()) rmSync(path);
};

/**
 * The path of a file for which a person has typed the name. Where its ending was added, that is the name of another
 * file, so a link there counts for nothing.
 */
export const completePath = (typed: string, ending: string): string => {
  const path = typed + ending;
  if (ending) prepareOwnPlace(dirname(path), path);
  return path;
};

/**
 * Finds what is in such a place, and throws if that is in the way. A link may be replaced by a file, but never used as a
 * folder.
 */
export const lookAtOwnPlace = (path: string, wanted: 'file' | 'folder'): Stats | undefined => {
  const present = lstatSync(path, { throwIfNoEntry: false });
  const fits = wanted === 'folder' ? present?.isDirectory() : present?.isFile() || present?.isSymbolicLink();
  if (present && !fits) throw createBlockedError(path, present.isSymbolicLink());
  return present;
};

export const createBlockedError = (path: string, isLink = false): Error =>
  new Error(`"${path}" is in the way${isLink ? ', since it is a link' : ''}. Move it, or choose another folder.`);
