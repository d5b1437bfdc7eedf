/*
 * Changes the graph layout of a diagram view or of the model: link length, force layout, and the
 * size, pin and colour of nodes, and finds a place for new items. Changes to the graph go through
 * editGraph, which runs a function over the graph within a change of the layout. Colour is the
 * exception, as it is kept with the boxes. Functions given to editGraph should return a new graph
 * rather than alter the one they get.
 */
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { hasGraphDiagram } from '../../../config/features/features.ts';
import { findFreePlace } from '../../../diagrams/graph/freePlace.ts';
import { describeGraph } from '../../../diagrams/graph/graph.ts';
import { changeGraph, moveGraphItems } from '../../../diagrams/graph/graphLayout.ts';
import { createGraphScene } from '../../../diagrams/graph/graphScene.ts';
import { changeBoxes } from '../../../diagrams/layout/boxes.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import { toCanvas } from '../../../diagrams/view.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { ColorValue, GraphNode, GraphViewLayout, Point } from '../../../model/layout.ts';
import { mergeById } from '../../../model/layoutLists.ts';
import { withChanges } from '../../../model/objects.ts';
import { changeLayout } from '../../store/layout.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getDiagramSource } from '../diagramViews/diagramSource.ts';
import { findView } from '../diagramViews/sight.ts';

/** Changes the graph of a diagram view, or the model's own. */
export const editGraph = (diagramId: Id | undefined, change: (graph: GraphViewLayout) => GraphViewLayout): Thunk =>
  function editGraphAction(dispatch, getState) {
    // The model and the default node size are read once, at dispatch, while the layout is the one
    // that changeLayout passes in.
    const { mainModel: model, options } = getState();
    const nodeSize = options.general.graphDBNodeDefaultSize;
    dispatch(changeLayout((layout) => changeGraph({ model, layout, diagramId, nodeSize }, change)));
  };

/**
 * A graph without the setting counts as having the force layout on, so the first toggle turns it
 * off.
 */
export const toggleForceLayout = (diagramId?: Id): Thunk =>
  editGraph(diagramId, (graph) => ({ ...graph, forceLayout: graph.forceLayout === false }));

export const changeDefaultLinkLength = (defaultLinkLength: number, diagramId?: Id): Thunk =>
  editGraph(diagramId, (graph) => withChanges(graph, { defaultLinkLength }));

/** Some nodes of a graph. */
export interface Nodes {
  readonly ids: readonly Id[];
  /** The change is for all others of the graph, too. */
  readonly isForAll?: boolean;
  /**
   * Without an id the change is made to the model's own graph.
   */
  readonly diagramId?: Id | undefined;
}

const changeNodes = ({ ids, isForAll, diagramId }: Nodes, change: (node: GraphNode) => Partial<GraphNode>): Thunk =>
  editGraph(diagramId, (graph) => {
    // With isForAll the ids don't matter. Otherwise ids with no node in this graph are dropped.
    const named = isForAll ? graph.erd : ids.flatMap((id) => indexById(graph.erd).get(id) ?? []);
    // The change is worked out from each node by itself, and just the properties that it returns
    // are merged into that node.
    return withChanges(graph, { erd: mergeById(graph.erd, new Map(named.map((node) => [node.id, change(node)]))) });
  });

export const changeCircleSize = (nodes: Nodes, size: number): Thunk => changeNodes(nodes, () => ({ size }));

/**
 * Each node flips its own state: of a pinned and an unpinned one, the first is released and the
 * second pinned.
 */
export const toggleNodePin = (nodes: Nodes): Thunk => changeNodes(nodes, ({ isPined }) => ({ isPined: !isPined }));

/** A node has the colour of its entity's box. */
export const changeNodeColor = ({ ids, isForAll, diagramId }: Nodes, color: ColorValue): Thunk =>
  function changeNodeColorAction(dispatch, getState) {
    const { mainModel, layout } = getState();
    // Boxes that don't belong to a collection are left out, so that colouring all nodes doesn't
    // colour these as well.
    const all = getAllBoxesFromDbLevel(layout, diagramId).filter(({ id }) => indexById(mainModel.collections).has(id));
    const named = isForAll ? all.map(({ id }) => id) : ids;
    dispatch(changeLayout((now) => changeBoxes(now, new Map(named.map((id) => [id, { color }])), diagramId)));
  };

/** Pixels from the corner of the pane. */
const inSight: Point = { x: 120, y: 120 };

/**
 * Gives what has just got a box its place in the graphs. In the one in front that is where the person asked for it,
 * or else in sight.
 */
export const placeInGraph = (id: Id, position?: Point): Thunk =>
  function placeInGraphAction(dispatch, getState) {
    if (!hasGraphDiagram(getTarget(getState()))) return;
    // The graph is handed back as it is, so this adds no change of its own to the model's graph.
    // It comes before the check for a graph in front and so runs whichever diagram is shown.
    dispatch(editGraph(undefined, (graph) => graph));
    const { diagramId, isGraph } = getShownDiagram(getState());
    if (!isGraph) return;

    const view = findView(getState().sight, { kind: 'graph', diagramId });
    // Turns the point in the pane into one on the canvas, following how the view is scrolled and
    // zoomed. Without a known view the point is used as it is.
    const corner = view ? toCanvas(view, inSight) : inSight;
    // Keeps the start inside the padding: if the corner is at x -300, the search begins at the
    // padding instead.
    const start = { x: Math.max(erdConfig.padding, corner.x), y: Math.max(erdConfig.padding, corner.y) };
    // The state is read again here, because the layout may have changed since the thunk began.
    const source = getDiagramSource(getState());
    const { items } = createGraphScene(describeGraph(source, getDiagramContent(source, diagramId), diagramId));
    const item = indexById(items).get(id);
    // What the shown diagram doesn't contain needs no place in it.
    if (!item) return;
    // A new node may stand in a container, and between lines.
    const others = items.filter(
      ({ id: other, kind }) => other !== id && (item.kind !== 'node' || kind === 'node' || kind === 'annotation'),
    );
    // A position that was asked for is used without a search, even if something stands there.
    // Otherwise the search begins at start with the item's own size. For an item that isn't a
    // node, all others count as obstacles.
    const place = position ?? findFreePlace({ ...item, ...start }, others);
    dispatch(editGraph(diagramId, (graph) => moveGraphItems(graph, [{ ...place, id }])));
  };
