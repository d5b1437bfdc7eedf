/*
 * Turns entities into branches of the tree, either as sources whose rows are made later or sorted
 * under the headings of a target. Both ways end in getEntity, which describes one row and makes
 * its children on demand: fields, then the entity's own definitions, then nested entities, which
 * come back to getEntity. On that way a place is handed down with the ids above, the depth and
 * whether the entity is repeated, so that rows of the same entity keep different paths.
 */
import { checkDependency } from '../../../config/descriptors/checkDependency.ts';
import type { DependencyCondition } from '../../../config/descriptors/dependencyCondition.ts';
import { checkStrictlyFeatureByPath } from '../../../config/features/features.ts';
import { findText, getTargetText } from '../../../config/texts/getText.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definitions, TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import { getDefinitionByReference, isReference } from '../../../modelling/navigation.ts';
import { resolvePolyglotReference } from '../../../modelling/references/polyglot.ts';
import { measureItem } from '../../../modelling/labels/measureItem.ts';
import { countFieldRows, getFieldBranches, mayHoldField } from './fieldBranches.ts';
import type { Branch, KeptBranches } from './growRows.ts';
import { getHeading, sort, type Scope } from './treeScope.ts';

interface ObjectBrowserConfig {
  readonly entities?: {
    readonly categories?: readonly { readonly name: string; readonly condition: DependencyCondition }[];
    readonly hideEmptyCategories?: boolean;
    readonly hideUncategorized?: boolean;
  };
}

/** The entities of a container, under the headings that the target sorts them into. One may stand under several. */
export const getEntityBranches = (
  scope: Scope,
  entities: readonly Entity[],
  path: IdPath,
): readonly Branch[] | KeptBranches => {
  const { target, model } = scope;
  const { categories, hideEmptyCategories, hideUncategorized }: NonNullable<ObjectBrowserConfig['entities']> =
    (target.objectBrowserConfig as ObjectBrowserConfig | undefined)?.entities ?? {};
  // Kept branches have no room for a prefix of their own for each row, so they serve only where no
  // categories are configured.
  if (!categories) return getEntities(scope, entities);

  const getCategory = (name: string, id: string, members: readonly Entity[]): Branch =>
    getHeading({
      name,
      path: [...path, id],
      count: members.length,
      // The heading's path goes in front of the entity's. An entity x in categories A and B thus
      // gets paths that end in A, x and in B, x.
      getChildren: () => members.map((entity) => getEntity(scope, entity, { above: [...path, id] })),
    });
  const sorted = categories.map(({ name, condition }) => ({
    name,
    members: entities.filter((item) => checkDependency({ condition, item, context: { target, model, root: item } })),
  }));
  // An entity counts as placed as soon as one condition holds for it, so the rest has only those
  // that met none. Their heading is left out when it would be empty, even if empty categories are
  // shown.
  const placed = new Set(sorted.flatMap(({ members }) => members));
  const others = entities.filter((entity) => !placed.has(entity));

  return [
    ...sorted
      .filter(({ members }) => members.length > 0 || !hideEmptyCategories)
      .map(({ name, members }) => getCategory(findText(target, name) ?? name, name, members)),
    ...(others.length > 0 && !hideUncategorized
      ? [getCategory(getTargetText(target, 'OBJECT___BROWSER_UNCATEGORIZED_ITEMS'), 'uncategorized', others)]
      : []),
  ];
};

interface EntityPlace {
  /** Where a target has categories, an entity may have several rows: their keys tell them apart. */
  readonly above?: IdPath;
  /** How many entities it is nested in. */
  readonly nesting?: number;
  /** Under another parent than its main one. Its own children aren't repeated there: their rows would multiply. */
  readonly isRepeated?: boolean;
}

/**
 * Hands over the entities themselves with the means to measure them and to make a row, so that no
 * branch is created here.
 */
const getEntities = (scope: Scope, entities: readonly Entity[]): KeptBranches => {
  const { groups, keptWith } = scope;

  return {
    sources: entities,
    // The rows of an entity with others nested in it also change when those do, so they can't be kept.
    getScope: (entity) => (groups.nestedEntities.has(entity.id) ? undefined : keptWith[measureItem(entity).shows]),
    getLength: (entity) => measureItem(entity).length ?? countRows(scope.model, entity as Entity),
    create: createEntityBranch,
  };
};

const createEntityBranch = (scope: Scope, entity: TreeItem): Branch => getEntity(scope, entity as Entity);

/** Undefined for an entity that stands for another item: its key is longer, too. */
const countRows = (model: Model, entity: Entity): number | undefined => {
  if (isReference(entity)) return undefined;
  const definitions = entity.definitions?.properties ?? [];
  const count = (fields: Entity['properties']): number => countFieldRows(model, entity, fields);
  // One row for the entity, then its fields, then a heading with the definitions. With 3 plain
  // fields and 2 plain definitions that is 1 + 3 + (1 + 2) = 7. An empty block adds no heading,
  // just as in getEntity, and the two have to agree.
  return 1 + count(entity.properties) + (definitions.length > 0 ? 1 + count(definitions) : 0);
};

