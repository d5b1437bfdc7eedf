import type { ModelSourceMeta } from '../../common/git/modelSource.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import type { Document } from '../../model/document.ts';
import { isSameDocument } from './document.ts';
import { createSlice } from './slice.ts';
import type { WindowState } from './state.ts';

/** What is on disk of the open model. Whether it is changed follows from comparing: nobody has to note an edit. */
export interface OpenFileState {
  /** A new id for each model that is opened: work that was begun for the model before it is dropped. */
  readonly session: Id;
  /** Absent while the model has no file. */
  readonly path?: string | undefined;
  /** Where a model lives that is not a file on this computer. It has no path then. */
  readonly source?: ModelSourceMeta | undefined;
  /** The file that the path led to when the model was read or written; null for no link, absent where nobody looked. */
  readonly linksTo?: string | null | undefined;
  /** When the file was changed last that the open model continues: as it was read or written here. */
  readonly changedAt?: number | undefined;
  /**
   * The time of a change by somebody else that the person chose not to load. Saving still asks before it replaces that.
   */
  readonly ignoredChange?: number;
  /** The id that the model has in the file, where it is a copy of another file. */
  readonly fileId?: Id | undefined;
  /** What the file holds; absent where nothing holds it, as after an import. */
  readonly saved?: Document | undefined;
  /** What the file held before the first merge here. No undo leads back there, but an older copy of the file may. */
  readonly beforeMerge?: Document | undefined;
  /** Another program has removed the file, or its disk is gone: only this window has the model. */
  readonly isFileLost?: boolean;
  /** The person knows that, and that saving writes the file anew. */
  readonly isLossTold?: boolean;
  /** Tells whether a save came between. `saved` can't: it is also rewritten, as when marks arrive. */
  readonly saveCount?: number;
  /** The last backup, for the case that the application is killed, and its file. */
  readonly backup?: { readonly path: string; readonly document: Document } | undefined;
  /** The person has been told that no backup can be written. */
  readonly isBackupMissed?: boolean;
  /**
   * Until a person saves here, or switches auto save on beside this model, there are only backups: the file can't be
   * written, or auto save was switched on in another window, where nobody sees what is being tried out in this one.
   */
  readonly isAutoSaveSuspended?: boolean;
}

export type SavedFile = Pick<OpenFileState, 'path' | 'changedAt' | 'source' | 'fileId' | 'saved' | 'beforeMerge'>;

declare module './state.ts' {
  interface WindowState {
    readonly openFile: OpenFileState;
  }
}

const openFile = createSlice(
  'openFile',
  { session: getNewGuid() },
  {
    fileOpened: (_, file: Omit<OpenFileState, 'session'>): OpenFileState => ({ session: getNewGuid(), ...file }),
    documentSaved: (state, file: SavedFile): OpenFileState => ({
      ...omit(state, ['isAutoSaveSuspended', 'isFileLost', 'isLossTold', 'source', 'changedAt']),
      ...file,
      saveCount: (state.saveCount ?? 0) + 1,
    }),
    linkNoted: (state, linksTo: string | null): OpenFileState => ({ ...state, linksTo }),
    outsideChangeIgnored: (state, ignoredChange: number): OpenFileState => ({ ...state, ignoredChange }),
    /** The file was written anew with the content that it had, as when git switches to another branch and back. */
    fileTouched: (state, changedAt: number): OpenFileState => ({ ...state, changedAt }),
    fileLost: (state, isFileLost: boolean): OpenFileState => ({ ...state, isFileLost, isLossTold: false }),
    lossTold: (state): OpenFileState => ({ ...state, isLossTold: true }),
    /** The saved document was rewritten in memory, and still stands for the same file. */
    savedDocumentRewritten: (state, saved: Document): OpenFileState => ({ ...state, saved }),
    autoSaveSuspended: (state, isAutoSaveSuspended: boolean): OpenFileState => ({ ...state, isAutoSaveSuspended }),
    backupMissed: (state): OpenFileState => ({ ...state, isBackupMissed: true }),
    backupChanged: (state, backup: OpenFileState['backup']): OpenFileState => ({
      ...omit(state, ['isBackupMissed']),
      backup,
    }),
  },
);

export const {
  autoSaveSuspended,
  backupChanged,
  backupMissed,
  documentSaved,
  fileLost,
  fileOpened,
  fileTouched,
  linkNoted,
  lossTold,
  outsideChangeIgnored,
  savedDocumentRewritten,
} = openFile.actions;

type State = Pick<WindowState, 'mainModel' | 'layout' | 'openFile'>;

/** Whether there is work that no file holds. */
export const isModelChanged = (state: State): boolean =>
  isEdited(state) || (state.mainModel.id !== '' && state.openFile.isFileLost === true);

/** The model is another one than was read or written last, wherever that is now. */
export const isEdited = ({ mainModel: model, layout, openFile: { saved } }: State): boolean =>
  model.id !== '' && !(saved && isSameDocument({ model, layout }, saved));

/** No other model was opened between the two states, and nothing was saved. */
export const isSameFile = (one: OpenFileState, other: OpenFileState): boolean =>
  one.session === other.session && one.saveCount === other.saveCount;
