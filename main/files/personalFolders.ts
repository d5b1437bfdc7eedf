/*
 * Asks the system where the folders are, and falls back to the usual path for each one that it
 * doesn't name. Windows answers through its registry and Linux through a settings file; each text
 * goes to its own parser, and both parsers return only what they have found.
 */
import { exec } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Place } from '../../common/channels/files.ts';
import { pickBy } from '../../common/records.ts';

/**
 * Finds the folders of the person's documents. On a German Linux, or with OneDrive, they have other paths than the
 * usual ones.
 */
export const findPersonalFolders = async (): Promise<readonly Place[]> => {
  const home = homedir();
  // Any failure, such as a missing settings file, counts as an empty answer, so the search itself
  // doesn't fail because of it.
  const known = await askSystem(home).catch(() => ({}) as PersonalFolders);
  return names.map((name) => ({ name, path: known[name] ?? join(home, name) }));
};

/**
 * These serve as names in the result, as keys of the parsed folders and as the folder names of the
 * fallback, in this order.
 */
const names = ['Documents', 'Desktop', 'Downloads'] as const;
type PersonalFolders = Partial<Readonly<Record<(typeof names)[number], string>>>;

const askSystem = async (home: string): Promise<PersonalFolders> => {
  switch (process.platform) {
    case 'win32':
      return parseWindowsFolders((await promisify(exec)(askWindows, { windowsHide: true })).stdout, process.env);
    case 'linux': {
      // An empty variable counts as unset here, which ?? would not do.
      const settings = process.env['XDG_CONFIG_HOME'] || join(home, '.config');
      return parseLinuxFolders(await readFile(join(settings, 'user-dirs.dirs'), 'utf8'), home);
    }
    default:
      return {};
  }
};

/** In the default encoding of a console, "OneDrive - Müller" would be read incorrectly. */
const askWindows = String.raw`chcp 65001 >nul & reg query "HKCU\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders"`;

/** Parses lines such as `    Personal    REG_EXPAND_SZ    %USERPROFILE%\OneDrive\Documents`. */
export const parseWindowsFolders = (
  text: string,
  environment: Readonly<Record<string, string | undefined>>,
): PersonalFolders => {
  // The key becomes part of a pattern, so the braces of a GUID must come escaped. Spaces within a
  // path stay, those at its end are dropped. A variable that the environment lacks is left as it
  // is written, percent signs included.
  const pathOf = (key: string) =>
    new RegExp(`^\\s*${key}\\s+REG_\\w+\\s+(.*?)\\s*$`, 'm')
      .exec(text)?.[1]
      ?.replace(/%(\w+)%/g, (word, name: string) => environment[name] ?? word);
  return withoutUnknown({
    Documents: pathOf('Personal'),
    Desktop: pathOf('Desktop'),
    Downloads: pathOf('\\{374DE290-123F-4565-9164-39C4925E467B\\}'),
  });
};

/** Parses lines such as `XDG_DESKTOP_DIR="$HOME/Schreibtisch"`. */
export const parseLinuxFolders = (text: string, home: string): PersonalFolders => {
  // A commented line doesn't match, as only spaces may precede the key. The home folder is
  // inserted by a function, since a "$&" in a replacement string would have a special meaning.
  const pathOf = (key: string) =>
    new RegExp(`^\\s*XDG_${key}_DIR="(.+)"`, 'm').exec(text)?.[1]?.replace('$HOME', () => home);
  return withoutUnknown({
    Documents: pathOf('DOCUMENTS'),
    Desktop: pathOf('DESKTOP'),
    Downloads: pathOf('DOWNLOAD'),
  });
};

const withoutUnknown = (folders: Readonly<Record<string, string | undefined>>): PersonalFolders =>
  pickBy(folders, (path) => path !== undefined);
