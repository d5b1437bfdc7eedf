/*
 * Holds what dragging on a graph does: moving items, resizing a note, selecting with a frame and
 * drawing a relationship. The first three return a gesture whose `move` only changes what is
 * shown, through the stage's motion and marks, while `end` hands the result to the actions. The
 * two functions for a relationship keep no state of their own: the node it starts from is the
 * stage's connecting id, which must be set before they are called.
 */
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { contains, intersects, moveBy } from '../../../diagrams/geometry/rectangles.ts';
import type { SceneNode } from '../../../diagrams/graph/graph.ts';
import { getCircle, type Places } from '../../../diagrams/graph/graphScene.ts';
import { getLinePoints } from '../../../diagrams/graph/lines.ts';
import type { SceneAnnotation, SceneContainer } from '../../../diagrams/scene/sceneItems.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Point, Side } from '../../../model/layout.ts';
import { getResizeCursor, resize } from '../canvas/gestures.tsx';
import { followIntoContainers } from '../stage/followIntoContainers.ts';
import { getFrame, getOffset, type Gesture, type Pointer } from '../stage/gesture.ts';
import type { GraphStage } from './graphStage.tsx';

export type Movable = SceneNode | SceneAnnotation | SceneContainer;

/** What moves with an item: all that is selected with it, and what the containers among them hold. */
export const getMovedTogether = (stage: GraphStage, item: Movable): readonly Movable[] => {
  const { nodes, annotations, containers } = stage.getScene();
  const { graph, selection } = stage.getProps();
  // Pressing an item outside the selection moves it without the selected ones.
  const ids = new Set(selection.itemIds.includes(item.id) ? selection.itemIds : [item.id]);
  return [...nodes, ...annotations, ...containers].filter(
    (each) => ids.has(each.id) || ids.has(graph.findContainer(each.kind === 'node' ? each.objectId : each.id) ?? ''),
  );
};

/**
 * The offset counts from where the items stood when they were collected, so callers pass the whole
 * way moved, not the last bit.
 */
export const getMovedPlaces = (items: readonly Movable[], offset: Point): Places =>
  new Map(items.map(({ id, x, y }) => [id, moveBy({ x, y }, offset)]));

/** With Shift, forces leave the other nodes alone. */
export const startMove = (stage: GraphStage, start: Pointer, pressed: Movable): Gesture => {
  const { graph, actions } = stage.getProps();
  // Collected once, at the start. Each move adds the full offset to these first places; reading
  // the scene again would add the offset to places that already have it.
  const carried = getMovedTogether(stage, pressed);
  // Only these can change container: collections whose node has the id of the object itself. A
  // pressed container yields none, so it is never dropped into another.
  const entities =
    pressed.kind === 'container'
      ? []
      : carried.filter((item) => item.kind === 'node' && item.category === 'collection' && item.id === item.objectId);
  // Frames follow the forces, also during the drag.
  const findContainer = followIntoContainers(() => (entities.length > 0 ? stage.getScene().containers : []), {
    point: start.point,
    ownId: graph.findContainer(pressed.id),
  });

  return {
    cursor: 'grabbing',
    move: (pointer) => {
      // Shift counts as it was at the start; pressing or releasing it during the drag changes
      // nothing.
      stage.motion.hold(getMovedPlaces(carried, getOffset(start, pointer)), start.isShiftHeld);
      const dropArea = findContainer(pointer.point);
      stage.setMarks(dropArea ? { dropArea } : {});
    },
    end: (pointer) => {
      const bucketId = findContainer(pointer.point)?.id;
      // Entities already in that container are left out, so moving within it doesn't add them
      // again.
      const ids = entities.map(({ id }) => id).filter((id) => graph.findContainer(id) !== bucketId);
      stage.setMarks({});
      // `letGo` ends the hold and gives the final places, so it must be called just once.
      actions.onMove({ places: stage.motion.letGo(), drop: bucketId ? { ids, bucketId } : undefined });
    },
    cancel: () => {
      stage.setMarks({});
      stage.motion.cancel();
    },
  };
};

export const startResize = (
  stage: GraphStage,
  start: Pointer,
  { item, edges }: { readonly item: SceneAnnotation; readonly edges: readonly Side[] },
): Gesture => {
  // Reckoned from the item as it was at the start, so the area doesn't grow by its own earlier
  // changes.
  const getArea = (pointer: Pointer) => resize(item, edges, getOffset(start, pointer), erdConfig);
  return {
    cursor: getResizeCursor(edges),
    move: (pointer) => stage.motion.hold(new Map([[item.id, getArea(pointer)]])),
    end: (pointer) => {
      stage.motion.letGo();
      stage.getProps().actions.onResize({ id: item.id, ...getArea(pointer) });
    },
    cancel: stage.motion.cancel,
  };
};

/** The nodes and annotations that it touches are selected together. */
export const startFrame = (stage: GraphStage, start: Pointer): Gesture => ({
  isFrame: true,
  move: (pointer) => stage.setMarks({ frame: getFrame(start, pointer) }),
  end: (pointer) => {
    const { nodes, annotations } = stage.getScene();
    // Nodes whose id differs from that of their object can't be selected as boxes, so the frame
    // passes over them.
    const items = [...nodes.filter(({ id, objectId }) => id === objectId), ...annotations];
    stage.setMarks({});
    stage
      .getProps()
      .actions.onSelectBoxes(items.filter((item) => intersects(item, getFrame(start, pointer))).map(({ id }) => id));
  },
  cancel: () => stage.setMarks({}),
});

/** The line of a relationship that is being drawn leads to a point, or to the node there. */
export const showConnection = (stage: GraphStage, goal: Point | SceneNode): void => {
  const from = indexById(stage.getScene().nodes).get(stage.getConnecting() ?? '');
  if (!from) return;
  const isNode = 'kind' in goal;
  // A bare point counts as a circle of radius 0, so the line ends exactly there and not at a rim.
  const { start, end } = getLinePoints(getCircle(from), isNode ? getCircle(goal) : { ...goal, radius: 0 }, 0);
  // Over the node it starts from, the line is hidden but the node is still marked. The two are
  // compared by identity, so the goal must come from the present scene.
  stage.setMarks({ ...(goal !== from && { newLine: [start, end] }), ...(isNode && { focus: goal }) });
};

/** At a node, the new line joins the two. Elsewhere it gets a new node, in the container that is there. */
export const endConnection = (stage: GraphStage, goal: Point | SceneNode): void => {
  const { nodes, containers } = stage.getScene();
  const { actions } = stage.getProps();
  // Read before the next line clears the connecting id. Drawing ends in any case, also when no
  // relationship comes of it, as on a node that is no collection.
  const parentId = indexById(nodes).get(stage.getConnecting() ?? '')?.objectId;
  stage.setConnecting(undefined);
  if (!parentId) return;
  if ('kind' in goal) {
    if (goal.category === 'collection') actions.onConnect(parentId, goal.objectId);
    return;
  }
  const radius = erdConfig.graphDefaultData.size / 2;
  // Where containers overlap, the last in the scene's order gets the node.
  const bucketId = containers.findLast((container) => contains(container, goal))?.id;
  // The position is the top left corner, while the goal is the centre: with a size of 100, a goal
  // at 300, 200 gives 250, 150.
  actions.onAddJoined({ parentId, bucketId, position: { x: goal.x - radius, y: goal.y - radius } });
};
