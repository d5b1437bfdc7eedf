/*
 * Builds the nested form of a checkbox tree from a model: containers hold entities, and views and
 * diagram views can be added afterwards. convertModelToTree comes first, and its result is passed
 * on to the functions that add to it. They return new trees and leave the one passed in unchanged,
 * so the steps share no state. Nodes are keyed by id or by heading, which lets a later step find a
 * container again and extend it. Diagram views run the same steps on a subset of the model and
 * hang the result below the model's node.
 */
import { getText } from '../../../config/texts/getText.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Container } from '../../../model/container.ts';
import type { DiagramView } from '../../../model/diagramView.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definition } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { View } from '../../../model/view.ts';
import { filterCollectionsWithWrongParentBucket } from '../../../modelling/entities/entityLists.ts';
import type { CheckTree, CheckTreeNode, ChildrenType } from './checkTree.ts';

/** Under this key these trees have what lies in no container. */
const noBucketKey = 'no-bucket';

/** The headings of the groups, as the target calls them. */
export const getTreeNodeLabels = (target: TargetConfigs) => ({
  modelDiagramLabel: getText(target, 'MODAL_WINDOW___MODEL_DIAGRAM_LABEL'),
  modelGraphDiagramLabel: getText(target, 'MODAL_WINDOW___MODEL_GRAPH_DIAGRAM_LABEL'),
  bucketsLabel: getText(target, 'OBJECT___BROWSER_BUCKET'),
  relationshipsLabel: getText(target, 'OBJECT___BROWSER_RELATIONSHIPS'),
  graphRelationshipsLabel: getText(target, 'MODAL_WINDOW___GRAPH_RELATIONSHIPS_LABEL'),
  viewsLabel: getText(target, 'OBJECT___BROWSER_VIEWS'),
  erDiagramViewLabel: getText(target, 'OBJECT___BROWSER_DIAGRAM_VIEWS'),
  graphDiagramViewLabel: getText(target, 'DOCUMENTATION___GRAPH_DIAGRAM_VIEWS'),
});

interface Choices {
  readonly target: TargetConfigs;
  readonly buckets: readonly Container[];
  /** What is deactivated can't be chosen. */
  readonly disableDeactivatedItems?: boolean;
}

interface TreeContent extends Choices {
  readonly id: string;
  readonly name: string;
  readonly collections: readonly Entity[];
  /** Entities stand below those that they are nested in. */
  readonly useNestedCollections?: boolean;
}

/**
 * The defaults come first, so whatever the caller passes wins, as addBucketLabels needs for its
 * checked heading.
 */
const createNode = (node: Pick<CheckTreeNode, 'id' | 'name'> & Partial<CheckTreeNode>): CheckTreeNode => ({
  checkbox: true,
  checked: false,
  ...node,
});

/**
 * Ids must be unique among siblings: of two nodes with the same id, the later replaces the earlier
 * and takes its place in the order.
 */
const toTree = (nodes: readonly CheckTreeNode[]): CheckTree => Object.fromEntries(nodes.map((node) => [node.id, node]));

/** One node with the containers in it, and in each its entities. */
export const convertModelToTree = (content: TreeContent): CheckTree => {
  const { id, name, collections, buckets } = content;
  // An entity with a missing or empty bucketId goes under the shared key.
  const byContainer = Map.groupBy(collections, ({ bucketId }) => bucketId || noBucketKey);
  // Containers keep the order of the list, even those without entities, and the extra one comes
  // last, if an entity needs it. With buckets a and b and one entity outside them, the ids are a,
  // b, no-bucket. An entity whose bucketId is not in the list gets no row.
  const ids = [...buckets.map((bucket) => bucket.id), ...(byContainer.has(noBucketKey) ? [noBucketKey] : [])];
  const containers = ids.map((bucketId) => ({
    ...createContainer(content, bucketId),
    children: getEntityNodes(content, byContainer.get(bucketId) ?? []),
  }));

  return { [id]: createNode({ id, name, childrenType: 'bucket', children: toTree(containers) }) };
};

const getEntityNodes = (
  { useNestedCollections, disableDeactivatedItems }: TreeContent,
  entities: readonly Entity[],
): CheckTree => {
  const known = indexById(entities);
  // A parent counts only if it is among these entities, that is, in the same container. An entity
  // whose parent lies elsewhere therefore moves to the top level instead of vanishing. Without
  // nesting, everything is grouped at the top.
  const byParent = Map.groupBy(entities, ({ parentCollection = '' }) =>
    useNestedCollections && known.has(parentCollection) ? parentCollection : '',
  );
  // Recurses from parent to child. Entities that are nested in each other in a circle are not
  // reached from the top, so they can't make this run endlessly, but they get no row either.
  const getBelow = (parentId: Id): CheckTree =>
    toTree(
      (byParent.get(parentId) ?? []).map((entity) =>
        createNode({
          id: entity.id,
          name: entity.collectionName,
          childrenType: 'collection',
          disabled: disableDeactivatedItems === true && entity.isActivated === false,
          ...(byParent.has(entity.id) && { children: getBelow(entity.id) }),
        }),
      ),
    );

  return getBelow('');
};

