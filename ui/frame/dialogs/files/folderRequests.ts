/*
 * Puts the dialogs' questions about folders and typed paths to the host and turns the replies into
 * values that a dialog can act on. A typed text is resolved and looked up by checkTyped; when
 * saving, it goes on to checkNameToSave, which may ask the person about a link or a replacement.
 * Listing and creating a folder turn a failed request into a sentence, while a failure of the
 * other requests rejects the promise. An answer holds paths only: no file is written here.
 */
import type { FileDescription, Place } from '../../../../common/channels/files.ts';
import { getFileName, isFileName } from '../../../../common/fileName.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Thunk } from '../../../store/store.ts';
import { showMessageBox } from '../messageBox.ts';
import type { FileDialogMode, FileFilter } from './chooseFiles.ts';
import { withUsualExtension, getParentFolder, joinPath, resolveTyped, type Separator } from './paths.ts';

/**
 * The path is the requested one even after a failure. The entries are empty then, so problem is
 * what tells an unreadable folder from an empty one.
 */
export interface Folder {
  readonly path: string;
  readonly entries: readonly FileDescription[];
  /** Why nothing can be shown of it. */
  readonly problem?: string;
}

/** If a folder is gone or can't be read, the answer says why, and the person can still go to others. */
export const readFolder = (path: string): Thunk<Promise<Folder>> =>
  async function readFolderAction(_dispatch, _getState, { host }) {
    try {
      // The await has to stay inside the try: if the request's promise were returned directly, its
      // rejection would bypass the catch.
      return { path, entries: await host.main.request('files:listFolder', { path }) };
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      return { path, entries: [], problem: getText('FILE_DIALOG___UNREADABLE_FOLDER', { reason }) };
    }
  };

export const readPlaces = (): Thunk<Promise<readonly Place[]>> =>
  function readPlacesAction(_dispatch, _getState, { host }) {
    return host.main.request('files:listPlaces');
  };

/** The new folder, or a sentence about why there is none. */
export const createFolder = ({
  folder,
  name,
}: {
  readonly folder: string;
  readonly name: string;
}): Thunk<Promise<Outcome>> =>
  async function createFolderAction(_dispatch, _getState, { host }) {
    const path = joinPath(folder, name, host.start.pathSeparator);
    if (!isNameAllowed(path, host.start.pathSeparator)) return problem(getText('FILE_DIALOG___INVALID_NAME'));
    // Whatever has this name stops the creation, a file as much as a folder.
    if (await host.main.request('files:describe', { path })) return problem(getText('FILE_DIALOG___FOLDER_EXISTS'));
    // The name can be taken after the lookup, or the system can refuse, so a failure here becomes
    // a problem too.
    try {
      await host.main.request('files:createFolder', { path });
      return { kind: 'folder', path };
    } catch (error) {
      return problem(error instanceof Error ? error.message : String(error));
    }
  };

/** Where a typed text leads: to an answer, into a folder, or to a sentence about what is wrong with it. */
export type Outcome =
  | { readonly kind: 'answer'; readonly paths: readonly string[] }
  | { readonly kind: 'folder'; readonly path: string }
  | { readonly kind: 'problem'; readonly message: string }
  | { readonly kind: 'nothing' };

const problem = (message: string): Outcome => ({ kind: 'problem', message });

/**
 * The filter and takesExisting only matter when saving, takesNew only when a folder is asked for.
 */
interface Typed {
  readonly text: string;
  readonly folder: string;
  readonly mode: FileDialogMode;
  readonly filter?: FileFilter | undefined;
  readonly takesExisting?: boolean | undefined;
  readonly takesNew?: boolean | undefined;
}

