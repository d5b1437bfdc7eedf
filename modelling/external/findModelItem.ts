import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { textOf } from '../../model/objects.ts';
import { indexFields } from '../fieldIndex.ts';
import { escapeUrlSlashes, findItemByNames, isMeant } from '../names/namePaths.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import type { ExternalModel } from './externalModel.ts';

export interface Located {
  readonly item: TreeItem;
  readonly fieldRelativePath: string;
}

/**
 * Finds the original of a copied definition. In a model its id decides: the original may have been renamed or moved, and
 * something else may stand in its place now. The place only counts where the model doesn't have the id any more.
 */
export const locateInFile = (
  file: ExternalModel,
  { fieldRelativePath = '', externalItemId: id }: Pick<Definition, 'fieldRelativePath' | 'externalItemId'>,
): Located | undefined => {
  const inPlace = findItemInFile(file, fieldRelativePath);
  const path = id ? indexPaths(file.jsonData).get(id) : undefined;
  if (!path || inPlace?.id === id) return inPlace && { item: inPlace, fieldRelativePath };

  const place = getRelativePathInFile(file, path);
  const moved = findItemInFile(file, place);
  // Several entities may have the same name.
  const item = moved?.id === id ? moved : getItemByPath(file.jsonData, path);
  return item && { item, fieldRelativePath: place };
};

/**
 * What leads back to the original: in a model its id, which lasts, and for a schema the address that this gives itself.
 * Items of other files get new ids whenever these are read.
 */
export const getOriginMark = (
  { typeOfJson, jsonData, root }: ExternalModel,
  { id }: TreeItem,
): Pick<Definition, 'externalItemId' | 'quorvelanMeta'> => {
  if (typeOfJson === 'quorvelanSchema') return { externalItemId: id };
  const addressOfFile = root && jsonData.collections?.[0]?.schemaId;
  return addressOfFile ? { quorvelanMeta: { addressOfFile } } : {};
};

const indexPaths = memoize((model: Model): ReadonlyMap<Id, IdPath> => {
  const { definitions } = model;
  const paths = new Map<Id, IdPath>();
  const addFields = (item: TreeItem | undefined, above: IdPath): void => {
    if (item) for (const [id, { path }] of indexFields(item)) paths.set(id, [...above, ...path.slice(1)]);
  };
  for (const owner of listTrees(model)) {
    paths.set(owner.id, [owner.id]);
    addFields(showIn(model)(owner), isReference(owner) ? [owner.id, textOf(owner.ref) ?? ''] : [owner.id]);
  }
  addFields(definitions, [model.id, definitions?.id ?? '']);
  return paths;
});

/**
 * Finds the item at a place in a file. In a JSON Schema "#/" means the whole schema, and a path may begin with its
 * name.
 */
const findItemInFile = (file: ExternalModel, fieldRelativePath: string): TreeItem | undefined => {
  const { jsonData: model, root } = file;
  const steps = getRelativePathSteps(fieldRelativePath);
  if (!root) return findModelItemByRelativePath(model, steps);

  const [entity] = model.collections ?? [];
  const [first, ...rest] = steps.map((step) => step.replaceAll('~1', '%2F').replaceAll('~0', '~'));
  const find = (names: readonly string[]) =>
    names.length === 0 ? root : findItemByNames(entity, names, showIn(model));
  if (first === undefined) return root;
  return (
    find([first === '$defs' ? 'definitions' : first, ...rest]) ??
    (entity && isCalled(entity, first) ? find(rest) : undefined)
  );
};

/** The path of an item within its file. In a JSON Schema it is a JSON pointer that other tools understand. */
export const getRelativePathInFile = (
  { jsonData: model, root, definitionsKeyword }: ExternalModel,
  path: IdPath,
): string => {
  if (path.at(-1) === root?.id) return '#/';

  const isDefinition = path[0] === model.id && !root;
  const steps = isDefinition || root ? [] : getNamesOfEntity(model, path[0] ?? '');
  for (let length = 2; length <= path.length; length += 1) {
    const [parent, item] = [length - 1, length].map((end) => getItemByPath(model, path.slice(0, end)));
    if (!item || isReference(parent)) continue;
    if (item.type === 'definitions') steps.push(definitionsKeyword ?? 'definitions');
    else if (parent) steps.push(...getSteps(item, parent, root !== undefined));
  }
  return `#/${steps.join('/')}`;
};

