import { getFileName } from '../../../../common/fileName.ts';
export type Separator = '/' | '\\';

/** Nothing above a disk, a shared folder or the root: nobody can list what a computer shares. */
export const getParentFolder = (path: string, separator: Separator): string | undefined => {
  const whole = withoutEnd(path, separator);
  const end = whole.lastIndexOf(separator);
  if (whole === '' || end < 0 || (separator === '\\' && /^\\\\[^\\]*(\\[^\\]*)?$/.test(whole))) return undefined;
  const parent = whole.slice(0, end);
  return parent === '' || /^[A-Za-z]:$/.test(parent) ? `${parent}${separator}` : parent;
};

export const joinPath = (folder: string, name: string, separator: Separator): string =>
  `${withoutEnd(folder, separator)}${separator}${name}`;

export interface FolderStep {
  readonly name: string;
  readonly path: string;
}

/** Lists every folder on the way to this one, and itself last. */
export const getFolderTrail = (folder: string): readonly FolderStep[] => {
  const separator = folder.includes('\\') ? '\\' : '/';
  const parent = getParentFolder(folder, separator);
  const step = { name: getFileName(folder), path: folder };
  return parent === undefined || parent === folder ? [step] : [...getFolderTrail(parent), step];
};

/** What a person typed, as a path: whole, from the own folder on, or from the folder that is shown. */
export const resolveTyped = ({
  text: typed,
  folder,
  homeFolder,
  separator,
}: {
  readonly text: string;
  readonly folder: string;
  readonly homeFolder: string;
  readonly separator: Separator;
}): string => {
  // Windows takes both, but nobody else here does.
  const text = separator === '\\' ? typed.replaceAll('/', '\\') : typed;
  if (text === '~') return homeFolder;
  if (/^~[/\\]/.test(text)) return joinPath(homeFolder, text.slice(2), separator);
  const isWhole = separator === '/' ? text.startsWith('/') : /^([A-Za-z]:)?[/\\]/.test(text);
  return isWhole ? text : joinPath(folder, text, separator);
};

/** A path from the own folder on, as people write it: "~/models/shop.json". */
export const shortenHome = (path: string, homeFolder: string): string =>
  path === homeFolder || path.startsWith(`${homeFolder}/`) || path.startsWith(`${homeFolder}\\`)
    ? `~${path.slice(homeFolder.length)}`
    : path;

/** A name without any extension gets the usual one. What starts with a dot has none. */
export const withUsualExtension = (path: string, extension: string | undefined): string =>
  !extension || getFileName(path).lastIndexOf('.') > 0 ? path : `${path}.${extension}`;

/** Where somebody types "shop.json" in front of the ".json" that is there already, the second one is dropped. */
export const dropRepeatedExtension = (text: string, caret: number | null): string => {
  const typed = text.slice(0, caret ?? text.length);
  const rest = text.slice(caret ?? text.length);
  return rest.length > 1 && rest.startsWith('.') && typed.endsWith(rest) ? typed : text;
};

const withoutEnd = (path: string, separator: Separator): string =>
  path.endsWith(separator) ? path.slice(0, -1) : path;