const createContainer = ({ target, buckets, disableDeactivatedItems }: Choices, id: Id): CheckTreeNode => {
  // The key for "no container" finds no bucket here, so that node gets the fallback name and is
  // not disabled. For a bucket, a missing isActivated counts as active, since only an explicit
  // false disables it.
  const bucket = indexById(buckets).get(id);

  return createNode({
    id,
    name: bucket?.name ?? getText(target, 'OBJECT___BROWSER_NOT_IN_BUCKET'),
    childrenType: 'collection',
    disabled: disableDeactivatedItems === true && bucket?.isActivated === false,
  });
};

interface ShownViews extends Choices {
  readonly modelTree: CheckTree;
  readonly views: readonly View[];
  readonly allViewsDisabled?: boolean;
}

/** Puts the views into their containers, apart from the entities. */
export const addViewsToTree = ({ modelTree, views, ...choices }: ShownViews): CheckTree => {
  const byContainer = Map.groupBy(views, ({ bucketId }) => bucketId || noBucketKey);

  return Object.fromEntries(
    Object.entries(modelTree).map(([topKey, top]) => {
      // A copy, because the loop assigns into it and the tree passed in must stay as it is.
      const children = { ...top.children };
      for (const [key, members] of byContainer) {
        // A container that holds views but is not yet in the tree is created here. One without
        // views is not touched, so its entities stay directly below it, without group headings.
        children[key] = addViewsToContainer(choices, children[key] ?? createContainer(choices, key), topKey, members);
      }
      return [topKey, { ...top, children }];
    }),
  );
};

const addViewsToContainer = (
  { target, allViewsDisabled = false, disableDeactivatedItems }: Omit<ShownViews, 'modelTree' | 'views'>,
  container: CheckTreeNode,
  topKey: string,
  views: readonly View[],
): CheckTreeNode => {
  const { children = {}, id, disabled: isContainerDisabled = false } = container;
  // Views follow their container: if it is disabled, so are the views added to it, whether or not
  // they are deactivated themselves.
  const isDisabled = allViewsDisabled || isContainerDisabled;
  // Tells by the fixed keys, not by the translated names, whether the children were split into
  // groups before. If so, they are kept, and new views join the existing group instead of
  // everything being wrapped a second time.
  const isGrouped = 'collections' in children || 'views' in children;
  const createGroup = (
    key: 'collections' | 'views',
    name: string,
    members: CheckTree,
    disabled: boolean,
  ): CheckTreeNode =>
    createNode({ id: `${topKey}${id}${key}`, name, childrenType: 'collection', children: members, disabled });
  const entities = isGrouped
    ? children
    : {
        collections: createGroup(
          'collections',
          getText(target, 'OBJECT___BROWSER_COLLECTION'),
          children,
          Object.keys(children).length === 0,
        ),
      };
  const added = views.map((view) =>
    createNode({
      id: view.id,
      name: view.name,
      childrenType: 'collection',
      isView: true,
      disabled: isDisabled || (disableDeactivatedItems === true && view.isActivated === false),
    }),
  );
  const group = children['views'] ?? createGroup('views', getText(target, 'OBJECT___BROWSER_VIEWS'), {}, isDisabled);

  return {
    ...container,
    children: { ...entities, views: { ...group, children: { ...group.children, ...toTree(added) } } },
  };
};

interface ShownDiagramViews extends ShownViews {
  readonly modelId: Id;
  readonly diagramViews: readonly DiagramView[];
  readonly collections: readonly Entity[];
  readonly shouldAddViews?: boolean;
  readonly useNestedCollections?: boolean;
}

