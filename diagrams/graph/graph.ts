/*
 * Turns a document into the nodes, edges, containers and annotations of a graph. `describeGraph`
 * first completes the stored layout, then describes the nodes that are left after hiding, and
 * finally keeps the edges whose two ends are among them. Edges come from relationships and, where
 * the target has nested entities, from the nesting. Lanes are given out last, so that dropped
 * edges leave no gaps. The forces and the scene both read the result, and boxes with fields are
 * only made when they are asked for.
 */
import { getProperty } from '../../model/objects.ts';
import { checkFeature, hasNestedEntities } from '../../config/features/features.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { GraphViewLayout, Rectangle } from '../../model/layout.ts';
import { relationshipTypes, type Cardinality, type RelationshipRecord } from '../../model/relationship.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';
import { createContainerFinder, noContainer } from '../layout/containers.ts';
import { isSwitchedOn } from '../layout/displayOptions.ts';
import { calculateSize } from '../scene/boxGeometry.ts';
import type { DiagramSource } from '../scene/diagramContent.ts';
import { fontRuler } from '../scene/fonts.ts';
import { getLineStyle } from '../scene/lineStyle.ts';
import { createBoxFiller, createScene, type DiagramContent } from '../scene/scene.ts';
import { findBoxColor } from '../scene/sceneBoxes.ts';
import type { SceneAnnotation, SceneBox, SceneContainer } from '../scene/sceneItems.ts';
import { getCompleteGraph, getNodeArea } from './graphLayout.ts';

/** The content of a graph with the stored places. Everything that depends on places is in `graphScene.ts`. */
export interface Graph {
  /**
   * The completed layout, which has nodes for new entities and none for those that are gone, so it
   * may differ from the stored one.
   */
  readonly layout: GraphViewLayout;
  readonly nodes: readonly SceneNode[];
  readonly edges: readonly Edge[];
  readonly containers: readonly SceneContainer[];
  readonly annotations: readonly SceneAnnotation[];
  readonly findContainer: (id: Id) => Id | undefined;
  /** Returns the box with the fields of an entity, a view or an edge, without its place. */
  readonly getPropertyBox: (id: Id) => SceneBox | undefined;
  readonly lineNames: 'none' | 'level' | 'along';
  readonly showsAllPropertyBoxes: boolean;
}

export interface SceneNode extends Rectangle {
  readonly kind: 'node';
  readonly id: Id;
  /**
   * The id of the node's object. It only differs from the node's own id for the copy at the end of a recursive
   * relationship.
   */
  readonly objectId: Id;
  readonly category: 'collection' | 'view';
  readonly title: string;
  readonly color: string;
  /**
   * Forces leave a pinned node where it is.
   */
  readonly isPinned: boolean;
}

export interface Edge {
  /**
   * For a nested entity, its own id followed by that of the entity around it, so that each of
   * several containing entities gives a different edge.
   */
  readonly id: Id;
  /** The ids of the nodes at its ends. */
  readonly from: Id;
  readonly to: Id;
  readonly name: string;
  /** Undefined for the line from an entity to the one that contains it. */
  readonly relationship?: RelationshipRecord;
  /**
   * Lines between fields show cardinalities, and lines between entities show arrows.
   */
  readonly marks: readonly [start: Cardinality | 'arrow' | undefined, end: Cardinality | 'arrow' | undefined];
  readonly width: number;
  readonly color?: string | undefined;
  /**
   * Lengths of dashes and gaps in turn. An empty list stands for a solid line.
   */
  readonly dashes: readonly number[];
  /** The position of the edge among those between the same nodes, counted from the middle. */
  readonly lane: number;
}

const usualLineSize = 2;

/**
 * Describes a graph.
 * @param boxes the content of the corresponding diagram of boxes
 */
