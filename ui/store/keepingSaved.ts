import { getDocument } from './document.ts';
import { isEdited, savedDocumentRewritten } from './openFile.ts';
import type { Thunk } from './store.ts';

/** Runs a change that no person has made: a model without unsaved changes still has none afterwards. */
export const keepingSaved = (change: Thunk): Thunk =>
  function keepingSavedAction(dispatch, getState) {
    const wasSaved = !isEdited(getState());
    dispatch(change);
    if (wasSaved) dispatch(savedDocumentRewritten(getDocument(getState())));
  };
