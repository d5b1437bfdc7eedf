import { getDocument } from './document.ts';
import { isEdited, savedDocumentRewritten } from './openFile.ts';
import type { Thunk } from './store.ts';

/** For a change that is nobody's work: a model that had nothing to save has nothing to save after it either. */
export const keepingSaved = (change: Thunk): Thunk =>
  function keepingSavedAction(dispatch, getState) {
    const wasSaved = !isEdited(getState());
    dispatch(change);
    if (wasSaved) dispatch(savedDocumentRewritten(getDocument(getState())));
  };
