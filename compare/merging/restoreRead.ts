import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRows, type Row } from '../../formats/importing/pairIds.ts';
import {
  describeKey,
  describeName,
  describeRowValue,
  getPlaceKey,
  getTypeKeywords,
  isSilent,
  isStated,
  joinPlace,
  keyMarks,
  listOwnStatements,
  stateType,
  withoutIds,
  type Places,
} from '../../formats/importing/statements.ts';
import { note } from '../../formats/reading/objectNotes.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, listRows, omit, pick, withChanges } from '../../model/objects.ts';
import { definitionOnlyKeys, nameKeys } from '../../model/propertyRoles.ts';
import { placeOfField, type Statement } from '../../model/sourceDigest.ts';
import { findFieldById, getItemById } from '../../modelling/fieldIndex.ts';
import { isLostPart } from '../../modelling/keys/lostParts.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { isReference } from '../../modelling/navigation.ts';
import { isDefaultRelationshipName } from '../../modelling/relationships/relationshipName.ts';
import { correctPaths } from './correctPaths.ts';
import { locateInSource, type PlaceInSource } from './placesInSource.ts';
import { findReadByBoth, type ReadByBoth, type Told } from './readByBoth.ts';
import { restoreQueries } from './restoreQueries.ts';

/**
 * The common version with what both sides have read since, as their source has told it. So whatever a side has otherwise is
 * an edit, or a deletion, of the person who made it.
 */
export const withReadByBoth = (
  target: TargetConfigs,
  versions: Readonly<Record<'left' | 'right' | 'base', Model>>,
): Model => {
  const read = findReadByBoth(versions);
  if (!read) return versions.base;

  const { base, sides } = read;
  const restoreList = (list: (model: Model) => readonly TreeItem[] | undefined): readonly TreeItem[] => {
    const known = list(base) ?? [];
    const restore = (id: Id): TreeItem => restoreObject({ target, read }, id, indexById(known).get(id));
    const added = new Set(sides.flatMap((side) => (list(side) ?? []).flatMap(({ id }) => (read.isNew(id) ? id : []))));
    const restored = mapList(known, (item) => (read.isRetold(item.id) ? restore(item.id) : item));
    return added.size > 0 ? [...restored, ...[...added].map(restore)] : restored;
  };
  const lists = (['buckets', 'collections', 'views', 'relationships', 'graphConnections'] as const).flatMap((name) => {
    const items = restoreList((model) => model[name] as readonly TreeItem[] | undefined);
    return items.length > 0 ? [[name, items] as const] : [];
  });
  const definitions = [base, ...sides].map((model) => model.definitions).find(Boolean);
  const types = restoreList((model) => model.definitions?.properties) as readonly Field[];
  const restored = withChanges<Model>(base, {
    ...Object.fromEntries(lists),
    ...(definitions && types.length > 0 && { definitions: { ...definitions, properties: types } }),
  });
  // Views and foreign keys come from either side, which may have moved the field that they lead to.
  return restoreQueries(target, correctPaths(restored), read);
};

/** What is needed to restore an object, and what is in it. */
interface Restoring {
  readonly target: TargetConfigs;
  readonly read: ReadByBoth;
  readonly told: Told;
  /** The object as each side has it, or nothing where it was deleted. */
  readonly objects: readonly (TreeItem | undefined)[];
  readonly places: ReadonlyMap<Id, PlaceInSource>;
  readonly names: Places;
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
    const before = list
      .slice(
        0,
        list.findIndex((field) => field.id === id),
      )
      .findLast((field) => order.has(field.id));
    const place = fields.findIndex((field) => field.id === before?.id) + 1;
    fields.splice(place, 0, restoreItem(restoring, id, undefined) as Field);
  }
  return fields;
};

interface Versions<Value> {
  /** Whether the common version has the item that this is about. Then only what is said anew changes it. */
  readonly isKnown: boolean;
  readonly before: Value | undefined;
  /** As each side has it that still has the item. */
  readonly now: readonly Value[];
}

/**
 * The version that nobody has edited: what both have alike, or else what the source has told both. Without any, each has
 * edited it, and nothing is common.
 */
const choose = <Value>(
  { told }: Restoring,
  { isKnown, before, now }: Versions<Value>,
  isTold: (value: Value, hasSaid: Told['hasSaid']) => boolean,
  getValue: (value: Value) => unknown = (value) => value,
): Value | undefined => {
  const [first, second] = now.map(getValue);
  if (now.length > 1 && isEqual(first, second)) return now[0];
  return now.find((value) => isTold(value, isKnown ? told.hasSaidAnew : told.hasSaid)) ?? before;
};

