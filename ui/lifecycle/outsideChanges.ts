import type {} from '../../common/channels/files.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { fileLost, fileTouched } from '../store/openFile.ts';
import type { Thunk } from '../store/store.ts';
import { areSavedAlike } from './saving/printToSave.ts';

/**
 * Finds out when somebody else changed the open model's file since it was read or written here: a colleague, an editor,
 * a tool that merges versions. Undefined when nobody did. A file that is gone is noted, too, since closing the window
 * would lose the model.
 */
export const findOutsideChange: Thunk<Promise<number | undefined>> = async function findOutsideChangeAction(
  dispatch,
  getState,
  { host },
) {
  const { path, changedAt: known, ignoredChange, session } = getState().openFile;
  if (path === undefined) return undefined;

  // If the disk doesn't answer, the write that follows reports that.
  const answer = await host.main.request('files:describe', { path }).then(
    (description) => ({ file: description }),
    () => undefined,
  );
  if (!answer) return undefined;
  const { file } = answer;
  const { openFile } = getState();
  const isOpenStill = openFile.session === session && openFile.path === path;
  if (isOpenStill && Boolean(openFile.isFileLost) !== !file) dispatch(fileLost(!file));
  if (!file || file.writer === 'thisWindow' || file.changedAt === known) return undefined;
  if (file.changedAt === ignoredChange || !(await dispatch(hasSavedContent(path)))) return file.changedAt;
  if (getState().openFile.session === session) dispatch(fileTouched(file.changedAt));
  return undefined;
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
