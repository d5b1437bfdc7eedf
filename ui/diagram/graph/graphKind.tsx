import { getCentre } from '../../../diagrams/geometry/rectangles.ts';
import { createGraphScene, type GraphItem, type GraphScene } from '../../../diagrams/graph/graphScene.ts';
import { searchAmong } from '../../../diagrams/graph/hitGraph.ts';
import { paintGraph, paintOutline } from '../../../diagrams/graph/paintGraph.ts';
import { switchToCanvasUnits } from '../../../diagrams/paint/pen.ts';
import { fontRuler as ruler } from '../../../diagrams/scene/fonts.ts';
import { fitView, reveal, type View } from '../../../diagrams/view.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import { findPaintedName } from '../canvas/nameEdit.ts';
import type { DiagramKind } from '../stage/kind.tsx';
import type { BoxName } from '../stage/nameList.tsx';
import { paintMarks } from '../stage/paintMarks.tsx';
import { createGraphKeys } from './graphKeys.tsx';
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
  const bar = tools.near.appendChild(document.createElement('div'));
  bar.className = 'graph-bar-place';
  tools.signal.addEventListener('abort', () => bar.remove());
  let props: GraphProps;
  let scene: GraphScene;
  let marks: Parameters<GraphStage['setMarks']>[0] = {};
  let connecting: Id | undefined;
  /** The view that showed all when forces began: until somebody moves it, it goes on showing all. */
  let followed: View | undefined;

  const update = (): void => {
    const { graph, selection, openIds } = props;
    scene = createGraphScene(graph, { places: motion.getPlaces(), openIds });
    const { items, boundaries } = scene;
    const look = { lineNames: graph.lineNames, selection };
    tools.setPainting(
      { grid: searchAmong(items), items, boundaries, paint: (sheet, some) => paintGraph(sheet, some, look) },
      'everything',
    );
    if (followed === tools.getView() && motion.isRunning()) {
      tools.setView(fitView(boundaries, tools.getSize()));
      followed = tools.getView();
    }
    if (motion.isStill())
      names.show(() => listNames(scene, props), [...selection.itemIds, ...selection.relationshipIds]);
    updateOverlay();
  };

  const motion = createMotion({
    signal: tools.signal,
    onChange: update,
    onRest: (places, shift) => {
      const { x, y, zoom } = tools.getView();
      const stored = props.actions.onRest(places);
      // The view is shifted with the nodes, so that nothing is seen to move.
      if (stored) tools.setView({ x: x + shift.x * zoom, y: y + shift.y * zoom, zoom });
      return stored;
    },
  });

  /** Not a property box, which has the id of its node or edge. */
  const findItem = (id: Id | undefined): GraphItem | undefined =>
    id ? scene.items.find((item) => item.id === id) : undefined;

  const updateOverlay = (): void => {
    const focused = tools.isKeyboardUsed() ? findItem(names.getFocused()?.boxId) : undefined;
    const focus = focused && getArea(focused);
    const hovered = findItem(marks.hoveredId);
    const anchor = connecting ? undefined : findItem(props.barId);
    bar.hidden = !anchor;
    if (!focus && !anchor && Object.values(marks).every((mark) => mark === undefined))
      return tools.setOverlay(undefined);

    tools.setOverlay((sheet) => {
      switchToCanvasUnits(sheet);
      if (hovered?.kind === 'edge') paintOutline(sheet, hovered, sheet.theme.hover);
      paintMarks(sheet, { ...marks, ...(focus && { focus }) });
      if (!anchor) return;
      const area = getArea(anchor);
      bar.style.transform = `translate(${getCentre(area).x}px, ${area.y}px) scale(${1 / sheet.view.zoom})`;
    });
  };

  const focus = (id: Id): void => {
    names.focus(id);
    if (!host.contains(document.activeElement)) host.focus({ preventScroll: true });
    const item = findItem(id);
    if (item && tools.isKeyboardUsed()) tools.setView(reveal(tools.getView(), getArea(item), tools.getSize()));
    updateOverlay();
  };

  const editNameOf = (id: Id): boolean => {
    const item = findItem(id);
    const painted = item && findName(item);
    if (!painted) return false;
    const onRename = (name: string): void => props.actions.onRename(getGraphTarget(item), name);
    tools.editName({ ...painted, key: id, onRename, giveFocusBack: () => focus(id) });
    return true;
  };

  const stage: GraphStage = {
    ...tools,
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
      connecting = nodeId;
      host.style.cursor = nodeId ? 'crosshair' : '';
      stage.setMarks({});
    },
  };
  const findArea = (id: Id | undefined): Rectangle | undefined => {
    const item = findItem(id);
    return item && getArea(item);
  };
  host.addEventListener('pointerdown', () => (followed = undefined), { signal: tools.signal });

  return {
    show: (next) => {
      const before: GraphProps | undefined = props;
      props = next;
      motion.show(next.graph);
      if (connecting && !indexById(next.graph.nodes).has(connecting)) connecting = undefined;
      if (before?.graph !== next.graph || before.selection !== next.selection || before.openIds !== next.openIds)
        update();
    },
    pointing: createGraphPointing(stage),
    pressKey: createGraphKeys(stage),
    showFocus: updateOverlay,
    getArea: findArea,
    getSelectedArea: () => findArea(props.selection.itemIds[0]),
    editNameAt: ([id = '', ...fields]) => fields.length === 0 && editNameOf(id),
    onFit: () => {
      followed = motion.isRunning() ? tools.getView() : undefined;
    },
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

const around = ({ x, y }: Point, width: number, height: number): Rectangle => ({
  x: x - width / 2,
  y: y - height / 2,
  width,
  height,
});

/** A line is where its name is. */
const getArea = (item: GraphItem): Rectangle => (item.kind === 'edge' ? around(item.middle, 40, 20) : item);

const findName = (item: GraphItem) => {
  if (item.kind === 'node')
    return { name: item.title, isTitle: true, area: around(getCentre(item), Math.max(140, item.width), 21) };
  if (item.kind === 'edge')
    return item.edge.relationship && { name: item.edge.name, isTitle: false, area: around(item.middle, 180, 20) };
  return findPaintedName({ item, row: undefined, ruler });
};

const listNames = ({ nodes, edges }: GraphScene, { describeNode }: GraphProps): readonly BoxName[] => {
  const counts = new Map<Id, number>();
  for (const { edge } of edges)
    for (const id of new Set([edge.from, edge.to])) counts.set(id, (counts.get(id) ?? 0) + 1);
  const getTitle = (id: Id): string | undefined => indexById(nodes).get(id)?.title;

  return [
    ...nodes.map((node) => ({ ...node, label: `${node.title}, ${describeNode(counts.get(node.id) ?? 0)}` })),
    ...edges.map((item) => ({
      ...getArea(item),
      id: item.id,
      label: `${item.edge.name}, ${getTitle(item.edge.from)} → ${getTitle(item.edge.to)}`,
    })),
  ];
};
