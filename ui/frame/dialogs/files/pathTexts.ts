import { getTargetText, type Wording } from '../../../../config/texts/getText.ts';

export type PathKind = 'file' | 'folder';

/** What an input for paths says while it shows none, or several. */
export const describePaths = (wording: Wording | undefined, kind: PathKind, count: number): string => {
  const isFolder = kind === 'folder';
  if (count === 0)
    return getTargetText(wording, isFolder ? 'FILE_INPUT__NO_FOLDER_SELECTED' : 'FILE_INPUT__NO_FILE_SELECTED');
  if (count === 1)
    return getTargetText(wording, isFolder ? 'FILE_INPUT__ONE_FOLDER_SELECTED' : 'FILE_INPUT__ONE_FILE_SELECTED');
  return getTargetText(wording, isFolder ? 'FILE_INPUT__MANY_FOLDERS_SELECTED' : 'FILE_INPUT__MANY_FILES_SELECTED', {
    count,
  });
};

/** A path as this system writes it. Models travel between systems. */
export const showPath = (path: string, separator: string): string => path.replace(/[\\/]/g, separator);
