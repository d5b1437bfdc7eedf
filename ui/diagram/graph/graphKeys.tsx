/*
 * Translates key presses into moves of the focus, selection, edits and relationships on a graph.
 * Each press first finds the item it is about, then acts on it, and is kept from the page only if
 * it was used. The one state held here is the node whose lines are being gone through; all else is
 * read from the stage at each press, because the scene changes while forces run.
 */
import { getPointsDistance } from '../../../diagrams/geometry/line.ts';
import { getCentre, moveBy } from '../../../diagrams/geometry/rectangles.ts';
import type { GraphItem, SceneEdge } from '../../../diagrams/graph/graphScene.ts';
import { toCanvas } from '../../../diagrams/view.ts';
import { indexById } from '../../../model/indexById.ts';
import { directions, findNeighbour, steps, type Direction } from '../stage/neighbours.ts';
import { endConnection, getMovedPlaces, showConnection, getMovedTogether, type Movable } from './graphGestures.tsx';
import { getGraphTarget, type GraphStage } from './graphStage.tsx';

/**
 * Everything that the pointer does, by keyboard. Arrows go from node to node, and to notes and containers; Enter to a node's lines and Escape back; with
 * Alt arrows move it. F2 renames. R begins a relationship and ends it; N ends it at a new node. Tab leads to the buttons.
 */
export const createGraphKeys = (stage: GraphStage): ((event: KeyboardEvent) => void) => {
  /** Whose lines the arrows go through. */
  let home: string | undefined;

  return (event) => {
    const { selection } = stage.getProps();
    // The focus goes before the selection, as Ctrl with an arrow moves the focus alone.
    const id = stage.names.getFocused()?.boxId ?? selection.itemIds[0] ?? selection.relationshipIds[0];
    const item = stage.getScene().items.find((each) => each.id === id);
    // An unused key goes on to the page, with its default action.
    if (!pressKey(event, item)) return;
    event.preventDefault();
    event.stopPropagation();
    // Looked up again, because the key may have moved the focus. The new line then leads to that
    // node; if none is being drawn, `showConnection` does nothing.
    const focused = indexById(stage.getScene().nodes).get(stage.names.getFocused()?.boxId ?? '');
    if (focused) showConnection(stage, focused);
  };

  function pressKey(event: KeyboardEvent, item: GraphItem | undefined): boolean {
    const direction = directions[event.key];
    const withCtrl = event.ctrlKey || event.metaKey;
    const { actions } = stage.getProps();
    // Escape and arrows come before the check for an item, since both can work without one.
    if (event.key === 'Escape') return goBack(item);
    if (direction) return pressArrow(event, direction, item);
    if (!item) return false;

    // With Ctrl no letter matches, so Ctrl+R doesn't begin a relationship.
    const letter = withCtrl ? '' : event.key.toLowerCase();
    // The order of the cases matters: while a line is drawn, R and Enter end it, before the later
    // cases could begin another or go to the node's lines. N puts the new node's centre to the
    // right: from a node 100 wide, 250 away.
    if (event.key === 'F2') stage.editNameOf(item.id);
    else if (event.key === ' ') actions.onSelect(getGraphTarget(item), { isAdditive: withCtrl });
    else if (event.key === 'Enter' && withCtrl) actions.onOpen(getGraphTarget(item));
    else if (item.kind !== 'node') return false;
    else if (stage.getConnecting() && (letter === 'r' || letter === 'enter')) endConnection(stage, item);
    else if (stage.getConnecting() && letter === 'n')
      endConnection(stage, moveBy(getCentre(item), { x: 2.5 * item.width, y: 0 }));
    else if (letter === 'r' && item.category === 'collection') stage.setConnecting(item.id);
    else if (letter === 'enter') goTo(getEdgesOf((home = item.id))[0]);
    else return false;
    return true;
  }

  function pressArrow(event: KeyboardEvent, direction: Direction, item: GraphItem | undefined): boolean {
    if (event.altKey) {
      if (!item || item.kind === 'edge' || item.kind === 'box') return false;
      // One step is a whole move: held and let go at once, and stored by `onMove`. The last
      // argument acts like Shift in a drag.
      stage.motion.hold(getMovedPlaces(getMovedTogether(stage, item), steps[direction]), true);
      stage.getProps().actions.onMove({ places: stage.motion.letGo() });
    } else if (item?.kind === 'edge') {
      const edges = getEdgesOf(getHome(item));
      // Goes round at both ends. Of three lines, left from index 0 gives -1, which `at` takes as
      // the last; right from index 2 gives 3 % 3, the first.
      goTo(edges.at((edges.indexOf(item) + (direction === 'left' || direction === 'up' ? -1 : 1)) % edges.length));
    } else {
      const next = item && item.kind !== 'box' ? findNeighbour(getStops(), getStop(item), direction) : findMiddleStop();
      // With Ctrl the focus goes alone, so that nodes which don't stand together can be selected together.
      if (next && (event.ctrlKey || event.metaKey)) stage.focus(next.id);
      else goTo(next, event.shiftKey);
    }
    return true;
  }

  function goBack(item: GraphItem | undefined): boolean {
    // Each Escape undoes one thing: the line being drawn, then being on a line, then the
    // selection. With none of these it is left to the page.
    if (stage.getConnecting()) stage.setConnecting(undefined);
    else if (item?.kind === 'edge' && home) goTo(indexById(stage.getScene().nodes).get(getHome(item)));
    else if (item) stage.getProps().actions.onSelect({ category: 'model', path: [] }, { isAdditive: false });
    else return false;
    return true;
  }

  function goTo(item: GraphItem | undefined, isAdditive = false): void {
    if (!item) return;
    stage.focus(item.id);
    stage.getProps().actions.onSelect(getGraphTarget(item), { isAdditive });
  }

  function getHome({ edge }: SceneEdge): string {
    // If the remembered node is at neither end, as when a line was clicked elsewhere, the line's
    // start counts as home.
    return home === edge.to ? edge.to : edge.from;
  }

  function getEdgesOf(nodeId: string): readonly SceneEdge[] {
    // A line from a node to itself is listed once.
    return stage.getScene().edges.filter(({ edge }) => edge.from === nodeId || edge.to === nodeId);
  }

  function getStops(): readonly Movable[] {
    const { nodes, annotations, containers } = stage.getScene();
    // A relationship can't end at a note or container, so while one is drawn the arrows pass them
    // by.
    return stage.getConnecting() ? nodes : [...nodes, ...annotations, ...containers.map(getStop)];
  }

  function findMiddleStop(): Movable | undefined {
    const { width, height } = stage.getSize();
    const middle = toCanvas(stage.getView(), { x: width / 2, y: height / 2 });
    const getDistance = (stop: Movable): number => getPointsDistance(getCentre(stop), middle);
    // `toSorted` leaves the list as it is. On an empty graph the result is undefined, and `goTo`
    // then does nothing.
    return getStops().toSorted((one, other) => getDistance(one) - getDistance(other))[0];
  }
};

/** A container is met at its name: in its middle it would stand in the way between its nodes. */
const getStop = (item: Movable): Movable => (item.kind === 'container' ? { ...item, width: 0, height: 0 } : item);
