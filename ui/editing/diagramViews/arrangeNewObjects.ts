import { placeNewObjects, type PlaceRequest } from '../../../diagrams/arrange/placeNewObjects.ts';
import { createBreather } from '../../../common/breathe.ts';
import { arrangeNewViews } from '../../../diagrams/arrange/arrangeNewViews.ts';
import type { Document } from '../../../model/document.ts';
import type { Model } from '../../../model/model.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { viewForgotten } from './sight.ts';

type NewObjects = Omit<PlaceRequest, 'document' | 'target' | 'options'>;

/** The document with a box for each object that has none, as this window would draw it. The open model stays as it is. */
export const arrangeNewObjects = (document: Document, given: NewObjects = {}): Thunk<Promise<Document>> =>
  function arrangeNewObjectsAction(_dispatch, getState) {
    const state = getState();
    const target = getTarget({ ...state, mainModel: document.model });
    return placeNewObjects({ document, target, options: state.options, ...given });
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
  function arrangeImportedViewsAction(_dispatch, getState) {
    const { alignEmptyEntities: alignEmpty } = getState().options.general;
    return arrangeNewViews({
      document,
      before,
      movedIds,
      target: getTarget(getState()),
      alignEmpty,
      breathe: createBreather(signal),
    });
  };

/** Lets the model's diagram show all that it has: at once if it is in front, otherwise when it gets there. */
export const showWholeDiagram: Thunk = function showWholeDiagramAction(dispatch) {
  dispatch(viewForgotten({}));
};