export const describeGraph = (source: DiagramSource, boxes: DiagramContent, diagramId: Id | undefined): Graph => {
  const {
    showRelationshipName = true,
    nameAlongTheLine = true,
    showPropertiesBoxes = false,
    graphDBNodeDefaultSize: nodeSize,
  } = source.options.general;
  const layout = getCompleteGraph({ ...source, diagramId, nodeSize });
  const findContainer = createContainerFinder(source.model);
  // Nodes outside of all containers count as members of `noContainer`, so they can be hidden
  // together like those of a real container.
  const hidden = new Set(boxes.hiddenContainers);
  const nodes = describeNodes(source, boxes, layout).filter(
    ({ objectId }) => !boxes.hiddenObjects?.has(objectId) && !hidden.has(findContainer(objectId) ?? noContainer),
  );
  // Annotations take their places from the graph, not from the diagram of boxes, and are left out
  // if they have none there. The comparison with `undefined` keeps those at 0.
  const placed = boxes.annotations.flatMap((box) => {
    const { x, y } = indexById(layout.decorativeSymbols).get(box.id) ?? {};
    return x === undefined || y === undefined ? [] : [{ ...box, x, y }];
  });
  // The scene is made without boxes, since nodes take their place here. Just its containers and
  // annotations are used.
  const { containers, annotations } = createScene({
    ...boxes,
    boxes: [],
    annotations: placed,
    containerBoxes: layout.buckets,
  });
  const edges = [...describeNesting(source), ...describeRelationships(source, boxes, layout)];

  return {
    layout,
    nodes,
    edges: withLanes(edges.filter(({ from, to }) => indexById(nodes).has(from) && indexById(nodes).has(to))),
    containers,
    annotations,
    findContainer,
    getPropertyBox: createPropertyBoxes(boxes),
    lineNames: showRelationshipName ? (nameAlongTheLine ? 'along' : 'level') : 'none',
    showsAllPropertyBoxes: showPropertiesBoxes,
  };
};

const describeNodes = (
  { model }: DiagramSource,
  boxes: DiagramContent,
  { erd }: GraphViewLayout,
): readonly SceneNode[] => {
  // Without the views in this index, their nodes find no item below and are dropped.
  const views = indexById(isSwitchedOn(boxes.displayOptions, 'hideModelViews') ? undefined : model.views);
  return erd.flatMap((node): readonly SceneNode[] => {
    // The stored layout spells it `isPined`, while the scene uses `isPinned`. Renaming the stored
    // one would lose the pins of saved documents.
    const { id, originId, isPined } = node;
    // A copy has an id of its own, but takes its title, color and category from the original.
    const objectId = originId ?? id;
    const item = indexById(model.collections).get(objectId) ?? views.get(objectId);
    if (!item) return [];
    const color = findBoxColor(model, boxes.boxes, objectId) ?? '';
    const category = views.has(objectId) ? 'view' : 'collection';
    const title = boxes.reader.getTitle(item);
    return [{ kind: 'node', id, objectId, category, title, color, isPinned: isPined === true, ...getNodeArea(node) }];
  });
};

type LooseEdge = Omit<Edge, 'lane'>;

