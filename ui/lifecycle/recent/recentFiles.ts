import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

export interface RecentFileEntry {
  /** Null for a model that came from elsewhere: `modelSourceMeta` says from where. */
  readonly filePath: string | null;
  readonly modelSourceMeta?: unknown;
}

const settingsKey = 'recentFiles';

/** The models that were open last, the newest first. They last beyond a run, and all windows have the same. */
export const recentFiles = createSlice([] as readonly RecentFileEntry[], {
  recentFilesChanged: (_, entries: readonly RecentFileEntry[]): readonly RecentFileEntry[] => entries,
});

const { recentFilesChanged } = recentFiles.actions;

export const restoreRecentFiles = (kept: unknown): Thunk =>
  function restoreRecentFilesAction(dispatch) {
    if (Array.isArray(kept)) dispatch(recentFilesChanged(kept as readonly RecentFileEntry[]));
  };

export const addFilePathToRecentFiles = (filePath: string): Thunk =>
  function addFilePathToRecentFilesAction(dispatch, getState) {
    const others = getState().recentFiles.filter((entry) => entry.filePath !== filePath);
    dispatch(changeRecentFiles([{ filePath }, ...others]));
  };

/** For a file that isn't there any more. */
export const removeWrongPathFromRecentFiles = (filePath: string): Thunk =>
  function removeWrongPathFromRecentFilesAction(dispatch, getState) {
    dispatch(changeRecentFiles(getState().recentFiles.filter((entry) => entry.filePath !== filePath)));
  };

const changeRecentFiles = (entries: readonly RecentFileEntry[]): Thunk =>
  function changeRecentFilesAction(dispatch, _getState, { host }) {
    dispatch(recentFilesChanged(entries));
    void host.main.request('settings:set', { key: settingsKey, value: entries });
  };
