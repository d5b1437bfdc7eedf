/*
 * Builds the handlers that a graph stage calls when a person or the forces change something, and
 * turns them into dispatches to the store. The general ones come from `createDiagramActions`;
 * those written here follow the spread, so they win where a name is the same. `onRest` and
 * `onDragFromOutside` also answer their caller: with the stored nodes, or with whether something
 * can be dropped.
 */
import { getGraphViewSettingsByDiagramId } from '../../../diagrams/graph/graphLayout.ts';
import type { Id } from '../../../model/ids.ts';
import { addGraphViewNodeWithRelationship, connectNodes } from '../../editing/graphs/edges.ts';
import { moveGraphViewNodes, resizeInGraph, storeNodesMovedByForces } from '../../editing/graphs/moveNodes.ts';
import { addToDiagramView } from '../../editing/diagramViews/members.ts';
import { selectBoxes } from '../../editing/selection/selectObjects.ts';
import { isOnlyShown } from '../../frame/readOnlyMode.ts';
import type { WindowStore } from '../../store/store.ts';
import { createDiagramActions } from '../page/diagramActions.ts';
import { findDraggedNewObject, findNewMembers } from '../page/dropObjects.ts';
import { keepingView } from '../page/selectedByHand.ts';
import type { GraphActions } from './graphStage.tsx';

/** Turns what happens on a graph into operations on the model. */
export const createGraphActions = (store: WindowStore, diagramId: Id | undefined): GraphActions => {
  const { getState } = store;
  const dispatch = keepingView(store);
  const { session } = getState().openFile;
  return {
    ...createDiagramActions({ dispatch, getState, diagramId, onPickColor: () => {} }),
    onMove: (move) => dispatch(moveGraphViewNodes(move, diagramId)),
    onRest: (places) => {
      // The graph may have left the page because another model was opened.
      if (getState().openFile.session !== session) return undefined;
      dispatch(storeNodesMovedByForces(places, diagramId));
      // The state is read anew after the dispatch, so the stage gets the nodes as they are now
      // stored. For `undefined` it leaves its view unshifted.
      return getGraphViewSettingsByDiagramId(getState().layout, diagramId).erd;
    },
    onResize: (change) => dispatch(resizeInGraph(change, diagramId)),
    onConnect: (parentId, childId) => !isOnlyShown(getState()) && dispatch(connectNodes(parentId, childId)),
    onAddJoined: (node) => !isOnlyShown(getState()) && dispatch(addGraphViewNodeWithRelationship(node)),
    onDragFromOutside: ({ x, y, containerId }, isDropped) => {
      // A new object being dragged goes before members. The answer is the same while hovering and
      // on the drop, but only the drop dispatches.
      const add = findDraggedNewObject(getState(), { x, y }, containerId);
      if (add && isDropped) dispatch(add);
      if (add) return true;

      const ids = diagramId ? findNewMembers(getState(), diagramId) : [];
      if (diagramId && isDropped && ids.length > 0) {
        // The order counts: the nodes join the diagram before they get places there and are
        // selected.
        dispatch(function addNodesAction() {
          dispatch(addToDiagramView(diagramId, { entities: ids, buckets: [] }));
          // Rows of five, 200 apart: the seventh id has index 6 and lands at x + 200, y + 200.
          const places = ids.map((id, index) => ({ id, x: x + 200 * (index % 5), y: y + 200 * Math.floor(index / 5) }));
          dispatch(moveGraphViewNodes({ places }, diagramId));
          dispatch(selectBoxes(ids));
        });
      }
      return ids.length > 0;
    },
  };
};