const describeRelationships = (
  { model, target, options }: DiagramSource,
  boxes: DiagramContent,
  { erd }: GraphViewLayout,
): readonly LooseEdge[] => {
  // A recursive relationship would start and end at the same node, so it leads to its copy if the
  // layout has one. Nodes that aren't copies share the key `undefined`, which no relationship asks
  // for.
  const copies = new Map(erd.map(({ id, relationshipId }) => [relationshipId, id]));
  const hidesMasters = isSwitchedOn(boxes.displayOptions, 'hideForeignMaster');
  // Entities are joined as a whole only if the target supports that and doesn't connect fields. If
  // it supports neither, fields win.
  const usualLevel =
    checkFeature(target, 'relationships.connectOnFieldLevel') ||
    !checkFeature(target, 'relationships.connectOnEntityLevel')
      ? 'field'
      : 'entity';

  return (model.relationships ?? []).flatMap((relationship): readonly LooseEdge[] => {
    const { id, name, code, parentCollection = '', childCollection = '', level = usualLevel, lineSize } = relationship;
    const isMaster = relationship.relationshipType === relationshipTypes.foreignMaster;
    if (isMaster && hidesMasters) return [];
    // Only lines between entities have a width of their own, from the size without its sign and up
    // to 10: 25 gives 10, and -3 gives 3. A size that is missing, 0 or not a number ends up as the
    // usual 2, because 0 and `NaN` are both falsy.
    const joinsEntities = level === 'entity';
    return [
      {
        id,
        from: parentCollection,
        to: copies.get(id) ?? childCollection,
        name: (options.namingConvention.displayName === 'technical' && code) || name,
        relationship,
        marks: joinsEntities
          ? [relationship.biDirectional ? 'arrow' : undefined, 'arrow']
          : [relationship.parentCardinality, relationship.childCardinality],
        width: (joinsEntities && Math.min(10, Math.abs(Number(lineSize)))) || usualLineSize,
        color: getLineStyle(relationship, boxes.relationshipStyles).color,
        dashes: isMaster ? [15, 4] : [],
      },
    ];
  });
};

/** Lists each nested entity with those that contain it. */
const describeNesting = ({ model, target }: DiagramSource): readonly LooseEdge[] => {
  if (!hasNestedEntities(target)) return [];
  // The entity's own name for the relation comes first, and then that of its definition if it is a
  // reference. Other values than strings count as no name.
  const getName = (entity: Entity): string => {
    const definition = isReference(entity) ? getDefinitionByReference(entity, model, 'shown') : undefined;
    const relationName = entity.relationName || getProperty(definition, 'relationName');
    return typeof relationName === 'string' ? relationName : '';
  };

  // An entity may list several containing ones. That list takes precedence, and the single parent
  // is used if it is missing or empty.
  return (model.collections ?? []).flatMap((entity) => {
    const { id: from, parentCollection, parentCollections } = entity;
    if (!parentCollection) return [];
    const look = {
      from,
      name: getName(entity),
      marks: [undefined, 'arrow'],
      width: usualLineSize,
      dashes: [4],
    } as const;
    return (parentCollections?.length ? parentCollections : [parentCollection]).map((to) => ({
      ...look,
      id: `${from}${to}`,
      to,
    }));
  });
};

/**
 * Both directions share a key, so lines from `a` to `b` and back are in one group. Three lines in
 * the same direction get the lanes -1, 0 and 1. With one line each way, both get -0.5, which are
 * different sides because each is seen from its own start. Loops keep their sign, as their ends
 * are equal. The result is ordered by groups, not like the input.
 */
const withLanes = (edges: readonly LooseEdge[]): readonly Edge[] =>
  [...Map.groupBy(edges, ({ from, to }) => (from < to ? `${from} ${to}` : `${to} ${from}`)).values()].flatMap((group) =>
    // The side of a line in the opposite direction is reversed, so that all lines between two nodes are beside each
    // other.
    group.map((edge, index) => ({ ...edge, lane: (index - (group.length - 1) / 2) * (edge.from <= edge.to ? 1 : -1) })),
  );

/**
 * Fills and measures a box at the first request and keeps it as long as the graph lives, so
 * changed content needs a new graph.
 */
const createPropertyBoxes = (content: DiagramContent): Graph['getPropertyBox'] => {
  const fill = createBoxFiller(content);
  const known = new Map<Id, SceneBox | undefined>();
  return (id) => {
    // Ids without a box are remembered as `undefined`, so `has` is needed to tell them from those
    // that weren't looked up yet.
    if (!known.has(id)) {
      const stored = indexById(content.boxes).get(id);
      // The size depends on the rows, so the box has to be filled before it is measured.
      const box = stored && fill(stored);
      known.set(id, box && { ...box, ...calculateSize(box, fontRuler), scroll: 0 });
    }
    return known.get(id);
  };
};
