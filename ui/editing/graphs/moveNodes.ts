import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { PlacedItem } from '../../../diagrams/actions.ts';
import { describeGraph } from '../../../diagrams/graph/graph.ts';
import { getCompleteGraph, getNodeArea, moveGraphItems } from '../../../diagrams/graph/graphLayout.ts';
import { createGraphScene } from '../../../diagrams/graph/graphScene.ts';
import { changeBoxes } from '../../../diagrams/layout/boxes.ts';
import { fixChangedSides } from '../../../diagrams/layout/boxOptions.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { ErdLayout, Rectangle } from '../../../model/layout.ts';
import { mergeById } from '../../../model/layoutLists.ts';
import { withChanges } from '../../../model/objects.ts';
import { getDocument } from '../../store/document.ts';
import { findPlaces } from '../diagramViews/findPlaces.ts';
import { keepingSaved } from '../../store/keepingSaved.ts';
import { changeLayout } from '../../store/layout.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { inLastStep, type Thunk } from '../../store/store.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { getDiagramSource } from '../diagramViews/diagramSource.ts';
import { autoExpandEntities } from '../diagramViews/fitBoxes.ts';
import { wholeShown } from '../diagramViews/sight.ts';
import { editGraph } from './editGraph.ts';

export interface NodeMove {
  /** The places of nodes, annotations and containers. */
  readonly places: readonly PlacedItem[];
  /** Items that were dropped on a container in which they don't lie yet. */
  readonly drop?: { readonly ids: readonly Id[]; readonly bucketId: Id } | undefined;
}

export const moveGraphViewNodes = ({ places, drop }: NodeMove, diagramId?: Id): Thunk =>
  function moveGraphViewNodesAction(dispatch, getState) {
    dispatch(editGraph(diagramId, (graph) => moveGraphItems(graph, places)));
    if (drop) dispatch(changeContainer(drop));

    // Graphs draw containers around their members in any case. This keeps the place of one that loses its last member.
    const source = getDiagramSource(getState());
    if (!source.model.buckets?.length) return;
    const { containers } = createGraphScene(describeGraph(source, getDiagramContent(source, diagramId), diagramId));
    const areas = new Map(containers.map((container) => [container.id, roundArea(container)]));
    dispatch(editGraph(diagramId, (graph) => withChanges(graph, { buckets: mergeById(graph.buckets, areas) })));
  };

const roundArea = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
});

/**
 * Stores where the forces have moved the nodes, as part of the step that set them in motion. If that was merely opening
 * the model, it is no edit.
 */
export const storeNodesMovedByForces = (places: readonly PlacedItem[], diagramId?: Id): Thunk =>
  inLastStep(function storeNodesMovedByForcesAction(dispatch, getState) {
    const move = moveGraphViewNodes({ places }, diagramId);
    dispatch(getState().history.undoable.length === 0 ? keepingSaved(move) : move);
  });

/** An annotation has one size, and a place of its own in the graph. */
export const resizeInGraph = ({ id, x, y, width, height }: Rectangle & { readonly id: Id }, diagramId?: Id): Thunk =>
  function resizeInGraphAction(dispatch, getState) {
    const former = indexById(getAllBoxesFromDbLevel(getState().layout, diagramId)).get(id);
    const size = { width, height };
    dispatch(
      changeLayout((layout) =>
        fixChangedSides(changeBoxes(layout, new Map([[id, size]]), diagramId), id, former, size),
      ),
    );
    dispatch(autoExpandEntities([id]));
    dispatch(moveGraphViewNodes({ places: [{ id, x, y }] }, diagramId));
  };

/** Lets an operation on the boxes of a diagram work on the nodes of the graph in front: aligning, spacing. */
export const moveNodesLikeBoxes = (move: (layout: ErdLayout) => ErdLayout): Thunk =>
  function moveNodesLikeBoxesAction(dispatch, getState) {
    const { diagramId } = getShownDiagram(getState());
    const erd = getCompleteGraph({ ...getDocument(getState()), diagramId }).erd.map((node) => ({
      id: node.id,
      ...getNodeArea(node),
    }));
    const moved = move({ erd, buckets: [], decorativeSymbols: [] }).erd.filter(
      (box) => box !== indexById(erd).get(box.id),
    );
    const places = moved.map(({ id, x, y, width }) => ({
      id,
      x: Math.min(x, erdConfig.width - width),
      y: Math.min(y, erdConfig.height - width),
    }));
    dispatch(moveGraphViewNodes({ places }, diagramId));
  };

/** Places all nodes of the graph in front anew, each with room for its lines around it. Forces go on from there. */
export const arrangeGraphViewNodes: Thunk<Promise<void>> = async function arrangeGraphViewNodesAction(
  dispatch,
  getState,
) {
  const { model, layout, target } = getDiagramSource(getState());
  const { diagramId } = getShownDiagram(getState());
  const { erd, buckets } = getCompleteGraph({ model, layout, diagramId });
  const boxes = erd.map((node) => ({
    ...node,
    width: 2 * getNodeArea(node).width,
    height: 2 * getNodeArea(node).width,
  }));
  const containerIds = buckets.map(({ id }) => id);
  const arranged = await dispatch(findPlaces({ model, layout, target, boxes, containerIds }));

  // By now the person may have opened another model.
  if (!arranged || getState().mainModel.id !== model.id) return;
  dispatch(moveGraphViewNodes({ places: [...arranged.boxes, ...arranged.containers] }, diagramId));
  dispatch(wholeShown({ kind: 'graph', diagramId }));
};
