import { printModelInChunks, type ModelToWrite } from '../../../formats/modelFile/writeModelFile.ts';
import { getConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { updateViews } from '../../../formats/mongoDb/pipeline/updateView.ts';
import type { Document } from '../../../model/document.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';

type DocumentToSave = Pick<ModelToWrite, 'document' | 'fileId'> & Partial<Pick<ModelToWrite, 'target'>>;

/**
 * The text of a model's file, in chunks. The open model keeps its target, also where the plugin is gone. By now, another
 * model may be open: then the target is given.
 */
export const printToSave = ({ document, fileId, target: given }: DocumentToSave): Thunk<readonly string[]> =>
  function printToSaveAction(_dispatch, getState, { host }) {
    const { mainModel, targets } = getState();
    const { id, appTarget } = document.model;
    const own = id === mainModel.id ? undefined : getConfigsByTarget(targets, appTarget);
    const target = given ?? own ?? getTarget(getState());
    const written = { ...document, model: updateViews({ target, model: document.model }) };
    return printModelInChunks({ document: written, target, applicationVersion: host.start.version, fileId });
  };

/** Whether both make the same file. */
export const areSavedAlike = (one: DocumentToSave, other: { readonly document: Document }): Thunk<boolean> =>
  function areSavedAlikeAction(dispatch) {
    return dispatch(printToSave(one)).join('') === dispatch(printToSave(other)).join('');
  };
