import { memoize } from '../common/memoize.ts';
import type { Entity } from '../model/entity.ts';
import type { Definition, Definitions, ReferenceDiff, TreeItem } from '../model/field.ts';
import type { Id, IdPath } from '../model/ids.ts';
import { findInLists, indexById } from '../model/indexById.ts';
import type { Model } from '../model/model.ts';
import { isAddedInReference, resolveDiff, resolveDiffOfTree } from '../model/referenceDiff.ts';

/**
 * The item at an id path as it is shown: inside of a polyglot reference, with the differences of that reference.
 * @param among a list in which the first id is looked up before the model's own lists
 */
export const getItemByPath = (model: Model, path: IdPath, among?: readonly TreeItem[]): TreeItem | undefined => {
  const root = findRoot(model, path, among);
  if (!root || root.below.length === 0) return root?.item;

  const { referenceDiff: difference } = root.item;
  return descend({ model, item: root.item, difference, below: root.below, ofOwnDefinitions: difference?.definitions });
};

/**
 * The item at an id path as it is stored. Inside of a reference, that is the item of the definition, unless it was
 * added there.
 */
export const getItemByPathWithoutResolvedReferenceDiff = (
  model: Model,
  path: IdPath,
  among?: readonly TreeItem[],
): TreeItem | undefined => findStoredItem(model, path, { among });

/** Whether the item that a path ends with exists there. A column of a view does, whatever it shows itself. */
export const isThere = (model: Model, path: IdPath): boolean => {
  if (path.length === 0) return false;
  if (getItemByPath(model, path)?.id === path.at(-1)) return true;
  const [viewId = '', , shown] = path;
  const column = shown && indexById(model.views).has(viewId) ? getItemByPath(model, path.slice(0, 2)) : undefined;
  return column !== undefined && column.id === path[1] && !column.properties;
};

/** The item that has the one at the path among its `properties`. */
export const getParentField = (path: IdPath, model: Model, among?: readonly TreeItem[]): TreeItem | undefined =>
  getItemByPath(model, path.slice(0, -1), among);

export const isReference = (item: TreeItem | undefined): boolean => item?.type === 'reference';

/**
 * The definition that a reference points to: as it is stored, or as it is shown, which is with the differences that the
 * model keeps for that definition.
 */
export const getDefinitionByReference = (
  reference: TreeItem,
  model: Model,
  form: 'stored' | 'shown',
): Definition | undefined => {
  const definition = findDefinition(model, reference, new Set());

  return definition && form === 'shown'
    ? resolveDiffOfTree(definition, getModelDefinitionReferenceDiff(model, definition))
    : definition;
};

/**
 * The differences that the model has for a polyglot definition wherever it is used. They are stored in the model
 * definition that refers to it or, for a definition of a derived entity, in that entity.
 */
export const getModelDefinitionReferenceDiff = (model: Model, definition: TreeItem): ReferenceDiff | undefined =>
  (model.definitions && differencesByDefinition(model.definitions).get(definition.id)) ??
  (model.collections && differencesOfOwnDefinitions(model.collections).get(definition.id));

interface Descent {
  readonly model: Model;
  readonly item: TreeItem;
  readonly difference: ReferenceDiff | undefined;
  /** The ids that follow the item's in the path. */
  readonly below: IdPath;
  /** The differences that the entity at the beginning of the path has in its own definitions. */
  readonly ofOwnDefinitions: ReferenceDiff | undefined;
}

/** Applies the differences level by level, so that only the items along the path are resolved. */
const descend = (descent: Descent): TreeItem | undefined => {
  const { model, item, difference, below, ofOwnDefinitions } = descent;
  const [next, ...rest] = below;
  if (next === undefined) return resolveDiffOfTree(item, difference);

  const resolved = resolveDiff(item, difference);
  if (isReference(resolved)) {
    const definition = getDefinitionByReference(resolved, model, 'stored');
    if (!definition) return undefined;

    const ofDefinition =
      indexById(ofOwnDefinitions?.properties).get(definition.id) ?? getModelDefinitionReferenceDiff(model, definition);
    return descend({
      ...descent,
      item: definition,
      difference: resolved.referenceDiff ?? ofDefinition,
      below: rest,
    });
  }

  const { definitions } = resolved;
  if (definitions?.id === next) {
    return descend({ ...descent, item: definitions, difference: difference?.definitions, below: rest });
  }

  // A path that goes on below a field without children leads to that field.
  if (!resolved.properties) return resolved;
  const child = indexById(resolved.properties).get(next);
  if (!child) return undefined;

  const entry = isAddedInReference(child) ? undefined : indexById(difference?.properties).get(next);
  // The reference may have been changed here as well, besides its own differences.
  const shown = child.referenceDiff && resolveDiff(child, entry);
  return shown && isReference(shown)
    ? descend({ ...descent, item: shown, difference: shown.referenceDiff, below: rest })
    : descend({ ...descent, item: child, difference: entry ?? child.referenceDiff, below: rest });
};