const getEntity = (scope: Scope, entity: Entity, { above = [], nesting = 0, isRepeated }: EntityPlace = {}): Branch => {
  const { target, model, groups, sortPrimaryKeysToTop } = scope;
  const { item, path } = prepareEntity(model, entity);
  const category = entity.parentCollection ? 'nestedCollection' : 'collection';
  const { definitions } = item;

  // The selection has the entity's id alone, without the rows above, so all rows of one entity
  // select the same thing.
  const row = { category, item, selection: { category, path: [entity.id] } } as const;

  return {
    ...row,
    path: [...above, ...path],
    getChildren: (passes) => [
      ...withAbove(getFieldBranches({ model, holder: item, path, sortPrimaryKeysToTop }, passes), above),
      ...(definitions?.properties?.length
        ? withAbove(
            [
              {
                ...getDefinitions(scope, {
                  name: getTargetText(target, 'OBJECT___BROWSER_INTERNAL_DEFINITIONS'),
                  definitions,
                  path,
                }),
                // Counts with the entity as owner, since these definitions may refer to one
                // another within its own block.
                countBelow: () => countFieldRows(model, entity, definitions.properties),
              },
            ],
            above,
          )
        : []),
      ...(isRepeated ? [] : getNestedEntities(scope, entity, { above, nesting })),
    ],
    // May say yes too often: definitions or nested entities are enough, without a look at whether
    // they pass. The fields come last, since they are the only part that needs a search through
    // what lies below.
    mayHold: (passes) =>
      passes(row) ||
      Boolean(definitions?.properties?.length) ||
      groups.nestedEntities.has(entity.id) ||
      mayHoldField({ model, holder: item, path }, passes),
  };
};

/**
 * Puts the prefix on finished branches and, as they are opened, on those below them. It can't go
 * into the path earlier, because getFieldBranches looks up the owning entity by the first id of
 * the path. The selection stays without it.
 */
const withAbove = (branches: readonly Branch[], above: IdPath): readonly Branch[] =>
  above.length === 0
    ? branches
    : // Paths of selected items don't contain the rows above them, so all rows are made at once here.
      branches.map(({ path, getChildren, ...branch }) => ({
        ...omit(branch, ['countBelow']),
        path: [...above, ...path],
        getChildren: getChildren && (() => withAbove(getChildren() as readonly Branch[], above)),
      }));

interface PreparedEntity {
  readonly item: TreeItem;
  readonly path: IdPath;
  readonly parentIsRef: boolean;
}

/** An entity whose content comes from a polyglot model shows that content under its own name. */
const prepareEntity = (model: Model, entity: Entity): PreparedEntity => {
  // A reference whose definition can't be found is shown as it is, with the entity's id as its
  // whole path. Otherwise the definition's id follows the entity's, and the fields stand below
  // both.
  const definition = isReference(entity) ? getDefinitionByReference(entity, model, 'stored') : undefined;
  if (!definition) return { item: entity, path: [entity.id], parentIsRef: false };

  return {
    item: resolvePolyglotReference(entity, definition),
    path: [entity.id, definition.id],
    parentIsRef: true,
  };
};

const getNestedEntities = (
  scope: Scope,
  entity: Entity,
  { above = [], nesting = 0 }: EntityPlace,
): readonly Branch[] => {
  const { target, groups } = scope;
  // Children follow the order of childCollection. One that isn't listed there counts as place 0,
  // and equal places keep the order of the group.
  const places = new Map(entity.childCollection?.map((id, place) => [id, place]));
  const children = (groups.nestedEntities.get(entity.id) ?? []).toSorted(
    (left, right) => (places.get(left.id) ?? 0) - (places.get(right.id) ?? 0),
  );
  // The outermost entity has nesting 0. With a level of 1, entities at nesting 0 and 1 may show
  // this heading, and those at 2 show none.
  if (children.length === 0 || nesting > getNestingLevel(target)) return [];

  const getChild = (child: Entity): Branch => {
    // Under its main parent p, a child c has the path c, without p. Under another parent q it gets
    // q, c, so the two rows don't share a key.
    const isRepeated = child.parentCollection !== entity.id;
    return getEntity(scope, child, {
      above: isRepeated ? [...above, entity.id] : above,
      nesting: nesting + 1,
      isRepeated,
    });
  };
  return [
    {
      category: 'root-nested-collections',
      item: { id: 'nestedCollections', name: getTargetText(target, 'OBJECT___BROWSER_NESTED_COLLECTIONS') },
      path: [...above, entity.id, 'nestedCollections'],
      count: children.length,
      getChildren: () => sort(scope, children).map(getChild),
    },
  ];
};

/** How deep the target nests entities; without a word on it, as deep as they are nested. */
const getNestingLevel = (target: TargetConfigs): number => {
  const level = checkStrictlyFeatureByPath(target, 'nestedCollections.level');

  return typeof level === 'number' ? level : Infinity;
};

interface DefinitionsPlace {
  readonly name: string;
  readonly definitions: Definitions;
  readonly path: IdPath;
}

/** A block of definitions as a heading with what it holds. */
export const getDefinitions = ({ model }: Scope, { name, definitions, path }: DefinitionsPlace): Branch => {
  // The id of the block is part of the path, as in shop, definitions, money. The category and
  // selection below come after the spread heading, so they win over its own.
  const blockPath = [...path, definitions.id];

  return {
    ...getHeading({
      name,
      path: blockPath,
      count: definitions.properties?.length ?? 0,
      // No row test is passed on, so an opened block shows all its definitions.
      getChildren: () => getFieldBranches({ model, holder: definitions, path: blockPath }),
    }),
    category: 'modelDefinition',
    selection: { category: 'definitions', path: blockPath },
  };
};
