/*
 * Aligns, spaces out, arranges and resizes the boxes of the diagram in front, and finds the new
 * paint order of rectangles. Several actions keep the layout from before their change and pass it
 * to later steps, which bring lines and neighbouring boxes into accord with the new places.
 * Automatic arrangement has two halves: `findArrangement` works out the places asynchronously, and
 * `moveArranged` writes them to the layout. Between the two the open model can change, so callers
 * compare its id before they write. Graph diagrams branch off early to functions that move nodes.
 */
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import {
  changeDecorativeSymbolRenderingOrder,
  getDecorativeSymbolsSettings,
} from '../../../diagrams/layout/annotations.ts';
import { setBoxOptions } from '../../../diagrams/layout/boxOptions.ts';
import { placeRectangles, type Arrangement } from '../../../diagrams/arrange/arrange.ts';
import { changeBoxes } from '../../../diagrams/layout/boxes.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import { createMeasure } from '../../../diagrams/scene/findSizes.ts';
import { getAllBoxesFromDbLevel, getContainerBoxes } from '../../../diagrams/layout/containers.ts';
import type { ErdBox, ErdLayout } from '../../../model/layout.ts';
import { alignBoxes, distributeBoxes, type AlignSide } from '../../../diagrams/layout/selectedBoxes.ts';
import { changeLayout } from '../../store/layout.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getSelectedBoxIds } from '../selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { arrangeGraphViewNodes, moveNodesLikeBoxes } from '../graphs/moveNodes.ts';
import { findPlaces } from './findPlaces.ts';
import { moveShapedLines, resetLineShapes } from './lineShapes.ts';
import { getFrames, keepApart, keepFramesApart } from './keepApart.ts';
import { moveBoxes } from './moveBoxes.ts';
import { arrangeNested } from './arrangeNested.ts';
import { getDiagramSource } from './diagramSource.ts';
import { viewForgotten, wholeShown } from './sight.ts';
import { isGround } from '../../../diagrams/layout/units.ts';

/** Puts the selected boxes in line with the one that the properties pane shows. */
export const alignSelectedBoxes = (side: AlignSide): Thunk =>
  function alignSelectedBoxesAction(dispatch, getState) {
    // The first part of the selected object's path is the id of the box that stays the reference.
    // With nothing selected it is an empty string.
    const [referenceId = ''] = getState().selection.selectedObject.path;
    dispatch(
      arrangeSelected((layout, diagram) => alignBoxes(layout, { side, referenceId, measures: erdConfig, ...diagram })),
    );
  };

/** Makes the gaps between the selected boxes equal. */
export const distributeSelectedBoxes = (direction: 'horizontally' | 'vertically'): Thunk =>
  function distributeSelectedBoxesAction(dispatch) {
    dispatch(arrangeSelected((layout, { diagramId }) => distributeBoxes(layout, direction, diagramId)));
  };

/**
 * Shared frame for aligning and distributing. The selection lives in its own part of the state, so
 * its ids are copied into the layout as `selectedCollections`, where `arrange` gets them. For a
 * graph, `arrange` runs without a diagram id on the layout that `moveNodesLikeBoxes` provides, and
 * the steps for lines and frames are left out.
 */
const arrangeSelected = (arrange: (layout: ErdLayout, diagram: { readonly diagramId?: Id }) => ErdLayout): Thunk =>
  function arrangeSelectedAction(dispatch, getState) {
    const selectedCollections = getSelectedBoxIds(getState().selection);
    const { diagramId } = getShownDiagram(getState());
    if (getShownDiagram(getState()).isGraph) {
      dispatch(moveNodesLikeBoxes((layout) => arrange({ ...layout, selectedCollections }, {})));
      return;
    }
    // Layout and frames have to be read before the change: the two steps after it need the old
    // places, which the state no longer holds by then.
    const { layout: before } = getState();
    const frames = getFrames(getState(), diagramId);
    dispatch(changeLayout((layout) => arrange({ ...layout, selectedCollections }, diagramId ? { diagramId } : {})));
    dispatch(moveShapedLines(before, diagramId));
    dispatch(keepFramesApart(frames, diagramId));
  };

/** Places all boxes of the diagram in front anew, so that related ones stand together, and shows the result whole. */
export const arrangeDiagram: Thunk<Promise<void>> = async function arrangeDiagramAction(dispatch, getState) {
  if (getShownDiagram(getState()).isGraph) return dispatch(arrangeGraphViewNodes);
  const source = getDiagramSource(getState());
  const { diagramId } = getShownDiagram(getState());
  // `findArrangement` gets the boxes and container ids of the same source and diagram, so both
  // describe one state even if the layout changes during the wait.
  const containerIds = getContainerBoxes(source.layout, diagramId).map(({ id }) => id);
  const arranged = await dispatch(findArrangement(getAllBoxesFromDbLevel(source.layout, diagramId), containerIds));

  // By now the person may have opened another model.
  if (!arranged || getState().mainModel.id !== source.model.id) return;
  // `diagramId` is the one from before the wait, so the result goes to the diagram it was worked
  // out for, even if another tab is in front by now.
  dispatch(moveArranged(arranged, diagramId));
  dispatch(wholeShown({ diagramId }));
};