interface Root {
  readonly item: TreeItem;
  readonly below: IdPath;
}

/** Finds the item that a path begins with: one of the model's lists, a block of definitions, or a definition. */
const findRoot = (model: Model, path: IdPath, among?: readonly TreeItem[]): Root | undefined => {
  const [first = '', second = '', third = ''] = path;

  const item = findInLists([among, ...rootLists(model)], first);
  if (item) return { item, below: path.slice(1) };

  const block = blocksOf(model).find(({ id }) => id === second);
  if (block) return { item: block, below: path.slice(2) };

  const definition = findInLists(
    blocksOf(model).map(({ properties }) => properties),
    third,
  );
  return definition && { item: definition, below: path.slice(3) };
};

const rootLists = (model: Model): readonly (readonly TreeItem[] | undefined)[] => [
  model.collections,
  model.views,
  model.buckets,
  model.graphConnections,
  model.decorativeSymbols,
];

const blocksOf = ({ definitions, externalDefinitions, vodaravoDefinitions }: Model): readonly Definitions[] =>
  [definitions, externalDefinitions, vodaravoDefinitions].filter((block) => block !== undefined);

interface StoredSearch {
  readonly among?: readonly TreeItem[];
  /** The references that are being resolved. In a damaged file, they may lead back to themselves. */
  readonly through?: ReadonlySet<Id>;
}

const findStoredItem = (
  model: Model,
  path: IdPath,
  { among, through = new Set() }: StoredSearch,
): TreeItem | undefined => {
  const root = findRoot(model, path, among);
  let item = root?.item;
  let below = root?.below ?? [];
  let difference: ReferenceDiff | undefined;

  while (item && below.length > 0) {
    const [next = '', ...rest]: IdPath = below;
    const above: ReferenceDiff | undefined = difference;
    const entry: ReferenceDiff | undefined = isReference(item)
      ? ((difference?.referenceDiff as ReferenceDiff | undefined) ?? item.referenceDiff)
      : indexById(difference?.properties).get(next);
    difference = entry;
    if (isReference(item)) {
      item = findDefinition(model, item, through);
      difference ??= item && getModelDefinitionReferenceDiff(model, item);
    } else if (isAddedInReference(entry) || entry?.type === 'reference') item = entry as TreeItem;
    else if (entry?.type && isReference(indexById(item.properties).get(next))) item = entry as TreeItem;
    else if (item.definitions?.id === next) [item, difference] = [item.definitions, above?.definitions];
    else if (item.properties) item = indexById(item.properties).get(next);
    else return item;
    below = rest;
  }

  return item;
};

const findDefinition = (model: Model, reference: TreeItem, through: ReadonlySet<Id>): Definition | undefined => {
  const { id, ref = '', refIdPath, refType } = reference;
  if (through.has(id)) return undefined;

  const found = refIdPath && findStoredItem(model, refIdPath, { through: new Set([...through, id]) });
  if (found) return found as Definition;

  // References inside of polyglot definitions only have the id of their definition.
  return refType === 'vodaravo' ? indexById(model.vodaravoDefinitions?.properties).get(ref) : undefined;
};

const differencesByDefinition = memoize((definitions: Definitions): ReadonlyMap<Id, ReferenceDiff> => {
  const byDefinition = new Map<Id, ReferenceDiff>();
  for (const { ref, referenceDiff } of definitions.properties ?? []) {
    if (ref && referenceDiff) byDefinition.set(ref, referenceDiff);
  }

  return byDefinition;
});

const differencesOfOwnDefinitions = memoize((entities: readonly Entity[]): ReadonlyMap<Id, ReferenceDiff> => {
  const differing = entities.filter(({ referenceDiff }) => referenceDiff?.definitions?.properties);
  if (differing.length === 0) return new Map();

  // Copies of a derived entity share its definitions, but each has its own differences.
  const copies = Map.groupBy(entities, ({ ref }) => ref);
  return new Map(
    differing
      .filter(({ ref }) => copies.get(ref)?.length === 1)
      .flatMap(({ referenceDiff }) => referenceDiff?.definitions?.properties ?? [])
      .filter((entry) => !isAddedInReference(entry) && !entry.referenceDiffDeleted)
      .map((entry) => [entry.id, entry]),
  );
});
