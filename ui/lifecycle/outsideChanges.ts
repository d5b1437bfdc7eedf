import type {} from '../../common/channels/files.ts';
import { getText } from '../../config/texts/getText.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { fileLost, fileTouched, linkNoted, lossTold } from '../store/openFile.ts';
import type { Thunk } from '../store/store.ts';
import { describeInTime } from './describeInTime.ts';
import { isWriting } from './saving/writings.ts';
import { areSavedAlike } from './saving/printToSave.ts';

/**
 * What has become of the open model's file since it was read or written here. Whoever is about to write it says so
 * first.
 */
export type OutsideChange =
  /** A colleague, an editor or a tool that merges versions wrote it. */
  | { readonly kind: 'changed'; readonly changedAt: number }
  /** Somebody removed it, or its disk is gone. Closing the window would lose the model. */
  | { readonly kind: 'gone' }
  /** Its disk doesn't answer, so nobody knows. */
  | { readonly kind: 'silent' };

/** Undefined when nothing has happened to the file. */
export const findOutsideChange: Thunk<Promise<OutsideChange | undefined>> = async function findOutsideChangeAction(
  dispatch,
  getState,
) {
  const { path, changedAt: known, ignoredChange, session } = getState().openFile;
  if (path === undefined) return undefined;

  const answer = await dispatch(describeInTime(path));
  if (!answer) return { kind: 'silent' };
  const { file } = answer;
  const { openFile } = getState();
  const isOpenStill = openFile.session === session && openFile.path === path;
  if (isOpenStill && Boolean(openFile.isFileLost) !== !file) dispatch(fileLost(!file));
  // A command names the file of a new model before it writes it.
  if (!file) return known === undefined ? undefined : { kind: 'gone' };
  const { changedAt } = file;
  // Its path was chosen for what it was then. Somebody may have put a link there, to any file of this person.
  const { linksTo } = openFile;
  if (linksTo !== undefined && linksTo !== (await dispatch(findLink(path)))) return { kind: 'changed', changedAt };
  // Something else of this window may have written it, and the open model lacks that.
  if ([known, openFile.changedAt].includes(changedAt) || (file.writer === 'thisWindow' && isWriting()))
    return undefined;
  if (changedAt === ignoredChange || !(await dispatch(hasSavedContent(path)))) return { kind: 'changed', changedAt };
  if (getState().openFile.session === session) dispatch(fileTouched(changedAt));
  return undefined;
};

/** Remembers what the path of the open model is. */
export const noteLink: Thunk<Promise<void>> = async function noteLinkAction(dispatch, getState) {
  const { path, session, saveCount } = getState().openFile;
  if (path === undefined) return;
  const linksTo = await dispatch(findLink(path));
  const { openFile } = getState();
  if (openFile.session === session && openFile.path === path && openFile.saveCount === saveCount)
    dispatch(linkNoted(linksTo));
};

const findLink = (path: string): Thunk<Promise<string | null>> =>
  async function findLinkAction(_dispatch, _getState, { host }) {
    return (await host.main.request('files:followLink', { path })) ?? null;
  };

/** Where a write to the path goes, in a line for a question; nothing for what is no link. */
export const describeLink = (path: string): Thunk<Promise<readonly string[]>> =>
  async function describeLinkAction(dispatch) {
    const file = await dispatch(findLink(path));
    return file === null ? [] : [getText('MODAL_WINDOW___FILE_IS_LINK', { file })];
  };

/** A file that git has taken to another branch and back is newer, and still the same model. */
const hasSavedContent = (path: string): Thunk<Promise<boolean>> =>
  async function hasSavedContentAction(dispatch, getState, { host }) {
    const text = await host.main.request('files:readText', { path }).catch(() => '');
    const { targets, openFile } = getState();
    const { saved: document, fileId } = openFile;
    if (!document) return false;
    const reading = readModelFile(text, targets);
    return reading.kind === 'document' && dispatch(areSavedAlike({ document, fileId }, reading));
  };

/** Tells of it once, whoever notices first. */
export const tellFileIsGone: Thunk<Promise<void>> = async function tellFileIsGoneAction(dispatch, getState, { host }) {
  const { isLossTold, session } = getState().openFile;
  if (isLossTold) return;
  dispatch(lossTold());
  await host.beginUnasked?.();
  if (getState().openFile.session !== session) return;
  await dispatch(showFileIsGone);
};

const showFileIsGone = showMessageBox({
  type: 'warning',
  title: getText('MODAL_WINDOW___UNSAVED_CHANGES'),
  message: getText('MODAL_WINDOW___FILE_IS_GONE'),
});
