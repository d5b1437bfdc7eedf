import { findChanges } from '../../compare/delta/findChanges.ts';
import { writeDelta } from '../../formats/delta/writeDelta.ts';
import { emptyLayout } from '../../model/layout.ts';
import { arrangeNewObjects } from '../editing/diagramViews/arrangeNewObjects.ts';
import type { Thunk } from '../store/store.ts';
import { getShownFile } from './comparing.ts';
import { saveModelToFile } from './saveMergedModel.ts';

/** What has changed from the left model to the right one, as a model that gives the alter script. */
export const saveDeltaModel: Thunk<Promise<boolean>> = async function saveDeltaModelAction(dispatch, getState) {
  const { comparison } = getShownFile(getState()) ?? {};
  if (!comparison) return false;

  const { model } = writeDelta(findChanges(comparison, { ignoreOrder: true }));
  // In the size of what it shows.
  const document = await dispatch(arrangeNewObjects({ model, layout: emptyLayout }));
  return dispatch(saveModelToFile(document, 'delta'));
};