/** All that an item has beside its content. */
const restoreValues = (
  restoring: Restoring,
  { id, known, now }: { readonly id: Id; readonly known: TreeItem | undefined; readonly now: readonly TreeItem[] },
): Readonly<Record<string, unknown>> => {
  const { target, places, names, objects } = restoring;
  const field = places.get(id);
  const path = field?.path ?? '';
  const isKnown = known !== undefined;
  const versions = isKnown ? [known, ...now] : now;
  const chooseBy = (keywords: readonly string[], isTold: (version: TreeItem, hasSaid: Told['hasSaid']) => boolean) =>
    choose(restoring, { isKnown, before: known, now }, isTold, (version) => pick(version, keywords));

  const named = chooseBy(nameKeys, (version, hasSaid) =>
    field
      ? field.isNoted && path.endsWith(`/${getPlaceKey(version as Field)}`)
      : hasSaid(describeName(version)) || (!isKnown && isDefaultRelationshipName(version.name ?? '')),
  );
  const ofType = versions
    .flatMap((version) => getTypeKeywords(target, version))
    .filter((each) => each !== noteOnReference);
  const typed = chooseBy(ofType, (version, hasSaid) => hasSaid(stateType(target, version, path)));
  const placed = chooseBy(['bucketId'], (version, hasSaid) => hasSaid(describeContainer(restoring, version)));
  const usual = known ?? named ?? typed ?? now[0];
  const keyed = chooseBy([...keyMarks], (version, hasSaid) =>
    objects.some(
      (object) =>
        object && findFieldById(object, id) === version && hasSaid(note('primary key', describeKey(object, names))),
    ),
  );
  const groups: readonly (readonly [readonly string[], TreeItem | undefined])[] = [
    [nameKeys, named],
    [ofType, typed],
    [['bucketId'], placed],
    [field ? [...keyMarks] : [], keyed ?? usual],
    [['properties', 'definitions'], undefined],
  ];
  const restore = (keyword: string): unknown => {
    const group = groups.find(([keywords]) => keywords.includes(keyword));
    if (group) return getProperty(group[1], keyword);
    if (keyword !== noteOnReference && usual && !isStated(keyword, usual)) return getProperty(usual, keyword);
    const values = { isKnown, before: getProperty(known, keyword), now: now.map((each) => getProperty(each, keyword)) };
    return [values.before, ...values.now].some(isRows)
      ? restoreRows(restoring, values, { path, keyword })
      : restoreValue(restoring, values, {
          keyword,
          describe: (value) => ({ place: joinPlace(path, keyword), value: withoutIds(value, names) }),
        });
  };
  return restoreAll(versions, restore);
};

/** No source says this of a reference, although it belongs to its type. */
const noteOnReference = 'refDescription';

const restoreAll = (
  versions: readonly object[],
  restore: (keyword: string) => unknown,
): Readonly<Record<string, unknown>> =>
  Object.fromEntries(
    [...new Set(versions.flatMap((version) => Object.keys(version)))].flatMap((keyword) => {
      const value = restore(keyword);
      return value === undefined ? [] : [[keyword, value]];
    }),
  );

const describeContainer = ({ read: { base, sides } }: Restoring, { bucketId = '' }: TreeItem): Statement => {
  const [container] = [base, ...sides].flatMap(({ buckets }) => indexById(buckets).get(bucketId) ?? []);
  return note('schema', container ? getObjectName(container, 'technical') : '');
};

/** A value that a source can give. Where it says nothing, the side has left it alone that has nothing either. */
const restoreValue = (
  restoring: Restoring,
  versions: Versions<unknown>,
  { keyword, describe }: { readonly keyword: string; readonly describe: (value: unknown) => Statement },
): unknown =>
  choose(restoring, versions, (value, hasSaid) => !isBlank(value) && hasSaid(describe(value))) ??
  (versions.isKnown ? undefined : versions.now.find((value) => value !== undefined && isSilent(keyword, value)));

/** The rows of a list, such as indexes and checks. */
const restoreRows = (
  restoring: Restoring,
  { before, now }: Versions<unknown>,
  { path, keyword }: { readonly path: string; readonly keyword: string },
): readonly Row[] | undefined => {
  const { target, told, names, read } = restoring;
  const [known = [], ...lists] = [before, ...now].map((list) => listRows(list) as readonly Row[]);
  const describe = (id: Id, member: string, value: unknown): Statement => ({
    place: joinPlace(joinPlace(joinPlace(path, keyword), id), member),
    value: describeRowValue(member, value, names),
  });
  // Where a person has deleted it, its name and what it is about are still noted. A person's own row may be about the same.
  const isDeleted = (row: Row): boolean =>
    listOwnStatements({ [keyword]: [row] }, { target, places: names, isHeld: () => false }, path).some(({ place }) =>
      told.hasToldOf(place),
    ) && Object.entries(row).some(([member, value]) => told.isNoted(describe(row.id, member, value)));
  const rows = [...new Set([...known, ...lists.flat()].map(({ id }) => id))].flatMap((id): readonly Row[] => {
    const own = indexById(known).get(id);
    const versions = lists.flatMap((list) => indexById(list).get(id) ?? []);
    if (!own && versions.length < read.sides.length && !versions.some(isDeleted)) return [];
    const restore = (member: string): unknown => {
      const values = versions.map((row) => row[member]);
      return restoreValue(
        restoring,
        { isKnown: own !== undefined, before: own?.[member], now: [...values, ...withoutLosses(values)] },
        { keyword: member, describe: (value) => describe(id, member, value) },
      );
    };
    return [{ ...restoreAll([...(own ? [own] : []), ...versions], restore), id }];
  });
  return rows.length > 0 ? rows : undefined;
};

/** Each side may have deleted another column of an index. */
const withoutLosses = ([list, others]: readonly unknown[]): readonly unknown[] =>
  Array.isArray(list) && Array.isArray(others)
    ? [list.map((part: unknown, index) => (isLostPart(part) && (others[index] as unknown)) || part)]
    : [];
