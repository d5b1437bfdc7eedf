import type { DiagramActions, DiagramTarget, PlacedItem } from '../../../diagrams/actions.ts';
import type { Graph } from '../../../diagrams/graph/graph.ts';
import type { GraphItem, GraphScene } from '../../../diagrams/graph/graphScene.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import type { Id } from '../../../model/ids.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import type { NodeMove } from '../../editing/graphs/moveNodes.ts';
import { getItemTarget } from '../canvas/targets.ts';
import type { Marks } from '../stage/gesture.ts';
import type { StageTools } from '../stage/kind.tsx';
import type { Motion } from './motion.tsx';

/** Everything that a graph shows. */
export interface GraphProps {
  readonly graph: Graph;
  readonly selection: DiagramSelection;
  /** The nodes and edges whose properties show. */
  readonly openIds: readonly Id[];
  /** The node or edge that the bar of buttons stands at. */
  readonly barId: Id | undefined;
  /** On: dragging on the empty canvas selects with a frame. Off: it moves the view. */
  readonly isPointerMode: boolean;
  /** What assistive tools say after the name of a node. */
  readonly describeNode: (relationships: number) => string;
  /** What they say when a relationship begins at a node. */
  readonly describeConnection: (name: string) => string;
  readonly actions: GraphActions;
}

/** What a person does on a graph, and what forces have done. */
export interface GraphActions extends Pick<
  DiagramActions,
  'onSelect' | 'onSelectBoxes' | 'onOpen' | 'onContextMenu' | 'getNameChoices' | 'onRename' | 'onToggleRow'
> {
  readonly onMove: (move: NodeMove) => void;
  /** Answers the nodes as they are stored now. */
  readonly onRest: (places: readonly PlacedItem[]) => Graph['layout']['erd'] | undefined;
  readonly onResize: (change: Rectangle & { readonly id: Id }) => void;
  readonly onConnect: (parentId: Id, childId: Id) => void;
  readonly onAddJoined: (node: {
    readonly parentId: Id;
    readonly position: Point;
    readonly bucketId: Id | undefined;
  }) => void;
  /** Answers whether what comes from another pane may be dropped. */
  readonly onDragFromOutside: (place: Point & { readonly containerId: Id | undefined }, isDropped: boolean) => boolean;
}

/** What pointer and keyboard may see and do. */
export interface GraphStage extends StageTools<GraphItem> {
  readonly getProps: () => GraphProps;
  readonly getScene: () => GraphScene;
  readonly motion: Motion;
  readonly setMarks: (marks: Marks & { readonly hoveredId?: Id | undefined }) => void;
  readonly focus: (id: Id) => void;
  readonly editNameOf: (id: Id) => boolean;
  /** The node from which a relationship is being drawn. */
  readonly getConnecting: () => Id | undefined;
  readonly setConnecting: (nodeId: Id | undefined) => void;
}

/** What the rest of the window calls an item. A copy stands for its entity, a line of nesting for the inner one. */
export const getGraphTarget = (item: GraphItem): DiagramTarget => {
  if (item.kind === 'node') return { category: item.category, path: [item.objectId] };
  if (item.kind !== 'edge') return getItemTarget(item);
  return item.edge.relationship
    ? { category: 'relationship', path: [item.id] }
    : { category: 'collection', path: [item.edge.from] };
};
