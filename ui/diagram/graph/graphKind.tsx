/*
 * Puts a graph on the stage: it joins the forces, the painting, the list of names, the button bar,
 * the pointer and the keys. `show` takes new props and starts the motion; the motion and `show`
 * both call `update`, which builds the scene from graph and places and passes it on to the canvas,
 * the names and the overlay. Gestures and keys reach all this through the `stage` object. Props,
 * scene, marks and the connecting id are shared by these closures, and `show` must run before
 * anything reads the first two.
 */
import { rememberLast } from '../../../common/memoize.ts';
import { getBoundaries } from '../../../diagrams/geometry/rectangles.ts';
import type { Graph } from '../../../diagrams/graph/graph.ts';
import { createGraphScene, type GraphItem, type GraphScene, type Places } from '../../../diagrams/graph/graphScene.ts';
import { searchAmong } from '../../../diagrams/graph/hitGraph.ts';
import { paintGraph, paintOutline } from '../../../diagrams/graph/paintGraph.ts';
import { switchToCanvasUnits } from '../../../diagrams/paint/pen.ts';
import { revealBetweenBars } from '../../../diagrams/view.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Rectangle } from '../../../model/layout.ts';
import type { DiagramKind } from '../stage/kind.tsx';
import { paintMarks } from '../stage/paintMarks.tsx';
import { barHeight, createBarPlace, moveBar } from './barPlace.tsx';
import { createFollowing } from './following.tsx';
import { createGraphKeys } from './graphKeys.tsx';
import { createNameLister, findName, getArea } from './graphNames.tsx';
import { createGraphPointing } from './graphPointing.tsx';
import { getGraphTarget, type GraphProps, type GraphStage } from './graphStage.tsx';
import { createMotion } from './motion.tsx';

export interface GraphExtras {
  /** Stands at the selected node or edge, in its usual size at any zoom. The page fills it with buttons. */
  readonly bar: HTMLElement;
  readonly startConnecting: (nodeId: Id) => void;
  readonly isRunning: () => boolean;
}

