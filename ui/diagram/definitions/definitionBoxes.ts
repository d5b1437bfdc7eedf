import { findPlaces } from '../../editing/diagramViews/findPlaces.ts';
import { showDefinitionsAsEntities, withReferencesAsLinks } from '../../../diagrams/definitions/asEntities.ts';
import { placeDefinitions } from '../../../diagrams/definitions/placeDefinitions.ts';
import { indexById } from '../../../model/indexById.ts';
import { getDiagramSource } from '../../editing/diagramViews/diagramSource.ts';
import { resetLineShapes } from '../../editing/diagramViews/lineShapes.ts';
import { moveBoxes } from '../../editing/diagramViews/moveBoxes.ts';
import { onDefinitionsDiagram } from '../../editing/diagramViews/onDefinitionsDiagram.ts';
import { viewForgotten, wholeShown } from '../../editing/diagramViews/sight.ts';
import { keepingSaved } from '../../store/keepingSaved.ts';
import { changeLayout } from '../../store/layout.ts';
import { inLastStep, type Thunk } from '../../store/store.ts';

/**
 * Definitions come from many places, and get their boxes when the diagram is to show them. Boxes whose definitions are
 * gone are removed. That alone is nothing to save: the next visit would place them alike.
 */
export const addDefinitionBoxes: Thunk<Promise<void>> = async function addDefinitionBoxesAction(dispatch, getState) {
  const source = getDiagramSource(getState());
  const boxes = await placeDefinitions(source);
  if (getState().mainModel.id !== source.model.id) return;

  const addBoxes: Thunk = function addBoxesAction(dispatch, getState) {
    const { mainModel, layout } = getState();
    const added = boxes.filter(({ id }) => !indexById(layout.erd).has(id));
    const erd = [...layout.erd, ...added].filter(({ id }) => indexById(mainModel.collections).has(id));
    if (added.length > 0) dispatch(changeLayout(() => ({ ...layout, erd })));
    if (layout.erd.length === 0) dispatch(viewForgotten({ kind: 'definitions' }));
  };
  dispatch(inLastStep(keepingSaved(onDefinitionsDiagram(addBoxes))));
};

/** Places all boxes anew, so that related ones stand together, and shows the result whole. */
export const arrangeDefinitions: Thunk<Promise<void>> = async function arrangeDefinitionsAction(dispatch, getState) {
  const { model, layout, target } = showDefinitionsAsEntities(getDiagramSource(getState()));
  const links = withReferencesAsLinks(model);
  const arranged = await dispatch(findPlaces({ model: links, layout, target, boxes: layout.erd, containerIds: [] }));
  if (!arranged || getState().mainModel.id !== model.id) return;

  dispatch(
    onDefinitionsDiagram(function moveArrangedAction(dispatch) {
      dispatch(moveBoxes(arranged));
      dispatch(resetLineShapes(layout));
      dispatch(wholeShown({ kind: 'definitions' }));
    }),
  );
};
