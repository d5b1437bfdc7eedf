/*
 * Turns a model into the nodes of a check tree. Below the model stand its containers with their
 * entities and views and, if wanted, headings for relationships, graph connections, definitions
 * and diagram views. One ModelChoice is handed through the helpers, and a diagram view runs the
 * container step again on a model reduced to what it shows. Items keep their model ids there, so
 * an entity met in both places is one choice, while headings get ids made from text keys or
 * container ids.
 */
import type { TargetConfigs } from '../../../config/target.ts';
import { findText, getTargetText, type TextKey } from '../../../config/texts/getText.ts';
import { inheritDeactivation } from '../../../formats/writing/deactivated.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definition } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { findSourceStructure } from '../../../modelling/references/definitionSources.ts';
import type { CheckNode } from './checkTree.ts';

/**
 * What to offer, and from which model. A group that isn't asked for is left out, and so is one
 * that turns out empty.
 */
export interface ModelChoice {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly withViews?: boolean;
  readonly withRelationships?: boolean;
  readonly withGraphConnections?: boolean;
  readonly withDefinitions?: boolean;
  /** Each with the entities and views that it shows. */
  readonly withDiagramViews?: boolean;
  /** What is deactivated can't be chosen. */
  readonly disableDeactivatedItems?: boolean;
  /**
   * Bars deactivated views while deactivated entities can still be chosen. By itself it doesn't
   * carry an entity's deactivation over to its views.
   */
  readonly disableDeactivatedViews?: boolean;
}

/** Stands for the container of what lies in none. */
export const noContainerNodeId = 'no-bucket';

/** One node for the model, and in it what a dialog offers to choose from. Items have their own ids. */
export const convertModelToTree = (given: ModelChoice): readonly CheckNode[] => {
  // Comes first, so that the containers and the diagram views both see the marked views.
  const choice = given.disableDeactivatedItems ? { ...given, model: withLostViews(given.model) } : given;
  const { target, model } = choice;
  // Gives a list of one heading or none, ready to be spread. The text key serves as the id.
  const heading = (isWanted: boolean | undefined, text: TextKey, node: Partial<CheckNode>) =>
    isWanted && node.children?.length ? [{ id: text, name: findText(target, text) ?? '', ...node }] : [];
  const lines = (items: readonly Item[] = []) => items.map((item) => toNode(choice, item, 'relationship'));

  // In the order of display. Empty headings are gone already, so the length tells below whether
  // the containers need a heading, too.
  const others = [
    ...heading(choice.withRelationships, 'MODAL_WINDOW___RELATIONSHIPS_LABEL', {
      childrenType: 'graphConnection',
      children: lines(model.relationships),
    }),
    ...heading(choice.withGraphConnections, 'MODAL_WINDOW___GRAPH_RELATIONSHIPS_LABEL', {
      childrenType: 'graphConnection',
      // An edge is called as its relationship is.
      children: lines(model.graphConnections?.map((edge) => indexById(model.relationships).get(edge.id) ?? edge)),
    }),
    ...heading(choice.withDefinitions, 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS', {
      children: convertDefinitionsToTree(model.definitions?.properties ?? []),
    }),
    ...heading(choice.withDiagramViews, 'OBJECT___BROWSER_DIAGRAM_VIEWS', {
      children: choice.withDiagramViews ? getDiagramViewNodes(choice) : [],
    }),
  ];
  // Without any container this is an empty list, not a missing one, so the model itself doesn't
  // become a choice.
  const containers = { childrenType: 'bucket', children: getContainerNodes(choice) } as const;
  // Beside other headings, the containers have one of their own.
  const content =
    others.length > 0
      ? { note: '', children: [...heading(true, 'OBJECT___BROWSER_BUCKET', containers), ...others] }
      : containers;
  return [{ id: model.id, name: model.modelName, kind: 'model', ...content }];
};

/** What leaves out an entity leaves out its views. */
const withLostViews = (model: Model): Model => {
  const entities = indexById(inheritDeactivation(model).collections);
  // A missing isActivated counts as activated, and a view whose entity isn't found stays as it is.
  const views = mapList(model.views ?? [], (view) =>
    entities.get(view.viewOn ?? '')?.isActivated === false ? { ...view, isActivated: false } : view,
  );
  // The entities go back unmarked: in the tree, a disabled one already bars those nested below it.
  return { ...model, views };
};

/**
 * What buckets, entities, views and relationships have in common. Entities carry their name
 * elsewhere, so their caller fills it in.
 */
interface Item {
  readonly id: string;
  readonly name?: string | undefined;
  readonly isActivated?: boolean | undefined;
}

const toNode = (
  { target, disableDeactivatedItems, disableDeactivatedViews }: ModelChoice,
  item: Item,
  kind: NonNullable<CheckNode['kind']>,
): CheckNode => ({
  id: item.id,
  name: item.name ?? '',
  kind,
  ...((disableDeactivatedItems || (disableDeactivatedViews && kind === 'view')) &&
    item.isActivated === false && { disabled: true, note: getTargetText(target, 'TOOLTIPS___DEACTIVATED_ITEM') }),
});