/** Entities as circles, and relationships as lines between them. */
export const graphKind: DiagramKind<GraphProps, GraphItem, GraphExtras> = (tools) => {
  const { names, host } = tools;
  const bar = createBarPlace(tools.near, tools.signal);
  const following = createFollowing(tools);
  // Wrapped in a function, since `props` has no value yet at this point.
  const listNames = createNameLister((count) => props.describeNode(count));
  // The selection is no argument here: it alters how a scene is painted, not where things are.
  const getScene = rememberLast((graph: Graph, places: Places, openIds: readonly Id[]) =>
    createGraphScene(graph, { places, openIds }),
  );
  let props: GraphProps;
  let scene: GraphScene;
  let marks: Parameters<GraphStage['setMarks']>[0] = {};
  let connecting: Id | undefined;

  const update = (): void => {
    const { graph, selection, openIds } = props;
    // First of all, because the painting, the names and the overlay below all use the new scene.
    scene = getScene(graph, motion.getPlaces(), openIds);
    const { items, boundaries } = scene;
    const look = { lineNames: graph.lineNames, selection, isMoving: motion.isRunning() };
    tools.setPainting(
      { grid: searchAmong(items), items, boundaries, paint: (sheet, some) => paintGraph(sheet, some, look) },
      'everything',
    );
    // During motion the view keeps up with what it was set to show. Once the forces stop,
    // following ends, so that a later change doesn't pull the view.
    if (motion.isRunning()) following.catchUp();
    else following.end();
    // Until the motion is still, the names stay as last listed.
    if (motion.isStill()) names.show(() => listNames(scene), [...selection.itemIds, ...selection.relationshipIds]);
    updateOverlay();
  };

  const motion = createMotion({
    signal: tools.signal,
    onChange: update,
    onRest: (places, shift) => {
      // Read before the places are stored, so the shift is added to the view as it was until then.
      const { x, y, zoom } = tools.getView();
      const stored = props.actions.onRest(places);
      // The view is shifted with the nodes, so that nothing is seen to move.
      if (stored) tools.setView({ x: x + shift.x * zoom, y: y + shift.y * zoom, zoom });
      return stored;
    },
  });

  /** Finds no property box, which has the id of its node or edge. */
  const findItem = (id: Id | undefined): GraphItem | undefined =>
    id ? scene.items.find((item) => item.id === id) : undefined;

  const findArea = (id: Id | undefined): Rectangle | undefined => {
    const item = findItem(id);
    return item && getArea(item);
  };

  /** The area of an item with its buttons and its property box. */
  const findWholeArea = (id: Id): Rectangle | undefined => {
    const area = findArea(id);
    // The bar keeps its size on the screen, so it covers more of the canvas when zoomed out: a bar
    // 40 high takes 80 units at zoom 0.5.
    const withBar = area && { ...area, y: area.y - barHeight / tools.getView().zoom };
    return withBar && getBoundaries([area, withBar, ...scene.boxes.filter((box) => box.id === id)]);
  };

  const bringIntoSight = (id: Id): void =>
    following.begin(() => {
      // Worked out anew each time the view catches up, so a moving node stays in sight. If the
      // item has gone, the view stays as it is.
      const area = findWholeArea(id);
      return area ? revealBetweenBars(tools.getView(), area, tools.getSize()) : tools.getView();
    });

  const placeBar = (): void => {
    // There are no buttons while a relationship is drawn. For an edge with an open property box,
    // the bar stands at that box instead of at the name.
    const item = connecting ? undefined : findItem(props.barId);
    const box = item?.kind === 'edge' ? indexById(scene.boxes).get(item.id) : undefined;
    moveBar(bar, box ?? (item && getArea(item)), tools.getView());
  };

  const updateOverlay = (): void => {
    placeBar();
    const focus = tools.isKeyboardUsed() ? findArea(names.getFocused()?.boxId) : undefined;
    const hovered = findItem(marks.hoveredId);
    // With neither focus nor marks, the overlay is removed instead of painted empty.
    if (!focus && Object.values(marks).every((mark) => mark === undefined)) return tools.setOverlay(undefined);

    tools.setOverlay((sheet) => {
      switchToCanvasUnits(sheet);
      if (hovered?.kind === 'edge') paintOutline(sheet, hovered, sheet.theme.hover);
      paintMarks(sheet, { ...marks, ...(focus && { focus }) });
    });
  };

  const focus = (id: Id): void => {
    names.focus(id);
    // Takes the keyboard only if it is outside the host, so the focus isn't pulled away from an
    // element within.
    if (!host.contains(document.activeElement)) host.focus({ preventScroll: true });
    if (tools.isKeyboardUsed()) bringIntoSight(id);
    updateOverlay();
  };

  const editNameOf = (id: Id): boolean => {
    const item = findItem(id);
    const painted = item && findName(item);
    // False tells the caller that nothing was opened: the item is gone, or it has no name to edit,
    // like a line without a relationship.
    if (!painted) return false;
    const onRename = (name: string): void => props.actions.onRename(getGraphTarget(item), name);
    const choices = props.actions.getNameChoices?.(getGraphTarget(item));
    tools.editName({ ...painted, key: id, choices, onRename, restoreFocus: () => focus(id) });
    return true;
  };

  const stage: GraphStage = {
    ...tools,
    // Functions and not values, because props and scene are replaced while gestures and keys hold
    // on to the stage.
    getProps: () => props,
    getScene: () => scene,
    motion,
    focus,
    editNameOf,
    setMarks: (next) => {
      marks = next;
      updateOverlay();
    },
    getConnecting: () => connecting,
    setConnecting: (nodeId) => {
      // Set before `setMarks` below, whose overlay update places the bar by it. Clearing the marks
      // also removes the half-drawn line.
      connecting = nodeId;
      const from = nodeId && indexById(scene.nodes).get(nodeId);
      names.say(from ? props.describeConnection(from.title) : '');
      host.style.cursor = nodeId ? 'crosshair' : '';
      stage.setMarks({});
    },
  };

  return {
    show: (next) => {
      // Undefined at the first call, whatever the type of `props` says.
      const before: GraphProps | undefined = props;
      // Assigned before the motion hears of the graph, as its changes lead to `update`, which
      // reads the props.
      props = next;
      motion.show(next.graph);
      if (connecting && !indexById(next.graph.nodes).has(connecting)) connecting = undefined;
      // Compared by identity, so a graph or selection altered in place would not be painted anew.
      if (before?.graph !== next.graph || before.selection !== next.selection || before.openIds !== next.openIds)
        update();
    },
    pointing: createGraphPointing(stage),
    pressKey: createGraphKeys(stage),
    showFocus: updateOverlay,
    showView: placeBar,
    getArea: findWholeArea,
    getSelectedArea: () => findArea(props.selection.itemIds[0]),
    // True also when nothing is selected.
    showsSelected: () => [...props.selection.itemIds, ...props.selection.relationshipIds].every(findItem),
    // Only a path that ends at the item itself is handled; names of fields within it are not
    // edited here.
    editNameAt: ([id = '', ...fields]) => fields.length === 0 && editNameOf(id),
    onFit: () => following.begin(() => tools.findFittingView(scene.boundaries)),
    onReveal: bringIntoSight,
    extras: {
      bar,
      isRunning: motion.isRunning,
      startConnecting: (nodeId) => {
        focus(nodeId);
        stage.setConnecting(nodeId);
      },
    },
  };
};