const getSteps = (item: TreeItem, parent: TreeItem, isSchema: boolean): readonly string[] => {
  const siblings = parent.properties ?? [];
  const place = String(siblings.findIndex(({ id }) => id === item.id));
  const given = item.arrayItem || item.subschema ? place : String(item.choice ?? item.name ?? '');
  const name = isSchema ? given.replaceAll('~', '~0').replaceAll('/', '~1') : escapeUrlSlashes(given);
  if (parent.type === 'definitions') return [name];
  if (!isSchema) return ['properties', name];

  if (item.arrayItem) return siblings.length === 1 ? ['items'] : ['items', place];
  return item.choice || item.subschema ? [name] : [item.isPatternField ? 'patternProperties' : 'properties', name];
};

/** The names of the entity's container, of the entities that it is nested in, and its own. */
const getNamesOfEntity = ({ collections, views, graphConnections, buckets }: Model, id: string): string[] => {
  const chain = new Set<Entity>();
  let entity = indexById(collections).get(id);
  for (; entity && !chain.has(entity); entity = indexById(collections).get(entity.parentCollection ?? ''))
    chain.add(entity);

  const other = indexById(views).get(id) ?? indexById(graphConnections).get(id);
  const entities = other ? [{ bucketId: textOf(other.bucketId), collectionName: other.name }] : [...chain].toReversed();
  const container = indexById(buckets).get(entities[0]?.bucketId ?? '');
  return [container?.name, ...entities.map(({ collectionName }) => collectionName)].flatMap((name) =>
    name ? escapeUrlSlashes(name) : [],
  );
};

const showIn = (model: Model) => (reference: TreeItem) => resolveEntityReferenceDiff({ model, reference });

/** The steps of a definition's path in its file: "#/shop/orders/properties/total". */
export const getRelativePathSteps = (fieldRelativePath: string | undefined): readonly string[] =>
  (textOf(fieldRelativePath) ?? '').replace(/^#?\//, '').split('/').filter(Boolean);

/**
 * Finds an item by a path of names: a model definition, a container, an object in a container or in none, or anything
 * inside of these.
 */
export const findModelItemByRelativePath = (model: Model, steps: readonly string[]): TreeItem | undefined => {
  const [first = '', ...rest] = steps;
  if (first === '') return undefined;

  return (
    (first === 'definitions' ? findItemByNames(model.definitions, rest, showIn(model)) : undefined) ??
    findFromContainer(model, steps) ??
    findFromEntity(model, () => true, steps)
  );
};

/** Finds the container, or an object in it. A path without a container leads to objects that are in none. */
const findFromContainer = (model: Model, [first = '', ...rest]: readonly string[]): TreeItem | undefined => {
  const [bucket] = indexByName(model.buckets ?? none).get(first) ?? [];
  if (!bucket || rest.length === 0) return bucket;

  return findFromEntity(model, (item) => item.bucketId === bucket.id && !item.parentCollection, rest);
};

/** Finds an entity among the candidates, an entity nested in it, or a field of it. */
const findFromEntity = (
  model: Model,
  isCandidate: (item: TreeItem) => boolean,
  [step = '', ...rest]: readonly string[],
): TreeItem | undefined => {
  const called = [model.collections, model.views, model.graphConnections, model.decorativeSymbols]
    .flatMap((list) => indexByName(list ?? none).get(step) ?? [])
    .filter(isCandidate);
  const isInside = rest.length === 0 || rest[0] === 'properties' || rest[0] === 'definitions';
  if (called.length === 0 || isInside) {
    return called.map((item) => findItemByNames(item, rest, showIn(model))).find((item) => item !== undefined);
  }

  const parents = new Set<unknown>(called.map(({ id }) => id));
  return findFromEntity(model, (item) => parents.has(item.parentCollection), rest);
};

const none: readonly TreeItem[] = [];

/** Indexed, since a model may refer to every entity of another one. */
const indexByName = memoize((items: readonly TreeItem[]): ReadonlyMap<string, readonly TreeItem[]> =>
  Map.groupBy(items, (item) => escapeUrlSlashes(textOf(item.collectionName) || textOf(item.name) || '')),
);

const isCalled = (item: TreeItem | Entity, step: string): boolean => {
  const { collectionName } = item;

  return isMeant({ name: typeof collectionName === 'string' && collectionName ? collectionName : item.name }, 0, step);
};
