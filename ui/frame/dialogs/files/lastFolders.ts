/*
 * Remembers per category the folder that was used last, in the window's state for this run and as
 * a saved setting for the next. Dialogs read it before they open and write it after a choice.
 */
import { saveSetting } from '../../../store/savedSettings.ts';
import type { FileCategory } from '../../../store/options.ts';
import { createSlice } from '../../../store/slice.ts';
import type { Thunk } from '../../../store/store.ts';

type LastFolders = Readonly<Partial<Record<FileCategory, string>>>;

const settingsKey = 'lastFolders';

declare module '../../../store/state.ts' {
  interface WindowState {
    readonly lastFolders: LastFolders;
  }
}

const lastFolders = createSlice(
  'lastFolders',
  {},
  {
    // An unchanged folder gives back the same object, which rememberFolder relies on to skip
    // saving.
    folderUsed: (
      folders,
      { category, folder }: { readonly category: FileCategory; readonly folder: string },
    ): LastFolders => (folders[category] === folder ? folders : { ...folders, [category]: folder }),
  },
);

export const { folderUsed } = lastFolders.actions;

/** Where such a file was last in this run; else the folder that the options name; else that of the run before. */
export const getStartFolder = (category: FileCategory): Thunk<string | undefined> =>
  function getStartFolderAction(_dispatch, getState, { host }) {
    const { lastFolders: ofThisRun, options } = getState();
    const kept = host.start.settings[settingsKey] as LastFolders | undefined;
    // An empty path in the options counts as none, hence "||" and not "??".
    return ofThisRun[category] ?? (options.paths[category] || kept?.[category]);
  };

export const rememberFolder = ({
  category,
  folder,
}: {
  readonly category: FileCategory;
  readonly folder: string;
}): Thunk =>
  function rememberFolderAction(dispatch, getState, { host }) {
    // Has to be read before the dispatch, to be compared with the state after it.
    const before = getState().lastFolders;
    dispatch(folderUsed({ category, folder }));
    const after = getState().lastFolders;
    if (after === before) return;
    const kept = host.start.settings[settingsKey] as LastFolders | undefined;
    // Folders of this run win, and categories not used in it keep what was saved before.
    void dispatch(saveSetting(settingsKey, { ...kept, ...after }));
  };
