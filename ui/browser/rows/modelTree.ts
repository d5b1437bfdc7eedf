import { checkDependency } from '../../../config/descriptors/checkDependency.ts';
import type { DependencyCondition } from '../../../config/descriptors/dependencyCondition.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../../../config/features/features.ts';
import { findText, getText } from '../../../config/texts/getText.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definitions, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { resolveVodaravoReferenceByDefinition } from '../../../modelling/references/polyglot.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving } from '../../../modelling/navigation.ts';
import { checkHasTwoTypesOfRelationships } from '../../../modelling/relationships/rules.ts';
import { getDefinitionBranches, getFieldBranches, measureItem, type ShownParts } from './fieldBranches.ts';
import { rememberLast } from '../../diagrams/layout/rememberLast.ts';
import { growRows, type Branch, type KeptBranches } from './growRows.ts';
import { groupByContainer, type GroupedModel } from './groupByContainer.ts';
import { getObjectName, type NameKind } from './objectName.ts';
import type { RowList } from './rowList.ts';
import { noContainerId } from './treeRow.ts';

export interface TreeRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Shows only what this diagram view shows. */
  readonly diagramId?: Id | undefined;
  /** Objects by their names, from A to Z, in place of the model's own order. Fields keep theirs: it has a meaning. */
  readonly isSorted?: boolean;
  readonly displayName?: NameKind;
  readonly sortPrimaryKeysToTop?: boolean;
}

/** All rows of the object browser, as if nothing were collapsed. */
export const getModelRows = (request: TreeRequest): RowList => {
  const { model, target } = request;
  const { definitions, externalDefinitions, vodaravoDefinitions } = model;
  const itself = getSameScope(target, request.sortPrimaryKeysToTop);
  const scope: Scope = {
    ...request,
    groups: groupByContainer(target, model, request.diagramId),
    keptWith: {
      itself,
      definitions: getScopeOfDefinitions(itself, definitions, externalDefinitions, vodaravoDefinitions),
      entities: model,
    },
  };

  return growRows({
    category: 'model',
    item: { id: model.id, name: model.modelName, code: model.code, quorvelanMeta: model.quorvelanMeta },
    path: [model.id],
    selection: { category: 'model', path: [] },
    getChildren: () => [
      ...getDiagramViews(scope),
      ...sort(scope, scope.groups.containers).map((container) => getContainer(scope, container)),
      ...getRelationships(scope),
      ...getModelDefinitions(scope),
      ...getDecorativeSymbols(scope),
    ],
  });
};

interface Scope extends TreeRequest {
  readonly groups: GroupedModel;
  /** Rows are kept as long as these stay the same objects, by what the rows show. */
  readonly keptWith: Readonly<Record<ShownParts, object>>;
}

const getSameScope = rememberLast((..._parts: readonly unknown[]): object => ({}));
const getScopeOfDefinitions = rememberLast((..._parts: readonly unknown[]): object => ({}));

interface Heading {
  readonly name: string;
  readonly path: IdPath;
  readonly getChildren: NonNullable<Branch['getChildren']>;
  readonly count: number;
}

const getHeading = ({ name, ...heading }: Heading): Branch => ({
  category: 'root',
  item: { id: heading.path.at(-1) ?? '', name },
  ...heading,
});

const sort = <Item extends TreeItem>({ isSorted, displayName }: Scope, items: readonly Item[]): readonly Item[] => {
  if (!isSorted) return items;

  const named = items.map((item) => ({ item, name: getObjectName(item, displayName) }));
  return named.toSorted((left, right) => alphabet.compare(left.name, right.name)).map(({ item }) => item);
};

const alphabet = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

