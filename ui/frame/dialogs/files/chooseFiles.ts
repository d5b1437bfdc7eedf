import type { FileCategory } from '../../../store/options.ts';
import type { Thunk } from '../../../store/store.ts';
import { defineDialog, openDialog } from '../dialogs.ts';
import { getStartFolder, rememberFolder } from './lastFolders.ts';
import { getParentFolder } from './paths.ts';

export interface FileChoice {
  /** What the dialog is for, in the person's words: "Open data model". */
  readonly title?: string;
  /** The text on the button that ends the dialog: "Import". */
  readonly action?: string;
  /** Comes before the folder that files of this category came from last. */
  readonly startFolder?: string | undefined;
  readonly category?: FileCategory;
  /** The first one holds at first. All files are shown when there is none. */
  readonly filters?: readonly FileFilter[];
  /** A typed folder need not exist: the caller creates it. */
  readonly takesNew?: boolean;
}

export interface FileFilter {
  readonly name: string;
  /** Extensions without a dot: "json", "qzv.json". */
  readonly extensions: readonly string[];
}

export interface FileToSave extends FileChoice {
  /** Suggested. Without an extension it gets that of the filter. */
  readonly fileName?: string;
  /** An existing file is taken unasked: the caller asks what is to become of it. */
  readonly takesExisting?: boolean;
}

export type FileDialogMode = 'file' | 'files' | 'folder' | 'save';

export interface FileDialogRequest extends FileToSave {
  readonly mode: FileDialogMode;
  readonly startFolder: string;
}

export const fileDialog = defineDialog<FileDialogRequest, readonly string[]>('fileDialog');

/** Asks for a file to open. Returns its whole path, or undefined when the person cancels, like the functions below. */
export const chooseFileToOpen = (choice: FileChoice = {}): Thunk<Promise<string | undefined>> =>
  async function chooseFileToOpenAction(dispatch) {
    return (await dispatch(choosePaths('file', choice)))?.[0];
  };

export const chooseFilesToOpen = (choice: FileChoice = {}): Thunk<Promise<readonly string[] | undefined>> =>
  function chooseFilesToOpenAction(dispatch) {
    return dispatch(choosePaths('files', choice));
  };

export const chooseFolder = (choice: FileChoice = {}): Thunk<Promise<string | undefined>> =>
  async function chooseFolderAction(dispatch) {
    return (await dispatch(choosePaths('folder', choice)))?.[0];
  };

/** The person has agreed already to replace a file that is there, unless the dialog takes those unasked. */
export const chooseFileToSave = (choice: FileToSave = {}): Thunk<Promise<string | undefined>> =>
  async function chooseFileToSaveAction(dispatch) {
    return (await dispatch(choosePaths('save', choice)))?.[0];
  };

const choosePaths = (mode: FileDialogMode, choice: FileToSave): Thunk<Promise<readonly string[] | undefined>> =>
  async function choosePathsAction(dispatch, getState, { host }) {
    const { category } = choice;
    const { homeFolder, pathSeparator } = host.start;
    const { path } = getState().openFile;
    const besideModel = path === undefined ? undefined : getParentFolder(path, pathSeparator);
    const startFolder =
      choice.startFolder ?? (category && dispatch(getStartFolder(category))) ?? besideModel ?? homeFolder;

    const paths = await dispatch(openDialog(fileDialog, { ...choice, mode, startFolder }));
    const [first] = paths ?? [];
    const folder = first && (mode === 'folder' ? first : getParentFolder(first, pathSeparator));
    if (category && folder) dispatch(rememberFolder({ category, folder }));
    return paths;
  };
