import { fileOvertaken } from '../../common/channels/files.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { readModelFile, type ModelReading } from '../../formats/modelFile/readModelFile.ts';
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
  /**
   * Somebody removed it, its disk is gone, or another program has left it broken. Closing the window would lose the
   * model. Without a file, `changedAt` is 0.
   */
  | { readonly kind: 'lost'; readonly changedAt: number; readonly message: string }
  /** Its disk doesn't answer, so nobody knows. */
  | { readonly kind: 'silent'; readonly changedAt?: undefined };

/** Whether a write failed because somebody else has written the file since it was last looked at. */
export const isOvertaken = (error: unknown): boolean => toPlainError(error).code === fileOvertaken;

/** Undefined when nothing has happened to the file. */
export const findOutsideChange: Thunk<Promise<OutsideChange | undefined>> = async function findOutsideChangeAction(
  dispatch,
  getState,
) {
  const { path, session } = getState().openFile;
  if (path === undefined) return undefined;

  const change = await dispatch(compareWithFile(path));
  const { openFile } = getState();
  const isLost = change?.kind === 'lost';
  const isOpenStill = openFile.session === session && openFile.path === path;
  if (isOpenStill && change?.kind !== 'silent' && Boolean(openFile.isFileLost) !== isLost) dispatch(fileLost(isLost));
  return change;
};

const compareWithFile = (path: string): Thunk<Promise<OutsideChange | undefined>> =>
  async function compareWithFileAction(dispatch, getState) {
    const { changedAt: known, ignoredChange, session } = getState().openFile;
    const answer = await dispatch(describeInTime(path));
    if (!answer) return { kind: 'silent' };
    const { file } = answer;
    // A command names the file of a new model before it writes it.
    if (!file && known === undefined) return undefined;
    if (!file) return { kind: 'lost', changedAt: 0, message: getText('MODAL_WINDOW___FILE_IS_GONE') };
    const { changedAt } = file;
    // Its path was chosen for what it was then. Somebody may have put a link there, to any file of this person.
    const { linksTo, changedAt: now } = getState().openFile;
    if (linksTo !== undefined && linksTo !== (await dispatch(findLink(path)))) return { kind: 'changed', changedAt };
    // Something else of this window may have written it, and the open model lacks that.
    if ([known, now].includes(changedAt) || (file.writer === 'thisWindow' && isWriting())) return undefined;
    if (changedAt === ignoredChange) return { kind: 'changed', changedAt };

    const reading = await dispatch(readWhenWritten(path));
    if (reading.kind === 'problem' && reading.isBroken)
      return { kind: 'lost', changedAt, message: getText('MODAL_WINDOW___FILE_IS_BROKEN') };
    if (!dispatch(hasSavedContent(reading))) return { kind: 'changed', changedAt };
    if (getState().openFile.session === session) dispatch(fileTouched(changedAt));
    return undefined;
  };

/** In milliseconds. */
const timeToWrite = 300;

/** Some programs write a file piece by piece. Until it stays as it is, nobody can say that it is broken. */
const readWhenWritten = (path: string): Thunk<Promise<ModelReading>> =>
  async function readWhenWrittenAction(dispatch, getState, { host }) {
    const read = () => host.main.request('files:readText', { path }).catch(() => undefined);
    const text = await read();
    if (text === undefined) return { kind: 'problem', message: getText('MODAL_WINDOW___ERROR_UNREADABLE_FILE') };
    const reading = readModelFile(text, getState().targets);
    if (reading.kind !== 'problem' || !reading.isBroken) return reading;
    await new Promise<void>((resolve) => setTimeout(resolve, timeToWrite));
    return (await read()) === text ? reading : dispatch(readWhenWritten(path));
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
const hasSavedContent = (reading: ModelReading): Thunk<boolean> =>
  function hasSavedContentAction(dispatch, getState) {
    const { saved: document, fileId } = getState().openFile;
    return (
      document !== undefined && reading.kind === 'document' && dispatch(areSavedAlike({ document, fileId }, reading))
    );
  };

/** Tells of it once, whoever notices first. */
export const tellFileIsLost = (message: string): Thunk<Promise<void>> =>
  async function tellFileIsLostAction(dispatch, getState, { host }) {
    const { isLossTold, session } = getState().openFile;
    if (isLossTold) return;
    dispatch(lossTold());
    await host.beginUnasked?.();
    if (getState().openFile.session !== session) return;
    await dispatch(showMessageBox({ type: 'warning', title: getText('MODAL_WINDOW___UNSAVED_CHANGES'), message }));
  };
