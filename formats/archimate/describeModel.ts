/*
 * Turns the model of a script job into plain elements, relationships and views, which both
 * ArchiMate formats write without looking at the model again. The entities are settled first,
 * because the relationships, the folders and the nodes of the views are all filtered by them. The
 * views come last, since their connections are picked from the finished relationships. References
 * work by prepared ids, so each end of a relationship has to be prepared in the same way as the id
 * of its element.
 */
import { checkFeature } from '../../config/features/features.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { DiagramViewLayout, Point } from '../../model/layout.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import type { ChosenContainer, ScriptJob } from '../writing/writer.ts';

/** The model as both formats need it. All ids are valid in XML, and unique. */
export interface ArchimateModel extends Named {
  /**
   * Only containers that hold at least one of the described entities become folders.
   */
  readonly folders: readonly (Named & { readonly elements: readonly Named[] })[];
  /** The elements without a container. */
  readonly elements: readonly Named[];
  readonly relationships: readonly ArchimateRelationship[];
  readonly views: readonly ArchimateView[];
}

export interface Named {
  readonly id: string;
  readonly name: string;
  readonly documentation: string;
}

export interface ArchimateRelationship extends Named {
  readonly source: string;
  readonly target: string;
  readonly isSpecialization: boolean;
  readonly isDirected: boolean;
}

export interface ArchimateView extends Named {
  /**
   * The id belongs to the box in this one view, while `element` is the id of what it shows. An
   * element can thus be in several views.
   */
  readonly nodes: readonly (Point & { readonly id: string; readonly element: string })[];
  /** The relationships between the nodes, by the ids of these. */
  readonly connections: readonly {
    readonly id: string;
    readonly relationship: string;
    readonly source: string;
    readonly target: string;
  }[];
}

export const nodeSize = { width: 120, height: 55 };

export const describeModel = (job: ScriptJob, containers: readonly ChosenContainer[]): ArchimateModel => {
  const { model } = job;
  const entities = addSupertypes(
    model.collections ?? [],
    containers.flatMap((chosen) => chosen.entities),
  );
  // Without this option, the views have no connections either, as these are taken from the same
  // list.
  const relationships = job.options.additionalOptions?.['includeRelationships']
    ? describeRelationships(job, entities)
    : [];
  // An entity whose container is missing from the model is grouped under the empty id, like one
  // that has none. Otherwise it would be in no folder and not among the loose elements, but
  // relationships could still refer to it.
  const byContainer = Map.groupBy(entities, ({ bucketId = '' }) =>
    indexById(model.buckets).has(bucketId) ? bucketId : '',
  );
  const describeEntities = (bucketId: Id) =>
    (byContainer.get(bucketId) ?? []).map((entity) => describe({ ...entity, name: getName(entity) }));

  return {
    ...describe({ ...model, name: model.modelName, description: describeWithLink(job) }),
    folders: (model.buckets ?? []).flatMap((container) =>
      byContainer.has(container.id) ? { ...describe(container), elements: describeEntities(container.id) } : [],
    ),
    elements: describeEntities(''),
    relationships,
    views: listViews(job).flatMap((view) => describeView(view, entities, relationships)),
  };
};

const describeWithLink = ({ model: { description }, modelLink }: ScriptJob): string =>
  [description, modelLink].filter((text) => typeof text === 'string' && text).join('\n\n');

/** Adds the supertypes of entities that are specializations. */
const addSupertypes = (all: readonly Entity[], chosen: readonly Entity[]): readonly Entity[] => {
  // Only direct supertypes are added, because the set holds just the chosen ids and does not grow.
  // The result keeps the order of the model, and an entity that is both chosen and a supertype
  // appears once.
  const ids = new Set(chosen.map(({ id }) => id));
  return all.filter(({ id, childCollection = [] }) => ids.has(id) || childCollection.some((child) => ids.has(child)));
};

/**
 * A description that is not a text becomes an empty one, which the writers leave out.
 */
const describe = (item: { readonly id: Id; readonly name?: string; readonly description?: unknown }): Named => ({
  id: prepareId(item.id),
  name: item.name ?? '',
  documentation: typeof item.description === 'string' ? item.description : '',
});

/** In XML, ids begin with a letter. */
const prepareId = (...ids: readonly Id[]): string => `id-${ids.join('-').replace(/[^\w.-]/g, '_')}`;

