/*
 * Builds the tree of branches from which growRows makes the rows of the object browser.
 * getModelRows joins the request with the grouped objects and three identity tokens into one
 * Scope, and the function of each section reads from that: diagram views, containers,
 * relationships, definitions, decorative symbols. What lies below a branch sits behind a
 * getChildren callback, so it is worked out only when that is called. A branch has a path, from
 * which its row gets its key, and mostly a selection; the two can differ for the same object.
 */
import { rememberLastTwo } from '../../../common/memoize.ts';
import { checkFeature } from '../../../config/features/features.ts';
import { getTargetText, type TextKey } from '../../../config/texts/getText.ts';
import { findSymbol } from '../../../diagrams/scene/referredSymbols.ts';
import type { Definitions, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { getMostFields } from '../../../modelling/references/unfoldingDepth.ts';
import { checkHasTwoTypesOfRelationships, filterRelationshipsByType } from '../../../modelling/relationships/rules.ts';
import { getEntityBranches, getDefinitions } from './entityBranches.ts';
import { getFieldBranches, getDefinitionBranches, type DefinitionBlock } from './fieldBranches.ts';
import { groupByContainer } from './groupByContainer.ts';
import { growRows, type Branch } from './growRows.ts';
import type { RowList } from './rowList.ts';
import { getHeading, sort, type Heading, type Scope, type TreeRequest } from './treeScope.ts';
import { noContainerId } from './treeRow.ts';

/** All rows of the object browser, as if nothing were collapsed. */
export const getModelRows = (request: TreeRequest): RowList => {
  const { model, target } = request;
  const { definitions, externalDefinitions, vodaravoDefinitions } = model;
  // The part that all three tokens share: another target or another sortPrimaryKeysToTop renews
  // it, and the other two with it, since they take it as an argument.
  const itself = getSameScope(target, request.sortPrimaryKeysToTop);
  const scope: Scope = {
    ...request,
    groups: groupByContainer(target, model, request.diagramId),
    keptWith: {
      itself,
      definitions: getScopeOfDefinitions(
        itself,
        definitions,
        externalDefinitions,
        vodaravoDefinitions,
        getMostFields(model),
      ),
      entities: getScopeOfEntities(itself, model),
    },
  };

  return growRows(scope, {
    category: 'model',
    item: { id: model.id, name: model.modelName, code: model.code, quorvelanMeta: model.quorvelanMeta },
    path: [model.id],
    selection: { category: 'model', path: [] },
    // The order here is the order on screen. The loose container is added after the sorted ones,
    // so it stays behind them even when objects are sorted by name.
    getChildren: () => [
      ...getDiagramViews(scope),
      ...sort(scope, scope.groups.containers).map((container) => getContainer(scope, container)),
      ...scope.groups.looseContainer.map((container) => getContainer(scope, container)),
      ...getRelationships(scope),
      ...getModelDefinitions(scope),
      ...getDecorativeSymbols(scope),
    ],
  });
};

/**
 * The body ignores its arguments: they are only the key of the memo, and what counts is which
 * object comes back. Without the memo each call would give a new object, and rows kept with the
 * former one would have to be made again.
 */
const getSameScope = rememberLastTwo((..._parts: readonly unknown[]): object => ({}));
/**
 * An edit that leaves the definitions and the result of getMostFields as they were gives the same
 * object, so the rows of definitions outlive it.
 */
const getScopeOfDefinitions = rememberLastTwo((..._parts: readonly unknown[]): object => ({}));
/**
 * Takes the whole model, so a new model object renews it, whatever the edit was.
 */
const getScopeOfEntities = rememberLastTwo((..._parts: readonly unknown[]): object => ({}));

const getDiagramViews = (scope: Scope): readonly Branch[] => {
  const { target, model } = scope;
  const views = sort(scope, model.diagramViews ?? []);
  if (views.length === 0) return [];

  return [
    getHeading({
      name: getTargetText(target, 'OBJECT___BROWSER_DIAGRAM_VIEWS'),
      path: [model.id, 'diagramViews'],
      count: views.length,
      getChildren: () =>
        views.map((view) => ({
          category: 'diagramView',
          item: view,
          path: [view.id],
          selection: { category: 'diagramView', path: [view.id] },
        })),
    }),
  ];
};

const getContainer = (scope: Scope, container: TreeItem): Branch => {
  const { target, groups } = scope;
  const { id } = container;
  // The container for objects without one has a fixed id in place of a real one. Its row gets a
  // category of its own and no selection, as there is no object behind it to select.
  const isPseudo = id === noContainerId;
  const entities = sort(scope, groups.entities.get(id) ?? []);
  const views = sort(scope, groups.views.get(id) ?? []);
  const relationships = sort(scope, groups.relationships.get(id) ?? []);

  const headings: readonly Heading[] = [
    {
      name: getTargetText(target, 'OBJECT___BROWSER_COLLECTION'),
      path: [id, 'collections'],
      count: entities.length,
      getChildren: () => getEntityBranches(scope, entities, [id, 'collections']),
    },
    {
      name: getTargetText(target, 'OBJECT___BROWSER_VIEWS'),
      path: [id, 'views'],
      count: views.length,
      getChildren: () => views.map((view) => getView(scope, view)),
    },
    {
      name: getTargetText(target, 'OBJECT___BROWSER_BUCKET_RELATIONSHIPS'),
      path: [id, 'relationships'],
      count: relationships.length,
      // The container's id goes along because it becomes part of the row's path.
      getChildren: () => relationships.map((relationship) => getEntityRelationship(scope, relationship, id)),
    },
  ];
  return {
    category: isPseudo ? 'undefined-bucket' : 'bucket',
    item: container,
    path: [id],
    ...(!isPseudo && { selection: { category: 'bucket', path: [id] } }),
    // Kinds without objects get no heading: with 3 entities, 0 views and 2 relationships, the
    // headings for entities and relationships remain. The counts are known beforehand, so no child
    // is made to decide this.
    getChildren: () => headings.filter(({ count }) => count > 0).map(getHeading),
  };
};

const getView = ({ model }: Scope, view: TreeItem): Branch => ({
  category: 'view',
  item: view,
  path: [view.id],
  selection: { category: 'view', path: [view.id] },
  getChildren: () => getFieldBranches({ model, holder: view, path: [view.id] }),
});

/** An edge of a graph has fields of its own. */
const getEntityRelationship = ({ model }: Scope, relationship: RelationshipRecord, containerId: Id): Branch => {
  const { id } = relationship;
  // An edge and its relationship share their id. Where an edge is found, the row takes its
  // category and unfolds into its fields; otherwise it has no getChildren and nothing below it.
  // The path begins with the container, so one relationship under two containers would still have
  // two keys, while the selection is the relationship's id alone.
  const connection = indexById(model.graphConnections).get(id);

  return {
    category: connection ? 'graphConnection' : 'relationship',
    item: relationship,
    path: [containerId, id],
    selection: { category: connection ? 'graphConnection' : 'relationship', path: [id] },
    ...(connection && { getChildren: () => getFieldBranches({ model, holder: connection, path: [id] }) }),
  };
};

/** All relationships of the model. Where those between entities are edges with data, they stand in their containers. */
const getRelationships = (scope: Scope): readonly Branch[] => {
  const { target, model, groups } = scope;
  // Data without connections on field level means that the relationships are listed in the
  // containers, so none are repeated here. A target with both features keeps this list.
  const isEdgesOnly =
    checkFeature(target, 'relationships.hasData') && !checkFeature(target, 'relationships.connectOnFieldLevel');
  if (checkFeature(target, 'disableRelationships') || isEdgesOnly) return [];

  // With two types of relationships, only those of type "field" are listed here, and the count is
  // taken after that filter.
  const hasTwoLevels = checkHasTwoTypesOfRelationships(target);
  const shown = hasTwoLevels ? filterRelationshipsByType(groups.allRelationships, 'field') : groups.allRelationships;

  return [
    getHeading({
      name: getTargetText(target, 'OBJECT___BROWSER_RELATIONSHIPS'),
      path: [model.id, 'relationships'],
      count: shown.length,
      // Hands over the sorted items and a function that makes a branch of one, in place of
      // finished branches. This fits only rows with nothing below them, and
      // createRelationshipBranch indeed gives no getChildren.
      getChildren: () => ({
        leaves: sort(scope, shown),
        create: createRelationshipBranch,
      }),
    }),
  ];
};

const createRelationshipBranch = (_: Scope, relationship: TreeItem): Branch => ({
  category: 'relationship',
  item: relationship,
  path: [relationship.id],
  selection: { category: 'relationship', path: [relationship.id] },
});

const getModelDefinitions = (scope: Scope): readonly Branch[] => {
  const { target, model } = scope;
  const { definitions, externalDefinitions } = model;
  // The getChildren after the spread replaces one that getDefinitions may bring, so the order of
  // the two matters. The key tells getDefinitionBranches which block of the model to read.
  const getBlock = (name: TextKey, key: DefinitionBlock, definitions: Definitions): Branch => ({
    ...getDefinitions(scope, { name: getTargetText(target, name), definitions, path: [model.id] }),
    getChildren: () => getDefinitionBranches(scope, key),
  });

  // The model's own definitions get a heading as soon as they exist, even without properties;
  // external ones need at least one property.
  return [
    ...(definitions ? [getBlock('OBJECT___BROWSER_DEFINITIONS', 'definitions', definitions)] : []),
    ...(externalDefinitions?.properties?.length
      ? [getBlock('OBJECT___BROWSER_EXTERNAL_DEFINITIONS', 'externalDefinitions', externalDefinitions)]
      : []),
  ];
};

const getDecorativeSymbols = (scope: Scope): readonly Branch[] => {
  const { target, model, groups } = scope;
  const { decorativeSymbols: symbols } = groups;
  if (symbols.length === 0) return [];

  const defaultNames = {
    annotation: getTargetText(target, 'OBJECT___BROWSER_ANNOTATIONS_DEFAULT_NAME'),
    rectangle: getTargetText(target, 'OBJECT___BROWSER_RECTANGLE_DEFAULT_NAME'),
    reference: getTargetText(target, 'OBJECT___BROWSER_DECORATIVE_SYMBOLS_DEFAULT_NAME'),
  };
  return [
    getHeading({
      name: getTargetText(target, 'OBJECT___BROWSER_DECORATIVE_SYMBOLS'),
      path: [model.id, 'decorativeSymbols'],
      count: symbols.length,
      // A name is looked for in three places: the symbol itself, the symbol that findSymbol gives
      // for its id, then the default for its type. An empty name counts as missing at each step.
      // The name goes into a copy, so the symbol in the model stays as it is.
      getChildren: () =>
        sort(scope, symbols).map((symbol) => ({
          category: 'decorativeSymbol',
          item: symbol.name
            ? symbol
            : { ...symbol, name: findSymbol(model, symbol.id)?.name || defaultNames[symbol.type] },
          path: [symbol.id],
          selection: { category: 'decorativeSymbol', path: [symbol.id] },
        })),
    }),
  ];
};
