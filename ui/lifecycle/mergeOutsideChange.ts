import type {} from '../../common/channels/files.ts';
import { getFileName } from '../../common/fileName.ts';
import type { LostItem } from '../../formats/modelFile/repairs/repairDocument.ts';
import { replaceModelId } from '../../formats/modelFile/writeModelFile.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { runHook } from '../frame/hook.ts';
import { getDocument } from '../store/document.ts';
import { historyDropped } from '../store/history.ts';
import { layoutChanged } from '../store/layout.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { autoSaveSuspended, documentSaved, type SavedFile } from '../store/openFile.ts';
import { selectionReset } from '../store/selection.ts';
import type { Thunk } from '../store/store.ts';
import { findFormerState } from './formerState.ts';
import { versionsMerged } from './hooks.ts';
import { readModel } from './opening/readModel.ts';
import { showLostItems } from './opening/showLostItems.ts';
import { areSavedAlike } from './saving/printToSave.ts';

/**
 * Lets the person make one model of the open one and of what somebody else has put into its file. Nothing is written
 * yet. Tells whether the window has both now.
 */
export const mergeOutsideChange: Thunk<Promise<boolean>> = async function mergeOutsideChangeAction(
  dispatch,
  getState,
  { host },
) {
  const { openFile } = getState();
  const { id: own } = getState().mainModel;
  const { path = '', saved: base, session } = openFile;
  const file = await host.main.request('files:describe', { path });
  const text = await host.main.request('files:readText', { path });
  const readAsOwn = (fileId: Id) =>
    dispatch(readModel({ name: path, text: fileId === own ? text : replaceModelId(text, fileId, own) }));
  // A copy has an id of its own there, and another window may have saved one in its place.
  const found = await readAsOwn(openFile.fileId ?? own);
  const foundId = found?.document.model.id;
  const theirs = foundId === undefined || foundId === own ? found : await readAsOwn(foundId);
  if (!theirs) return false;

  const former = await dispatch(findFormerState({ document: theirs.document, changedAt: file?.changedAt }));
  const versions = { left: getDocument(getState()), right: theirs.document, base: former ?? base, path };
  const merged = await dispatch(runHook(versionsMerged, versions))[0];
  if (!merged || getState().openFile.session !== session) return false;
  const { document, lost } = theirs;
  const read = { path, fileId: openFile.fileId, changedAt: file?.changedAt };
  dispatch(showMerged({ merged, document, lost, name: getFileName(path), file: read }));
  await dispatch(fitMergedBoxes(merged));
  return getState().openFile.session === session;
};

/** Otherwise the diagram would fit them while the model is being saved, and that would count as another edit. */
const fitMergedBoxes = ({ model, layout }: Document): Thunk<Promise<void>> =>
  async function fitMergedBoxesAction(dispatch, getState) {
    const { session } = getState().openFile;
    const { measureAhead } = await import('../editing/diagramViews/fitBoxes.ts');
    const fit = await dispatch(measureAhead(model, layout.expandCollections ?? [], new AbortController().signal));
    if (getState().openFile.session !== session) return;
    dispatch(fit);
    dispatch(historyDropped());
  };

interface MergedVersion {
  readonly merged: Document;
  /** What the others have. */
  readonly document: Document;
  /** What their file has, and the document hasn't. */
  readonly lost?: readonly LostItem[] | undefined;
  /** The name of their file. */
  readonly name: string;
  /** Where they have it. */
  readonly file: Omit<SavedFile, 'saved'>;
}

/** Puts what was made of both versions into the window. */
export const showMerged = ({ merged, document, lost, name, file }: MergedVersion): Thunk =>
  function mergeOthersChangesAction(dispatch, getState) {
    const { isAutoSaveSuspended = false, saved: base, beforeMerge = base } = getState().openFile;
    dispatch(modelReplaced({ model: merged.model }));
    dispatch(layoutChanged({ layout: merged.layout }));
    dispatch(selectionReset());
    // An undo to before the merge, and a save after that, would take away what somebody else has done.
    dispatch(historyDropped());
    const isAlike = dispatch(areSavedAlike({ document: merged }, { document }));
    dispatch(documentSaved({ ...file, saved: isAlike ? merged : document, beforeMerge }));
    // Nobody has saved yet.
    dispatch(autoSaveSuspended(isAutoSaveSuspended));
    void dispatch(showLostItems({ lost, file: name }));
  };
