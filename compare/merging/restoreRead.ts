import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { joinPlace } from '../../formats/importing/statements.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { weave } from '../../model/mergeThreeWay.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import { definitionOnlyKeys, nameKeys } from '../../model/propertyRoles.ts';
import { placeOfField } from '../../model/sourceDigest.ts';
import { findFieldById, getItemById } from '../../modelling/fieldIndex.ts';
import { isReference } from '../../modelling/navigation.ts';
import { correctPaths } from './correctPaths.ts';
import { locateInSource, type PlaceInSource } from './placesInSource.ts';
import { findReadByBoth } from './readByBoth.ts';
import { restoreQueries } from './restoreQueries.ts';
import { restoreValues, type Restoring } from './restoreValues.ts';

/**
 * The common version with what both sides have read since, as their source has told it. So whatever a side has otherwise is
 * an edit, or a deletion, of the person who made it.
 */
export function* withReadByBoth(
  target: TargetConfigs,
  versions: Readonly<Record<'left' | 'right' | 'base', Model>>,
): Sliced<Model> {
  const read = findReadByBoth(versions);
  if (!read) return versions.base;

  const { base, sides } = read;
  const restoreList = function* (list: (model: Model) => readonly TreeItem[] | undefined): Sliced<readonly TreeItem[]> {
    const known = list(base) ?? [];
    const byId = indexById(known);
    const [one = [], other = []] = sides.map((side) =>
      (list(side) ?? []).flatMap(({ id }) => (read.isNew(id) ? id : [])),
    );
    const added = weave(one, other);
    const restored = new Map<Id, TreeItem>();
    for (const id of [...known.flatMap((item) => (read.isRetold(item.id) ? item.id : [])), ...added]) {
      restored.set(id, restoreObject({ target, read }, id, byId.get(id)));
      yield;
    }
    const items = mapList(known, (item) => restored.get(item.id) ?? item);
    return added.length > 0 ? [...items, ...added.flatMap((id) => restored.get(id) ?? [])] : items;
  };
  const lists: (readonly [string, readonly TreeItem[]])[] = [];
  for (const name of ['buckets', 'collections', 'views', 'relationships', 'graphConnections'] as const) {
    const items = yield* restoreList((model) => model[name] as readonly TreeItem[] | undefined);
    if (items.length > 0) lists.push([name, items]);
  }
  const definitions = [base, ...sides].map((model) => model.definitions).find(Boolean);
  const types = (yield* restoreList((model) => model.definitions?.properties)) as readonly Field[];
  const restored = withChanges<Model>(base, {
    ...Object.fromEntries(lists),
    ...(definitions && types.length > 0 && { definitions: { ...definitions, properties: types } }),
  });
  // Views and foreign keys come from either side, which may have moved the field that they lead to.
  return restoreQueries(target, correctPaths(restored), read);
}

const restoreObject = (
  { target, read }: Pick<Restoring, 'target' | 'read'>,
  id: Id,
  known: TreeItem | undefined,
): TreeItem => {
  const told = read.getTold(id);
  const objects = read.sides.map((side, index) => {
    const object = getItemById(side, id);
    return object && putInPlace(object, read.ownDefinitions[index] ?? new Map());
  });
  const places = locateInSource(
    [known, ...objects].filter((version) => version !== undefined),
    told,
  );
  const names = new Map([...places].map(([fieldId, { path }]) => [fieldId, path]));
  return restoreItem({ target, read, told, objects, places, names }, id, known);
};

/** What a person has made a definition since is in place in the source. */
const putInPlace = (item: TreeItem, definitions: ReadonlyMap<Id, Definition>): TreeItem => {
  if (definitions.size === 0) return item;
  const definition = isReference(item) ? definitions.get(item.ref ?? '') : undefined;
  const ofItem = ['id', 'bucketId', ...nameKeys];
  const opened = definition ? ({ ...omit(definition, definitionOnlyKeys), ...pick(item, ofItem) } as TreeItem) : item;
  const left = definition ? new Map([...definitions].filter(([, each]) => each !== definition)) : definitions;
  const { properties } = opened;
  return properties
    ? withChanges(opened, { properties: mapList(properties, (field) => putInPlace(field, left) as Field) })
    : opened;
};

/** An object or a field, and what is in it. */
const restoreItem = (restoring: Restoring, id: Id, known: TreeItem | undefined): TreeItem => {
  const now = findVersions(restoring, id);
  const [block] = [known, ...now].flatMap((version) => version?.definitions ?? []);
  const hasFields = known ? known.properties : now.some(({ properties }) => properties);
  return {
    id,
    ...restoreValues(restoring, { id, known, now }),
    ...(hasFields && { properties: restoreFields(restoring, id, known) }),
    ...(block && { definitions: { ...block, properties: restoreFields(restoring, block.id, known?.definitions) } }),
  } as TreeItem;
};

/** An item of this object as each side has it, which may have moved a field to another object. */
const findVersions = ({ read, objects }: Restoring, id: Id): readonly TreeItem[] =>
  read.sides.flatMap((side, index) => {
    const object = objects[index];
    if (!object || object.id === id) return object ?? [];
    return (
      (object.definitions?.id === id ? object.definitions : findFieldById(object, id)) ?? getItemById(side, id) ?? []
    );
  });

/** The fields that the common version has, and those that both have read since, each where the source has it. */
const restoreFields = (restoring: Restoring, holderId: Id, known: TreeItem | undefined): readonly Field[] => {
  const { read, told, places } = restoring;
  const fields = (known?.properties ?? []).map((field) => restoreItem(restoring, field.id, field) as Field);
  const siblings = findVersions(restoring, holderId).map(({ properties = [] }) => properties);
  const isRead = (id: Id, { path, isNoted }: PlaceInSource): boolean =>
    told.hasToldOf(placeOfField(id)) ||
    // Whoever takes a column out of a view takes the note of its place along.
    (isNoted && told.hasToldOf(joinPlace(path, 'type'))) ||
    // What is in a definition is noted of the object that had it.
    (siblings.length === read.sides.length && siblings.every((list) => indexById(list).has(id)));
  const added = [...places].flatMap(([id, place]) =>
    place.holderId === holderId && !read.wasThere(id) && isRead(id, place) ? [id] : [],
  );
  if (added.length === 0) return fields;

  // Whoever has moved or deleted a known field has the new ones behind another one.
  const order = new Map(fields.map(({ id }, index) => [id, index]));
  const countUnmoved = (list: readonly Field[]): number => {
    const indexes = list.flatMap(({ id }) => order.get(id) ?? []);
    return indexes.filter((place, index) => place > (indexes[index - 1] ?? -1)).length;
  };
  const lists = siblings.toSorted((one, other) => countUnmoved(other) - countUnmoved(one));
  const findOrder = (id: Id): number => told.findOrder(placeOfField(id));
  for (const id of added.toSorted((one, other) => findOrder(other) - findOrder(one))) {
    const list = lists.find((each) => indexById(each).has(id)) ?? [];
    const place = list.findIndex((field) => field.id === id);
    const before = list.slice(0, place).findLast((field) => order.has(field.id));
    const index = fields.findIndex((field) => field.id === before?.id) + 1;
    fields.splice(index, 0, restoreItem(restoring, id, undefined) as Field);
  }
  return fields;
};