/**
 * An arrangement together with the new areas of the ground boxes, which are worked out separately
 * from the others.
 */
export interface ArrangedDiagram extends Arrangement {
  readonly rectangles: readonly ErdBox[];
}

/** Nothing when the person cancels. */
export const findArrangement = (
  all: readonly ErdBox[],
  containerIds: readonly Id[],
): Thunk<Promise<ArrangedDiagram | undefined>> =>
  async function findArrangementAction(dispatch, getState) {
    const source = getDiagramSource(getState());
    const { model } = source;
    // Ground boxes take no part in the search for places. They are split off here, and
    // `placeRectangles` derives their areas afterwards from the old boxes and the finished
    // arrangement. If the search gives undefined, that is passed on and no rectangles are
    // computed.
    const boxes = all.filter((box) => !isGround(model, box));
    const rectangles = all.filter((box) => isGround(model, box));
    const arranged = await dispatch(findPlaces({ ...source, boxes, containerIds }));
    return arranged && { ...arranged, rectangles: placeRectangles({ boxes, rectangles, arranged }) };
  };

/**
 * Writes an arrangement into the given diagram, or into the model's own diagram without an id.
 * `rectangles` is taken out, so `moveBoxes` gets just the plain arrangement.
 */
export const moveArranged = ({ rectangles, ...arranged }: ArrangedDiagram, diagramId: Id | undefined): Thunk =>
  function moveArrangedAction(dispatch, getState) {
    const { layout: before } = getState();
    // Rectangles get width and height besides their position, since their size may change to suit
    // the boxes in their new places.
    const areas = new Map(rectangles.map(({ id, x, y, width, height }) => [id, { x, y, width, height }]));
    dispatch(changeLayout((layout) => changeBoxes(layout, areas, diagramId)));
    dispatch(moveBoxes(arranged, diagramId));
    // The old layout is needed here, after both moves, to reset the line shapes. Forgetting the
    // view comes last, when the boxes already have their new places.
    dispatch(resetLineShapes(before, diagramId));
    dispatch(viewForgotten({ diagramId }));
  };

/** Lets the selected boxes, or all boxes of the diagram in front, take the size of their content again. */
export const fitBoxesToContent = (which: 'all' | 'selected'): Thunk =>
  function fitBoxesToContentAction(dispatch, getState) {
    const { layout, selection } = getState();
    const { diagramId } = getShownDiagram(getState());
    const ids =
      which === 'all' ? getAllBoxesFromDbLevel(layout, diagramId).map(({ id }) => id) : getSelectedBoxIds(selection);
    // Boxes without an entry in the layout's options are left out here, so they get no new entry.
    // They are still measured below, as that step uses `ids`.
    const sized = ids.filter((id) => indexById(layout.options).has(id));

    dispatch(changeLayout((now) => setBoxOptions(now, sized, { autoWidth: true, autoHeight: true })));
    // The state is read again on purpose: the automatic sizes were written just above, and
    // `layout` from the start of the action doesn't have them.
    const measure = createMeasure(getDiagramContent(getDiagramSource(getState()), diagramId), 'none');
    // A box that can't be measured gets an empty change and so keeps its size.
    dispatch(changeLayout((now) => changeBoxes(now, new Map(ids.map((id) => [id, measure(id) ?? {}])), diagramId)));
    // Trees are laid out once the sizes are final. `keepApart` follows and gets the layout from
    // the very start, so it covers both the new sizes and the moved trees.
    dispatch(arrangeNested(ids));
    dispatch(keepApart(layout));
  };

/** Paints the selected rectangle in front of the next one, or behind the one before. Notes between them don't count. */
export const moveRectangle = (direction: 'forward' | 'backward'): Thunk =>
  function moveRectangleAction(dispatch, getState) {
    const move = findRectangleMove(getState(), direction);
    dispatch(changeLayout((dbLevel) => changeDecorativeSymbolRenderingOrder({ dbLevel, ...move })));
  };

/** The new index is -1 when there is no other rectangle to pass. */
export const findRectangleMove = (state: WindowState, direction: 'forward' | 'backward') => {
  const { mainModel, layout, selection } = state;
  const { diagramId } = getShownDiagram(state);
  const diagram = diagramId ? ({ diagramType: 'diagramView', diagramId } as const) : ({ diagramType: 'erd' } as const);
  const order = getDecorativeSymbolsSettings(layout, diagram);
  const isRectangle = (box: { readonly id: Id }): boolean => isGround(mainModel, box);
  const currentIndex = order.findIndex(({ id }) => id === selection.selectedObject.path[0]);
  // Searches for the nearest rectangle and skips what lies between. In the order rectangle, note,
  // rectangle, going forward from index 0 gives 2, and going backward from index 2 looks through
  // the first two and gives 0. `Math.max` matters when the selected object isn't in the order: -1
  // as the end of `slice` would keep all but the last item, whereas 0 leaves nothing to find.
  const newIndex =
    direction === 'forward'
      ? order.findIndex((box, index) => index > currentIndex && isRectangle(box))
      : order.slice(0, Math.max(0, currentIndex)).findLastIndex(isRectangle);

  return { ...diagram, currentIndex, newIndex };
};