const getDiagramViews = (scope: Scope): readonly Branch[] => {
  const { target, model } = scope;
  const views = sort(scope, model.diagramViews ?? []);
  if (views.length === 0) return [];

  return [
    getHeading({
      name: getText(target, 'OBJECT___BROWSER_DIAGRAM_VIEWS'),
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
  const isPseudo = id === noContainerId;
  const entities = sort(scope, groups.entities.get(id) ?? []);
  const views = sort(scope, groups.views.get(id) ?? []);
  const relationships = sort(scope, groups.relationships.get(id) ?? []);

  const headings: readonly Heading[] = [
    {
      name: getText(target, 'OBJECT___BROWSER_COLLECTION'),
      path: [id, 'collections'],
      count: entities.length,
      getChildren: () => getCollectionsChildren(scope, entities, [id, 'collections']),
    },
    {
      name: getText(target, 'OBJECT___BROWSER_VIEWS'),
      path: [id, 'views'],
      count: views.length,
      getChildren: () => views.map((view) => getView(scope, view)),
    },
    {
      name: getText(target, 'OBJECT___BROWSER_BUCKET_RELATIONSHIPS'),
      path: [id, 'relationships'],
      count: relationships.length,
      getChildren: () => relationships.map((relationship) => getEntityRelationship(scope, relationship, id)),
    },
  ];
  return {
    category: isPseudo ? 'undefined-bucket' : 'bucket',
    item: container,
    path: [id],
    ...(!isPseudo && { selection: { category: 'bucket', path: [id] } }),
    getChildren: () => headings.filter(({ count }) => count > 0).map(getHeading),
  };
};

interface ObjectBrowserConfig {
  readonly entities?: {
    readonly categories?: readonly { readonly name: string; readonly condition: DependencyCondition }[];
    readonly hideEmptyCategories?: boolean;
    readonly hideUncategorized?: boolean;
  };
}

/** The entities of a container, under the headings that the target sorts them into. One may stand under several. */
const getCollectionsChildren = (scope: Scope, entities: readonly Entity[], path: IdPath): readonly Branch[] | KeptBranches => {
  const { target, model } = scope;
  const { categories, hideEmptyCategories, hideUncategorized }: NonNullable<ObjectBrowserConfig['entities']> =
    (target.objectBrowserConfig as ObjectBrowserConfig | undefined)?.entities ?? {};
  if (!categories) return getEntities(scope, entities);

  const getCategory = (name: string, id: string, members: readonly Entity[]): Branch =>
    getHeading({
      name,
      path: [...path, id],
      count: members.length,
      getChildren: () => members.map((entity) => getEntity(scope, entity, { above: [...path, id] })),
    });
  const sorted = categories.map(({ name, condition }) => ({
    name,
    members: entities.filter((item) => checkDependency({ condition, item, context: { target, model, root: item } })),
  }));
  const placed = new Set(sorted.flatMap(({ members }) => members));
  const others = entities.filter((entity) => !placed.has(entity));

  return [
    ...sorted
      .filter(({ members }) => members.length > 0 || !hideEmptyCategories)
      .map(({ name, members }) => getCategory(findText(target, name) ?? name, name, members)),
    ...(others.length > 0 && !hideUncategorized
      ? [getCategory(getText(target, 'OBJECT___BROWSER_UNCATEGORIZED_ITEMS'), 'uncategorized', others)]
      : []),
  ];
};

interface EntityPlace {
  /** Where a target has categories, an entity may have several rows: their keys tell them apart. */
  readonly above?: IdPath;
  /** How many entities it is nested in. */
  readonly nesting?: number;
}

const getEntities = (scope: Scope, entities: readonly Entity[]): KeptBranches => {
  const { groups, keptWith } = scope;

  return {
    sources: entities,
    // With others nested in it, it changes as they do.
    getScope: (entity) => (groups.nestedEntities.has(entity.id) ? undefined : keptWith[measureItem(entity).shows]),
    getLength: (entity) => measureItem(entity).length,
    create: (entity) => getEntity(scope, entity as Entity),
  };
};

const getEntity = (scope: Scope, entity: Entity, { above = [], nesting = 0 }: EntityPlace = {}): Branch => {
  const { target, model, sortPrimaryKeysToTop } = scope;
  const { item, path } = prepareEntity(model, entity);
  const category = entity.parentCollection ? 'nestedCollection' : 'collection';
  const { definitions } = item;

  return {
    category,
    item,
    path: [...above, ...path],
    selection: { category, path: [entity.id] },
    getChildren: () => [
      ...withAbove(getFieldBranches({ model, holder: item, path, sortPrimaryKeysToTop }), above),
      ...(definitions?.properties?.length
        ? withAbove([getDefinitions(scope, { name: getText(target, 'OBJECT___BROWSER_INTERNAL_DEFINITIONS'), definitions, path })], above)
        : []),
      ...getNestedCollections(scope, entity, { above, nesting }),
    ],
  };
};

const withAbove = (branches: readonly Branch[], above: IdPath): readonly Branch[] =>
  above.length === 0
    ? branches
    : branches.map(({ path, getChildren, ...branch }) => ({
        ...branch,
        path: [...above, ...path],
        getChildren: getChildren && (() => withAbove(getChildren() as readonly Branch[], above)),
      }));

interface PreparedEntity {
  readonly item: TreeItem;
  readonly path: IdPath;
  readonly parentIsRef: boolean;
}

/** An entity whose content comes from a polyglot model shows that content under its own name. */
export const prepareEntity = (model: Model, entity: Entity): PreparedEntity => {
  const definition = isReference(entity) ? getDefinitionByReferenceWithoutReferenceDiffResolving(entity, model) : undefined;
  if (!definition) return { item: entity, path: [entity.id], parentIsRef: false };

  return {
    item: resolveVodaravoReferenceByDefinition(entity, definition),
    path: [entity.id, definition.id],
    parentIsRef: true,
  };
};

const getNestedCollections = (scope: Scope, entity: Entity, { above = [], nesting = 0 }: Required<EntityPlace>): readonly Branch[] => {
  const { target, groups } = scope;
  const children = groups.nestedEntities.get(entity.id) ?? [];
  if (children.length === 0 || nesting > getNestingLevel(target)) return [];

  return [
    {
      category: 'root-nested-collections',
      item: { id: 'nestedCollections', name: getText(target, 'OBJECT___BROWSER_NESTED_COLLECTIONS') },
      path: [...above, entity.id, 'nestedCollections'],
      count: children.length,
      getChildren: () => sort(scope, children).map((child) => getEntity(scope, child, { above, nesting: nesting + 1 })),
    },
  ];
};

/** How deep the target nests entities; without a word on it, as deep as they are nested. */
const getNestingLevel = (target: TargetConfigs): number => {
  const level = checkStrictlyFeatureByPath(target, 'nestedCollections.level');

  return typeof level === 'number' ? level : Infinity;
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
  const isEdgesOnly =
    checkFeature(target, 'relationships.hasData') && !checkFeature(target, 'relationships.connectOnFieldLevel');
  if (checkFeature(target, 'disableRelationships') || isEdgesOnly) return [];

  const hasTwoLevels = checkHasTwoTypesOfRelationships(target);
  const shown = groups.allRelationships.filter(({ level }) => !hasTwoLevels || level === 'field');

  return [
    getHeading({
      name: getText(target, 'OBJECT___BROWSER_RELATIONSHIPS'),
      path: [model.id, 'relationships'],
      count: shown.length,
      getChildren: () =>
        sort(scope, shown).map((relationship) => ({
          category: 'relationship',
          item: relationship,
          path: [relationship.id],
          selection: { category: 'relationship', path: [relationship.id] },
        })),
    }),
  ];
};

const getModelDefinitions = (scope: Scope): readonly Branch[] => {
  const { target, model } = scope;
  const { definitions, externalDefinitions } = model;

  return [
    ...(definitions
      ? [getDefinitions(scope, { name: getText(target, 'OBJECT___BROWSER_DEFINITIONS'), definitions, path: [model.id] })]
      : []),
    ...(externalDefinitions?.properties?.length
      ? [
          getDefinitions(scope, {
            name: getText(target, 'OBJECT___BROWSER_EXTERNAL_DEFINITIONS'),
            definitions: externalDefinitions,
            path: [model.id],
          }),
        ]
      : []),
  ];
};

interface DefinitionsPlace {
  readonly name: string;
  readonly definitions: Definitions;
  readonly path: IdPath;
}

const getDefinitions = ({ model }: Scope, { name, definitions, path }: DefinitionsPlace): Branch => {
  const blockPath = [...path, definitions.id];

  return {
    ...getHeading({
      name,
      path: blockPath,
      count: definitions.properties?.length ?? 0,
      getChildren: () => getDefinitionBranches(model, definitions, blockPath),
    }),
    category: 'modelDefinition',
    selection: { category: 'definitions', path: blockPath },
  };
};

const getDecorativeSymbols = (scope: Scope): readonly Branch[] => {
  const { target, model, groups } = scope;
  const { decorativeSymbols: symbols } = groups;
  if (symbols.length === 0) return [];

  const defaultNames = {
    annotation: getText(target, 'OBJECT___BROWSER_ANNOTATIONS_DEFAULT_NAME'),
    rectangle: getText(target, 'OBJECT___BROWSER_RECTANGLE_DEFAULT_NAME'),
    reference: getText(target, 'OBJECT___BROWSER_DECORATIVE_SYMBOLS_DEFAULT_NAME'),
  };
  return [
    getHeading({
      name: getText(target, 'OBJECT___BROWSER_DECORATIVE_SYMBOLS'),
      path: [model.id, 'decorativeSymbols'],
      count: symbols.length,
      getChildren: () =>
        sort(scope, symbols).map((symbol) => ({
          category: 'decorativeSymbol',
          item: symbol.name ? symbol : { ...symbol, name: defaultNames[symbol.type] },
          path: [symbol.id],
          selection: { category: 'decorativeSymbol', path: [symbol.id] },
        })),
    }),
  ];
};