const describeRelationships = (
  { target, model }: ScriptJob,
  entities: readonly Entity[],
): readonly ArchimateRelationship[] => {
  const known = indexById(entities);
  const edges = indexById(model.graphConnections);
  const associations = (model.relationships ?? []).flatMap((relationship) => {
    const { id, parentCollection = '', childCollection = '', biDirectional } = relationship;
    // Both ends must be among the described entities, or the file would refer to an element that
    // it does not contain.
    if (!known.has(parentCollection) || !known.has(childCollection)) return [];

    const ends = { source: prepareId(parentCollection), target: prepareId(childCollection) };
    // An association is directed only if the model lists it among its graph connections and it is
    // not marked as going both ways.
    return { ...describe(relationship), ...ends, isSpecialization: false, isDirected: edges.has(id) && !biDirectional };
  });
  if (!checkFeature(target, 'nestedCollections.subclassRelationships')) return associations;

  // A specialization has no id of its own, so it is made of both ends: child 3 of entity 2 gives
  // id-3-2. It points from the subtype to the supertype.
  const specializations = entities.flatMap(({ id, childCollection = [], relationName }) =>
    childCollection
      .filter((child) => known.has(child))
      .map((child) => ({
        id: prepareId(child, id),
        name: typeof relationName === 'string' ? relationName : '',
        documentation: '',
        source: prepareId(child),
        target: prepareId(id),
        isSpecialization: true,
        isDirected: false,
      })),
  );
  return [...associations, ...specializations];
};

interface Drawn extends Named {
  readonly boxes: readonly (Point & { readonly id: Id })[];
}

/** The diagrams that were asked for. */
const listViews = ({ target, model, layout, options: { additionalOptions = {} } }: ScriptJob): readonly Drawn[] => {
  // Without a layout there are no positions, so the model is written without diagrams.
  if (!layout) return [];

  const views = indexById(model.diagramViews);
  const drawView = (drawn: DiagramViewLayout): readonly Drawn[] => {
    const view = views.get(drawn.id);
    // A layout may be there for a view that the model does not have. It is skipped.
    if (!view) return [];

    const { id, name, documentation } = describe(view);
    const graphName = `${name}${getTargetText(target, 'ARCHIMATE__GRAPH_VIEW_NAME_SUFFIX')}`;
    return [
      { id, name, documentation, boxes: drawn.entities },
      { id: prepareId('graph', view.id), name: graphName, documentation, boxes: drawn.graphView?.erd ?? [] },
    ];
  };
  const drawModel = (id: string, name: string, boxes: Drawn['boxes'] = []): Drawn => ({
    id: prepareId(id),
    name,
    documentation: '',
    boxes,
  });
  // For a single view, its own option decides if it is set, even to false. The general one counts
  // only when that is missing.
  return [
    ...(additionalOptions['includeModelDiagram']
      ? [drawModel('main-erd-view', getTargetText(target, 'CENTRAL_PANE___TAB_DIAGRAM_VIEW'), layout.erd)]
      : []),
    ...(additionalOptions['includeModelGraphDiagram']
      ? [
          drawModel(
            'main-graph-view',
            getTargetText(target, 'CENTRAL_PANE___TAB_GRAPH_DIAGRAM_VIEW'),
            layout.graphView?.erd,
          ),
        ]
      : []),
    ...(layout.diagramViews ?? [])
      .filter(({ id }) => additionalOptions[`includeDiagramViews${id}`] ?? additionalOptions['includeDiagramViews'])
      .flatMap(drawView),
  ];
};

/** All boxes have the same size there, so they are moved closer together. The first is placed in the corner. */
const scale = 1.4;
const margin = 50;

const describeView = (
  { boxes, ...named }: Drawn,
  entities: readonly Entity[],
  relationships: readonly ArchimateRelationship[],
): readonly ArchimateView[] => {
  // When a node has copies, the map keeps the place of the last one. Boxes of entities that are
  // not described are dropped before the corner is measured, so they leave no gap.
  const known = indexById(entities);
  // A graph may have copies of a node.
  const shown = [...new Map(boxes.filter(({ id }) => known.has(id)).map((box) => [box.id, box])).values()];
  // A view with nothing to show is left out. This also means that the minimum below is never taken
  // of an empty list.
  if (shown.length === 0) return [];

  const left = shown.reduce((least, { x }) => Math.min(least, x), Infinity);
  const top = shown.reduce((least, { y }) => Math.min(least, y), Infinity);
  // The id of the view comes first, as the same element or relationship may be drawn in several
  // views and ids must be unique in the file.
  const getNodeId = (element: string): string => `${named.id}-${element}`;
  const nodes = shown.map(({ id, x, y }) => ({
    id: getNodeId(prepareId(id)),
    element: prepareId(id),
    x: Math.round((x - left) / scale + margin),
    y: Math.round((y - top) / scale + margin),
  }));
  const elements = new Set(nodes.map(({ element }) => element));
  // A connection needs both of its ends in this view. Its source and target are ids of nodes here,
  // not of elements.
  const connections = relationships
    .filter(({ source, target }) => elements.has(source) && elements.has(target))
    .map(({ id, source, target }) => ({
      id: getNodeId(id),
      relationship: id,
      source: getNodeId(source),
      target: getNodeId(target),
    }));
  return [{ ...named, nodes, connections }];
};