export const checkTyped = (typed: Typed): Thunk<Promise<Outcome>> =>
  async function checkTypedAction(dispatch, _getState, { host }) {
    const { text, folder, mode, filter, takesExisting = false, takesNew } = typed;
    const { homeFolder, pathSeparator } = host.start;
    // Outer spaces go first, otherwise " ~/models" would not be seen as starting from the home
    // folder.
    const path = resolveTyped({ text: text.trim(), folder, homeFolder, separator: pathSeparator });
    const found = await host.main.request('files:describe', { path });
    // Comes before the extension is added: when saving, "models" leads into an existing folder
    // models and does not become "models.json".
    if (found?.isFolder)
      return mode === 'folder' ? { kind: 'answer', paths: [found.path] } : { kind: 'folder', path: found.path };
    if (mode === 'save')
      return dispatch(checkNameToSave(withUsualExtension(path, filter?.extensions[0]), takesExisting));

    // Nothing was found that could give a path, so the resolved one is returned, and creating it
    // is left to the caller.
    if (!found && mode === 'folder' && takesNew) return { kind: 'answer', paths: [path] };
    // Folders have been dealt with above, so what is found here is a file, which is no answer
    // where a folder is asked for.
    return found && mode !== 'folder'
      ? { kind: 'answer', paths: [found.path] }
      : problem(getText('FILE_DIALOG___MISSING', { name: getFileName(path) }));
  };

/**
 * The checks that need no answer from the person come first, so nobody is asked about a name that
 * would be refused anyway. At most one question follows, either about the link or about replacing.
 */
const checkNameToSave = (path: string, takesExisting: boolean): Thunk<Promise<Outcome>> =>
  async function checkNameToSaveAction(dispatch, _getState, { host }) {
    if (!isNameAllowed(path, host.start.pathSeparator)) return problem(getText('FILE_DIALOG___INVALID_NAME'));
    const folder = getParentFolder(path, host.start.pathSeparator);
    // Without a parent there is nothing to look up, and the branch below names the whole path
    // instead.
    const foundFolder = folder && (await host.main.request('files:describe', { path: folder }));
    if (!foundFolder || !foundFolder.isFolder) {
      return problem(getText('FILE_DIALOG___MISSING_FOLDER', { name: folder ?? path }));
    }
    const found = await host.main.request('files:describe', { path });
    // Looked at again because the extension may have changed the name: "shop" was not found, but
    // "shop.json" can be a folder.
    if (found?.isFolder) return { kind: 'folder', path: found.path };
    // A link may stand in a stranger's folder, so that even a suggested name would lead to any file of this person.
    const target = await host.main.request('files:followLink', { path });
    // A link whose target does not exist leaves found undefined, so the question then speaks of a
    // new file and not of a replaced one.
    if (target !== undefined && !(await dispatch(askToFollow({ path, target, isThere: found !== undefined }))))
      return { kind: 'nothing' };
    // Built on the folder as it was found, so "../script" typed in models comes back without the
    // "..".
    if (!found)
      return { kind: 'answer', paths: [joinPath(foundFolder.path, getFileName(path), host.start.pathSeparator)] };

    // The order saves questions: whoever has agreed to follow the link is not asked again, and
    // with takesExisting the caller does the asking.
    const isTaken = takesExisting || target !== undefined || (await dispatch(askToReplace(found.name)));
    return isTaken ? { kind: 'answer', paths: [found.path] } : { kind: 'nothing' };
  };

/** Of a name with a colon, Windows would only say that something is missing. Other systems take nearly every name. */
const isNameAllowed = (path: string, separator: Separator): boolean =>
  separator === '/' || isFileName(getFileName(path));

interface FollowedLink {
  readonly path: string;
  readonly target: string;
  /** Whether there is something that would be replaced. */
  readonly isThere: boolean;
}

const askToFollow = ({ path, target, isThere }: FollowedLink): Thunk<Promise<boolean>> =>
  async function askToFollowAction(dispatch) {
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        isDestructive: true,
        title: getText('FILE_DIALOG___LINK_TITLE', { name: getFileName(path) }),
        message: getText(isThere ? 'FILE_DIALOG___LINK_REPLACES' : 'FILE_DIALOG___LINK_CREATES', { target }),
        buttons: {
          follow: getText(isThere ? 'FILE_DIALOG___REPLACE' : 'MODAL_WINDOW___SAVE'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // Only the follow button agrees. Whatever else the box returns counts as a refusal, and the
    // save ends with "nothing".
    return choice === 'follow';
  };

export const askToReplace = (name: string): Thunk<Promise<boolean>> =>
  async function askToReplaceAction(dispatch) {
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        isDestructive: true,
        title: getText('FILE_DIALOG___REPLACE_TITLE', { name }),
        message: getText('FILE_DIALOG___REPLACE_MESSAGE'),
        buttons: {
          replace: getText('FILE_DIALOG___REPLACE'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    return choice === 'replace';
  };
