import { placeNewObjects, type PlaceRequest } from '../../../diagrams/arrange/placeNewObjects.ts';
import { createBreather } from '../../../common/breathe.ts';
import { arrangeNewViews } from '../../../diagrams/arrange/arrangeNewViews.ts';
import type { Document } from '../../../model/document.ts';
import type { Model } from '../../../model/model.ts';
import { measureDiagramPane } from '../../frame/panes/panes.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { viewForgotten } from './sight.ts';

type NewObjects = Omit<PlaceRequest, 'document' | 'target' | 'options'>;

/** The document with a box for each object that has none, as this window would draw it. The open model stays as it is. */
export const arrangeNewObjects = (document: Document, given: NewObjects = {}): Thunk<Promise<Document>> =>
  function arrangeNewObjectsAction(dispatch, getState) {
    const state = getState();
    const target = getTarget({ ...state, mainModel: document.model });
    return placeNewObjects({ document, target, options: state.options, pane: dispatch(measureDiagramPane), ...given });
  };

interface ImportedViews extends Pick<PlaceRequest, 'movedIds'> {
  readonly before: Model;
  readonly signal: AbortSignal;
}

/** The same for diagram views that came since the model was like `before`. */
export const arrangeImportedViews = (
  document: Document,
  { before, movedIds, signal }: ImportedViews,
): Thunk<Promise<Document>> =>
  function arrangeImportedViewsAction(dispatch, getState) {
    return arrangeNewViews({
      document,
      before,
      movedIds,
      target: getTarget(getState()),
      options: getState().options,
      pane: dispatch(measureDiagramPane),
      breathe: createBreather(signal),
    });
  };

/** Lets the model's diagram be seen as if it was just opened: at once if it is in front, otherwise when it gets there. */
export const showDiagramAnew: Thunk = function showDiagramAnewAction(dispatch) {
  dispatch(viewForgotten({}));
};
