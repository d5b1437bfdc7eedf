/*
 * Shows one graph with its bars, list of containers and zoom controls. State flows down: a
 * memoised selector describes the graph, and the stage draws it together with the selection and
 * the open property boxes. What the user does comes back through the graph actions and changes the
 * store. The stage hands over a handle once it is ready, and the bars are rendered through portals
 * into an element of that handle. Only which property box is open is kept here, as it is no part
 * of the layout.
 */
import { useEffect, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { createSelector } from 'reselect';
import { getTargetText } from '../../../config/texts/getText.ts';
import { describeGraph, type Graph } from '../../../diagrams/graph/graph.ts';
import { getColorText } from '../../../diagrams/scene/sceneBoxes.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getFieldPaths } from '../../../model/relationship.ts';
import { isGrabbed } from '../../editing/diagramViews/sight.ts';
import { getDiagramSelection } from '../../editing/selection/selectObjects.ts';
import { useWindowState, useWindowStore } from '../../frame/hooks.tsx';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';
import { ContainerList } from '../page/ContainerList.tsx';
import { createContentSelector } from '../page/diagramContent.ts';
import '../page/diagramPage.css';
import { EmptyDiagram } from '../page/EmptyDiagram.tsx';
import { useRevealSelected } from '../page/useRevealSelected.tsx';
import { useSight } from '../page/useSight.tsx';
import { ZoomBar } from '../page/ZoomBar.tsx';
import type { StageHandle } from '../stage/createStage.tsx';
import { Stage } from '../stage/Stage.tsx';
import { ForceBar } from './ForceBar.tsx';
import './graph.css';
import { createGraphActions } from './graphActions.tsx';
import { EdgeBar, NodeBar } from './GraphBars.tsx';
import { graphKind, type GraphExtras } from './graphKind.tsx';
import { useFittedAnnotations } from './useFittedAnnotations.tsx';

declare global {
  interface Window {
    /** For programs that measure. */
    graphBench?: StageHandle & GraphExtras;
  }
}

/**
 * One shared empty list, so that the stage gets the same object as long as nothing is open.
 */
const noIds: readonly Id[] = [];

/** The graph in front: the model's own, or a diagram view's. */
export const GraphPage = () => {
  const diagramId = useWindowState((state) => getShownDiagram(state).diagramId);
  // Part of the key below, so that opening another file starts afresh even when the diagram has
  // the same id. The opened box and the stage would otherwise outlive their file.
  const session = useWindowState(({ openFile }) => openFile.session);
  return <GraphOf key={`${session} ${diagramId}`} diagramId={diagramId} />;
};

const GraphOf = ({ diagramId }: { readonly diagramId: Id | undefined }) => {
  const store = useWindowStore();
  // The selector remembers its last result, so it must live as long as the diagram is shown. Made
  // anew at each render, it would describe the whole graph every time.
  const graph = useWindowState(useMemo(() => createGraphSelector(diagramId), [diagramId]));
  const selection = useWindowState((state) => getDiagramSelection(state.selection));
  const groundColor = useWindowState(({ layout }) => getColorText(layout.erdBackgroundColor));
  const isPointerMode = useWindowState((state) => !isGrabbed(state, { kind: 'graph', diagramId }));
  const target = useWindowState(getTarget);
  // Kept between renders, as the stage receives them with everything else it shows.
  const actions = useMemo(() => createGraphActions(store, diagramId), [store, diagramId]);
  // The handle is undefined until the stage reports that it is ready, hence the checks before each
  // use.
  const { handle, zoom, onReady, onView } = useSight<StageHandle & GraphExtras>({ kind: 'graph', diagramId });
  const [openedId, setOpenedId] = useState<Id>();
  useRevealSelected(handle);
  // The box of the properties may open beyond the edge, or behind the bars.
  useEffect(() => {
    if (openedId) handle?.reveal(openedId);
  }, [handle, openedId]);
  useFittedAnnotations(graph, diagramId);
  useEffect(() => {
    // The handle is put on the window only in the mode for measuring.
    if (import.meta.env.MODE === 'measuring') window.graphBench = handle;
  }, [handle]);

  const { itemIds, relationshipIds, fieldPaths } = selection;
  const selectedIds = [...itemIds, ...relationshipIds];
  // A bar needs exactly one selected thing and no selected fields. With two nodes, or a node and a
  // line, there is none.
  const barId = selectedIds.length === 1 && !fieldPaths ? selectedIds[0] : undefined;
  // The id may also belong to a container or an annotation. These are in neither list, so no bar
  // appears for them.
  const node = indexById(graph.nodes).get(barId ?? '');
  const edge = indexById(graph.edges).get(barId ?? '');
  const { relationship } = edge ?? {};
  // Where all property boxes are shown, the selected one counts as open. Otherwise, or with
  // nothing single selected, it is the one opened by its button.
  const shownId = (graph.showsAllPropertyBoxes && barId) || openedId;
  // Fields that are selected, or that a selected relationship joins, want to be seen.
  const openIds = useMemo(() => {
    const paths = [
      ...(fieldPaths ?? []),
      ...getFieldPaths(relationship?.parentField),
      ...getFieldPaths(relationship?.childField),
    ];
    // A field's path begins with the id of its node, and that node is what has to open. An empty
    // path names no node and is skipped. An id may occur twice, for instance when two fields of
    // one node are joined.
    const ids = [...(shownId ? [shownId] : []), ...paths.flatMap(([id]) => id ?? [])];
    return ids.length > 0 ? ids : noIds;
  }, [shownId, fieldPaths, relationship]);
  const bar = {
    graph,
    diagramId,
    isOpen: openedId === barId,
    // Pressing the button at another node moves the opened box there, as only one id is kept.
    onToggleOpen: () => setOpenedId(openedId === barId ? undefined : barId),
  };
  // Only a count of one takes the singular, so zero is described with the plural.
  const describeNode = (count: number): string =>
    `${count} ${getTargetText(target, count === 1 ? 'DOCUMENTATION___RELATIONSHIP' : 'DOCUMENTATION___RELATIONSHIPS').toLowerCase()}`;
  const describeConnection = (name: string): string => getTargetText(target, 'COLLECTION_BOX___CONNECTING', { name });

  return (
    <div className="diagram-page">
      <Stage
        kind={graphKind}
        shown={{
          graph,
          selection,
          openIds,
          barId: (node ?? edge)?.id,
          isPointerMode,
          describeNode,
          describeConnection,
          actions,
        }}
        texts={{
          diagram: getTargetText(target, 'CENTRAL_PANE___TAB_GRAPH_DIAGRAM'),
          name: getTargetText(target, 'PROPERTIES_PANE___NAME'),
        }}
        groundColor={groundColor}
        onReady={onReady}
        onView={onView}
      />
      {handle &&
        node &&
        createPortal(
          <NodeBar key={node.id} {...bar} node={node} onConnect={() => handle.startConnecting(node.id)} />,
          handle.bar,
        )}
      {handle && edge && createPortal(<EdgeBar key={edge.id} {...bar} edge={edge} />, handle.bar)}
      {graph.nodes.length + graph.containers.length + graph.annotations.length === 0 && (
        <EmptyDiagram diagramId={diagramId} />
      )}
      <ForceBar layout={graph.layout} diagramId={diagramId} />
      <ContainerList diagramId={diagramId} />
      <ZoomBar zoom={zoom} />
    </div>
  );
};

/**
 * Describes the graph again only when one of the five inputs changes. Other changes of the state,
 * such as a new selection, give back the same object and spare the stage the work.
 */
const createGraphSelector = (diagramId: Id | undefined): ((state: WindowState) => Graph) =>
  createSelector(
    [
      ({ mainModel }: WindowState) => mainModel,
      ({ layout }: WindowState) => layout,
      getTarget,
      ({ options }: WindowState) => options,
      createContentSelector(diagramId),
    ],
    (model, layout, target, options, boxes) => describeGraph({ model, layout, target, options }, boxes, diagramId),
  );
