import { getParentFolder } from '../frame/dialogs/files/paths.ts';
import type { RecentFileEntry } from '../lifecycle/recent/recentFiles.ts';

export interface RecentPlace {
  readonly folder: string;
  /** How many of the recent models lie there. */
  readonly count: number;
}

/** The folders of the recent models, the one that was used last first. */
export const listPlaces = (files: readonly RecentFileEntry[]): readonly RecentPlace[] => {
  const folders = files.flatMap(
    ({ filePath: path }) => (path && getParentFolder(path, path.includes('/') ? '/' : '\\')) || [],
  );
  return [...Map.groupBy(folders, (folder) => folder)].map(([folder, { length }]) => ({ folder, count: length }));
};