/** Adds a heading with the diagram views, each with what it shows. */
export const addDiagramViewsToTree = (request: ShownDiagramViews): CheckTree => {
  const { target, modelTree, modelId, diagramViews, shouldAddViews, views, buckets, collections, ...choices } = request;
  const name = getText(target, 'OBJECT___BROWSER_DIAGRAM_VIEWS');
  const trees = diagramViews.map((diagramView) => {
    const [entities, containers] = [new Set(diagramView.entities), new Set(diagramView.buckets)];
    // Used for entities and views alike: a diagram view lists the ids of both in its entities.
    const isShown = ({ id }: { readonly id: Id }): boolean => entities.has(id);
    const content = { ...choices, target, buckets: buckets.filter(({ id }) => containers.has(id)) };
    const tree = convertModelToTree({
      ...content,
      id: diagramView.id,
      name: diagramView.name,
      collections: collections.filter(isShown),
    });
    // Views have to be added before the level headings, because addViewsToTree looks for
    // containers directly below the top node. After the headings it would find a heading there
    // instead.
    const withViews = shouldAddViews
      ? addViewsToTree({ ...content, modelTree: tree, views: views.filter(isShown) })
      : tree;
    return addEntityLevelNodesToTree(target, withViews, diagramView.id);
  });
  const heading = createNode({
    id: name,
    name,
    childrenType: 'diagramView',
    lastItem: true,
    children: Object.assign({}, ...trees) as CheckTree,
  });
  const model = modelTree[modelId];

  // Without a node for modelId there is nowhere to hang the heading, so the tree comes back
  // unchanged. The heading's name is also its key, so adding it again replaces the earlier one.
  return model
    ? { ...modelTree, [modelId]: { ...model, children: { ...model.children, [name]: heading } } }
    : modelTree;
};

/** Puts headings between containers and entities and what holds them: "Databases", "Collections". */
export const addEntityLevelNodesToTree = (target: TargetConfigs, tree: CheckTree, idPrefix: string): CheckTree =>
  Object.fromEntries(
    Object.entries(tree).map(([key, node]) => {
      const label = getGroupLabel(target, node.childrenType);
      // Stops at a node without children, or whose children are neither containers nor entities,
      // and keeps all below it as it is. An empty set of children still gets its heading.
      if (!node.children || !label) return [key, node];

      const children = addEntityLevelNodesToTree(target, node.children, idPrefix);
      const isGrouped = Object.values(node.children).some(({ name }) => name === label);
      // The prefix keeps headings apart when several diagram views show the same container: views
      // d1 and d2 with container b1 give ids starting with d1b1 and d2b1.
      const group = createNode({ id: `${idPrefix}${node.id}${label}`, name: label, children });
      return [key, { ...node, children: isGrouped ? children : { [label]: group } }];
    }),
  );

const getGroupLabel = (target: TargetConfigs, childrenType: ChildrenType | undefined): string | undefined => {
  if (childrenType === 'bucket') return getText(target, 'OBJECT___BROWSER_BUCKET');

  return childrenType === 'collection' ? getText(target, 'OBJECT___BROWSER_COLLECTION') : undefined;
};

/** Adds all containers with their entities under one heading, checked. */
export const addBucketLabels = (
  target: TargetConfigs,
  tree: CheckTree,
  collections: readonly Entity[],
  buckets: readonly Container[],
): CheckTree => {
  const label = getText(target, 'OBJECT___BROWSER_BUCKET');
  const placed = filterCollectionsWithWrongParentBucket(collections, buckets);
  const content = convertModelToTree({
    target,
    id: label,
    name: label,
    collections: placed,
    buckets,
    useNestedCollections: true,
  });

  // The label serves as id and key of the converted tree, so content[label] is its single top
  // node. An entry that the given tree already has under this label is replaced.
  return {
    ...tree,
    [label]: createNode({ ...content[label], id: label, name: label, checked: true, labelElement: 'Collections' }),
  };
};

/** Definitions to choose from. Of a description in structures, only what belongs to its source can be chosen. */
export const convertDefinitionsToTree = ({
  parentName,
  parentId,
  definitions,
}: {
  readonly parentName: string;
  readonly parentId: Id;
  readonly definitions: readonly Definition[];
}): CheckTree => {
  const toNode = ({ id, name = '' }: Pick<Definition, 'id' | 'name'>): CheckTreeNode => createNode({ id, name });
  // One definition without structureType is enough to have the whole list shown flat.
  const isStructured = definitions.length > 0 && definitions.every((definition) => definition['structureType']);
  // Takes at most one source, the first in the list. If no structure is marked as source, the
  // parent node is left without children.
  const source = isStructured ? definitions.filter(({ quorvelanMeta }) => quorvelanMeta?.source).slice(0, 1) : [];
  // Goes one level down: the source's properties become leaves, and what those contain is not
  // shown.
  const children = isStructured
    ? source.map((definition) => ({
        ...toNode(definition),
        children: toTree((definition.properties ?? []).map(toNode)),
      }))
    : definitions.map(toNode);

  return { [parentId]: createNode({ id: parentId, name: parentName, children: toTree(children) }) };
};
