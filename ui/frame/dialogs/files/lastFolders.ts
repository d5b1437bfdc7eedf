import { createSlice } from '../../../store/slice.ts';
import type { Thunk } from '../../../store/store.ts';

/** What files are for. The dialog starts where the last file of the same kind was. */
export type FileCategory =
  | 'models'
  | 'documentation'
  | 'verificationReports'
  | 'reverseEngineering'
  | 'forwardEngineering';

export type LastFolders = Readonly<Partial<Record<FileCategory, string>>>;

const settingsKey = 'lastFolders';

declare module '../../../store/state.ts' {
  interface WindowState {
    readonly lastFolders: LastFolders;
  }
}

export const lastFolders = createSlice(
  'lastFolders',
  {},
  {
    folderUsed: (
      folders,
      { category, folder }: { readonly category: FileCategory; readonly folder: string },
    ): LastFolders => (folders[category] === folder ? folders : { ...folders, [category]: folder }),
  },
);

/** The folder of this run, else the one of the run before. */
export const getLastFolder = (category: FileCategory): Thunk<string | undefined> =>
  function getLastFolderAction(_dispatch, getState, { host }) {
    return (
      getState().lastFolders[category] ?? (host.start.settings[settingsKey] as LastFolders | undefined)?.[category]
    );
  };

export const rememberFolder = ({
  category,
  folder,
}: {
  readonly category: FileCategory;
  readonly folder: string;
}): Thunk =>
  function rememberFolderAction(dispatch, getState, { host }) {
    const before = getState().lastFolders;
    dispatch(lastFolders.actions.folderUsed({ category, folder }));
    const after = getState().lastFolders;
    if (after === before) return;
    const kept = host.start.settings[settingsKey] as LastFolders | undefined;
    void host.main.request('settings:set', { key: settingsKey, value: { ...kept, ...after } });
  };