/** Where a container has views, they and its entities each stand under a heading. */
const getContainerNodes = (choice: ModelChoice): readonly CheckNode[] => {
  const { target, model, withViews } = choice;
  const known = indexById(model.buckets);
  const getBucketId = ({ bucketId = '' }: { readonly bucketId?: string | undefined }) =>
    known.has(bucketId) ? bucketId : noContainerNodeId;
  const entitiesOf = Map.groupBy(model.collections ?? [], getBucketId);
  // Unwanted views make an empty map, and then no container gets the two headings.
  const viewsOf = Map.groupBy((withViews && model.views) || [], getBucketId);
  const hasLoose = entitiesOf.has(noContainerNodeId) || viewsOf.has(noContainerNodeId);
  const loose = hasLoose
    ? [{ id: noContainerNodeId, name: getTargetText(target, 'OBJECT___BROWSER_NOT_IN_BUCKET') }]
    : [];

  // The container for loose items comes last.
  return [...(model.buckets ?? []), ...loose].map((container): CheckNode => {
    const node = toNode(choice, container, 'bucket');
    const entities = getEntityNodes(choice, entitiesOf.get(container.id) ?? []);
    const views = (viewsOf.get(container.id) ?? []).map((view) => toNode(choice, view, 'view'));
    // An empty container gets no children property, which makes it a choice of its own and lets
    // diagram views drop it.
    if (views.length === 0)
      return entities.length > 0 ? { ...node, childrenType: 'collection', children: entities } : node;

    // The container's id goes into both ids to keep them apart between containers: "b" gives
    // "bcollections" and "bviews".
    const groups = [
      {
        id: `${node.id}collections`,
        name: getTargetText(target, 'OBJECT___BROWSER_COLLECTION'),
        childrenType: 'collection',
        children: entities,
      },
      {
        id: `${node.id}views`,
        name: getTargetText(target, 'OBJECT___BROWSER_VIEWS'),
        childrenType: 'view',
        children: views,
      },
    ] as const;
    return { ...node, note: '', children: groups.filter(({ children }) => children.length > 0) };
  });
};

/** Entities stand below those that they are nested in. */
const getEntityNodes = (choice: ModelChoice, entities: readonly Entity[]): readonly CheckNode[] => {
  // Only entities of the same container are known here, so one whose parent lies elsewhere stands
  // at the top.
  const known = indexById(entities);
  // The empty key collects the top level. With "l" nested in "o", the groups are "" with "o", and
  // "o" with "l".
  const byParent = Map.groupBy(entities, ({ parentCollection = '' }) =>
    known.has(parentCollection) ? parentCollection : '',
  );
  // An entity with others below it stays a choice of its own, so it can be checked without them.
  const getBelow = (parentId: string): readonly CheckNode[] =>
    (byParent.get(parentId) ?? []).map((entity) => ({
      ...toNode(choice, { ...entity, name: entity.collectionName }, 'collection'),
      ...(byParent.has(entity.id) && { isOwnChoice: true, childrenType: 'collection', children: getBelow(entity.id) }),
    }));
  return getBelow('');
};

const getDiagramViewNodes = (choice: ModelChoice): readonly CheckNode[] => {
  const { model } = choice;
  return (model.diagramViews ?? []).map(({ id, name, entities }) => {
    // The one list of ids covers entities and views alike.
    const shown = new Set(entities);
    const collections = (model.collections ?? []).filter((entity) => shown.has(entity.id));
    const views = (model.views ?? []).filter((view) => shown.has(view.id));
    // The buckets stay complete, and those left empty are filtered out below. A nested entity
    // whose parent isn't shown moves to the top.
    const containers = getContainerNodes({ ...choice, model: { ...model, collections, views } });
    return {
      id,
      name,
      kind: 'diagramView',
      childrenType: 'bucket',
      children: containers.filter(({ children }) => children),
    };
  });
};

/** In a description in structures, only what belongs to its source can be chosen. */
export const convertDefinitionsToTree = (definitions: readonly Definition[]): readonly CheckNode[] => {
  const toLeaf = ({ id, name = '' }: Item): CheckNode => ({ id, name });
  const source = findSourceStructure(definitions);
  // A source without properties gets an empty list, and so offers nothing to choose. Properties
  // are listed one level deep.
  return source ? [{ ...toLeaf(source), children: (source.properties ?? []).map(toLeaf) }] : definitions.map(toLeaf);
};

/**
 * The singular first, then the plural. Nodes without a childrenType are counted as items.
 */
const countWords = {
  collection: ['MODAL_WINDOW___CONTAIN_COLLECTION', 'MODAL_WINDOW___CONTAIN_COLLECTIONS'],
  bucket: ['MODAL_WINDOW___CONTAIN_BUCKET', 'MODAL_WINDOW___CONTAIN_BUCKETS'],
  view: ['MODAL_WINDOW___CONTAIN_VIEW', 'MODAL_WINDOW___CONTAIN_VIEWS'],
  graphConnection: ['TOOLTIPS___RELATIONSHIP', 'PROPERTIES_PANE___RELATIONSHIP'],
  collectionVersion: ['MODAL_WINDOW___CONTAIN_COLLECTION_VERSION', 'MODAL_WINDOW___CONTAIN_COLLECTION_VERSIONS'],
  other: ['MODAL_WINDOW___ITEM', 'MODAL_WINDOW___ITEMS'],
} as const;

/** What stands behind a row's name: " (3 collections)". */
export const getChildrenCountLabel = (
  target: TargetConfigs | undefined,
  { children = [], childrenType }: CheckNode,
): string => {
  const [one, many] = countWords[childrenType ?? 'other'];
  // Counts direct children, so nested entities don't add to the number.
  const { length } = childrenType === 'collection' ? children.filter(({ kind }) => kind !== 'view') : children;
  return length === 0 ? '' : ` (${length} ${getTargetText(target, length === 1 ? one : many)})`;
};
