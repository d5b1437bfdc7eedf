import type { Field, TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type Id, type IdMap } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick, withChanges } from '../../../model/objects.ts';
import { nameKeys, noteKeys } from '../../../model/propertyRoles.ts';
import { listAdded, resolveDiffOfTree, withoutAddedMark } from '../../../model/referenceDiff.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { collectIds, replaceIdsByMap } from '../../../model/replaceIds.ts';
import {
  copyNotesOfFields,
  digestPlace,
  digestValue,
  findEntry,
  getPlaceOfEntry,
  getSourceNotes,
  placeOfColumn,
  placeOfField,
  placeOfNote,
  readDigest,
  splitDigest,
  toldToPolyglot,
} from '../../../model/sourceDigest.ts';
import { getName } from '../../items/idToNames.ts';
import { getObjectName } from '../../labels/objectName.ts';
import { isReference } from '../../navigation.ts';
import { keysOfReference, withDifferencesOf } from '../../references/generateDiff.ts';
import { addDefinitionsToPaths } from '../addDefinitionsToPaths.ts';
import {
  changeObjects,
  findDerivedObjects,
  getObjects,
  getOriginId,
  type ObjectDefinition,
  originKeys,
} from '../links.ts';
import { listOffered } from '../source.ts';
import { createDerivedObject } from './derivedObjects.ts';
import { getSurroundings } from './ownWork.ts';
import { findDefinition } from './places.ts';
import { findAddedIds, type UpdateRequest } from './plan.ts';

/**
 * The same file may be read into a polyglot model and into one that derives from it. What both have got from it since the
 * last update is the same: the notes of the two tell. The derived model's one is derived then, and what it has otherwise
 * becomes a difference.
 */
export const deriveReadByBoth = (request: UpdateRequest): { readonly model: Model; readonly newIds: IdMap } => {
  const { model, source } = request;
  if ([model, source.model].some(({ quorvelanMeta }) => isBlank(quorvelanMeta?.sourceDigests)))
    return { model, newIds: {} };

  const offered = listOffered(model, source);
  const addedIds = findAddedIds(request);
  const defined = collectIds(model.vodaravoDefinitions);
  const own = (model.collections ?? []).flatMap((each) => (getOriginId(each) ? listAdded(each.referenceDiff) : each));
  const ownIds = [...collectIds(own)].filter((id) => !defined.has(id));
  const ownPlaces = new Set(ownIds.map((id) => digestPlace(placeOfField(id))));
  const pairing: Pairing = { model, source: source.model, idMap: {}, ownPlaces };
  /** What the source has told both, by the ids of the derived model's objects. */
  const definitions = new Map<Id, ObjectDefinition>();
  for (const [id = '', [object]] of findDerivedObjects(model)) {
    const [before, now] = [findDefinition(model, id), indexById(offered).get(id)];
    if (!object || !before || !now) continue;
    const reading = createReading(pairing, object.id, id);
    if (!reading.isShared) continue;
    const own = resolveDiffOfTree(before, object.referenceDiff);
    const known = withRead({ own, before, now }, { ...reading, formerIds: collectIds(before) }, '');
    if (known !== before) definitions.set(object.id, known as ObjectDefinition);
  }
  const added = offered.filter(({ id }) => addedIds.has(id));
  const byName = new Map(added.flatMap((each) => listNames(source.model, each).map((name) => [name, each] as const)));
  const taken = new Set<ObjectDefinition>();
  for (const kind of ['collection', 'view', 'modelDefinition'] as const) {
    for (const object of getObjects(model, kind)) {
      const twin = getOriginId(object)
        ? undefined
        : listNames(model, object).flatMap((name) => byName.get(name) ?? [])[0];
      if (twin?.definitionEntityType !== kind || taken.has(twin)) continue;
      taken.add(twin);
      const reading = createReading(pairing, object.id, twin.id);
      const isRenamed = !listNames(model, object, true).some((name) => byName.has(name));
      const known = asRead({ own: object, now: twin }, { ...reading, isView: kind === 'view' }, '');
      definitions.set(object.id, { ...known, ...pick(isRenamed ? twin : object, nameKeys) } as ObjectDefinition);
    }
  }
  const derived = definitions.size > 0 ? deriveObjects(pairing, definitions) : model;
  return { model: deriveRelationships(derived, added), newIds: pairing.idMap };
};

/** The objects as derived from these definitions. */
const deriveObjects = ({ model, idMap }: Pairing, definitions: ReadonlyMap<Id, ObjectDefinition>): Model => {
  const replaced = replaceIdsByMap(idMap, model);
  const noted = copyNotesOfFields(replaced, [...definitions.keys()], idMap);
  const known = withDefinitions(noted, [...definitions.values()]);
  const around = getSurroundings(known);
  const derived = changeObjects(known, (objects) =>
    mapList(objects, (object) => {
      const definition = definitions.get(object.id);
      if (!definition) return object;
      const before = findDefinition(replaced, getOriginId(object));
      const created = before ? object : createDerivedObject(definition, object.id, around);
      if (!isReference(created)) return { ...object, ...pick(created, originKeys) };
      const content = mapFieldsBelow(
        before ? resolveDiffOfTree(before, object.referenceDiff) : object,
        withoutAddedMark,
      );
      const own = pick(object, Object.keys(omit(created, keysOfReference)));
      const block = created.definitions && { ...created.definitions, ...pick(object.definitions ?? {}, ['id']) };
      return withDifferencesOf({ ...created, ...own, ...(block && { definitions: block }) }, { content, definition });
    }),
  );
  return addDefinitionsToPaths(derived, derived);
};

const withDefinitions = (model: Model, definitions: readonly ObjectDefinition[]): Model => {
  const { vodaravoDefinitions: block } = model;
  const others = (block?.properties ?? []).filter(({ id }) => !indexById(definitions).has(id));
  return { ...model, vodaravoDefinitions: { id: '', ...block, properties: [...others, ...definitions] } };
};

/** Relationships are the same if they join the same fields. */
const deriveRelationships = (model: Model, added: readonly ObjectDefinition[]): Model => {
  const offered = added.filter(({ definitionEntityType }) => definitionEntityType === 'relationship');
  const free = new Map(offered.map((each) => [printEnds(each as RelationshipRecord), each]));
  free.delete('');
  const around = getSurroundings(model);
  const taken: ObjectDefinition[] = [];
  const relationships = mapList(model.relationships ?? [], (relationship) => {
    const ends = getOriginId(relationship) ? '' : printEnds(relationship);
    const twin = free.get(ends);
    if (!twin) return relationship;
    free.delete(ends);
    taken.push(twin);
    return { ...relationship, ...pick(createDerivedObject(twin, relationship.id, around), originKeys) };
  });
  return taken.length > 0 ? withDefinitions({ ...model, relationships }, taken) : model;
};

/** Empty for one that joins whole entities. */
const printEnds = ({ parentField, childField }: RelationshipRecord): string => {
  const ends = [parentField, childField].map((end) => getFieldPaths(end).map((path) => path.at(-1)));
  return ends.some(({ length }) => length === 0) ? '' : JSON.stringify(ends);
};

interface Pairing {
  readonly model: Model;
  readonly source: Model;
  /** From the ids of the derived model's fields to those that they have in the source. */
  readonly idMap: Record<Id, Id>;
  /** Where notes have the fields that aren't from the source. */
  readonly ownPlaces: ReadonlySet<string>;
}

/** What the sources of an object have called it, or what it is called now, and where. */
const listNames = (model: Model, item: TreeItem, isNow = false): readonly string[] =>
  Object.entries(getSourceNotes(model, item.id)).flatMap(([source, text]) => {
    const { find } = readDigest(text);
    const [noted, schema] = ['name', 'schema'].map((subject) => find(placeOfNote(subject)));
    const name = noted && isNow ? digestValue(getObjectName(item, 'technical')) : noted;
    return name ? [source, name, schema].join(' ') : [];
  });

/** What the files that both models have read tell of the fields of an object. */
interface Reading extends Pick<Pairing, 'idMap'> {
  /** Whether there is such a file. */
  readonly isShared: boolean;
  /** Whether a field of the derived model and one of the source are the same in a file. */
  readonly isSame: (own: TreeItem, other: TreeItem) => boolean;
  /** Whether the derived model has read a field of the source, too. If it lacks that, a person has deleted it. */
  readonly isKnown: (other: TreeItem) => boolean;
  /** Whether it still has that, wherever people have put it. */
  readonly isHeld: (other: TreeItem) => boolean;
  /** Whether a field of the derived model is still called as in a file. */
  readonly isCalled: (own: TreeItem, place: string) => boolean;
  readonly ownId: Id;
  /** Views have fields of their own. */
  readonly isView?: boolean;
  /** What the source has had at the last update, wherever that is now. */
  readonly formerIds?: ReadonlySet<Id>;
}

const createReading = ({ model, source, idMap, ownPlaces }: Pairing, ownId: Id, id: Id): Reading => {
  const [own, others] = [getSourceNotes(model, ownId), getSourceNotes(source, id)];
  const files = Object.keys(own).flatMap((name) => {
    if (!Object.hasOwn(others, name) || findEntry(own[name] ?? '', toldToPolyglot.place)) return [];
    const entries = Map.groupBy(splitDigest(own[name]), (entry) => entry.slice(getPlaceOfEntry(entry).length));
    return { own: readDigest(own[name]), others: readDigest(others[name]), entries };
  });
  const findEntries = (other: TreeItem): readonly string[] =>
    files.flatMap(({ others: there, entries }) => entries.get(there.find(placeOfField(other.id)) ?? '') ?? []);
  return {
    idMap,
    ownId,
    isShared: files.length > 0,
    isSame: (field, other) => {
      // The items of lists and alternatives have no names.
      if (!getName(field) || !getName(other)) return getName(field) === getName(other);
      return files.some((file) => {
        const [place, placeThere] = [file.own.find(placeOfField(field.id)), file.others.find(placeOfField(other.id))];
        return place && placeThere && (place === placeThere || getName(field) === getName(other));
      });
    },
    isKnown: (other) => findEntries(other).length > 0,
    isHeld: (other) => findEntries(other).some((entry) => ownPlaces.has(getPlaceOfEntry(entry))),
    isCalled: (field, place) => files.some((file) => file.own.find(placeOfField(field.id)) === digestValue(place)),
  };
};

interface Versions<Item> {
  readonly own: TreeItem;
  /** The definition, as it was at the last update, and as it is now. */
  readonly before: Item;
  readonly now: TreeItem;
}

/** The former definition with what both have read since. */
const withRead = <Item extends TreeItem>(
  { own, before, now }: Versions<Item>,
  reading: Reading,
  place: string,
): Item => {
  const kept = mapList(before.properties ?? [], (field) => {
    const [shown, after] = [own, now].map(({ properties }) => indexById(properties).get(field.id));
    return shown && after
      ? withRead({ own: shown, before: field, now: after }, reading, getPlaceBelow(place, shown))
      : field;
  });
  const [added, found] = [own, now].map(({ properties = [] }) =>
    properties.filter(({ id }) => !reading.formerIds?.has(id)),
  );
  // What the source has lost, and got back, is new again.
  const read = listRead({ own: added, now: found }, reading, place, reading.isHeld);
  const [block, blockNow] = [own.definitions, now.definitions];
  const definitions =
    block && blockNow && before.definitions
      ? withRead({ own: block, before: before.definitions, now: blockNow }, reading, `${place}#`)
      : before.definitions;
  return withChanges<TreeItem>(before, {
    ...(before.properties && { properties: read.length > 0 ? [...kept, ...read] : kept }),
    ...(definitions && { definitions }),
  }) as Item;
};

/** The fields of the source that both have read, as they were then. */
const listRead = (
  { own = [], now = [] }: { readonly own?: readonly Field[] | undefined; readonly now?: readonly Field[] | undefined },
  reading: Reading,
  place: string,
  isKnown = reading.isKnown,
): readonly Field[] => {
  const free = new Set(own);
  return now.flatMap((field) => {
    const twin = own.find((each) => free.has(each) && reading.isSame(each, field));
    if (!twin) return isKnown(field) ? field : [];
    free.delete(twin);
    reading.idMap[twin.id] = reading.isView ? getAssociatedId(field.id, reading.ownId) : field.id;
    const at = getPlaceBelow(place, twin);
    const read = asRead({ own: twin, now: field }, reading, at);
    return reading.isCalled(twin, at) ? ({ ...omit(read, nameKeys), ...pick(twin, nameKeys) } as Field) : read;
  });
};

/** An item of the source without what people have written on it since, and without the fields that only it has. */
const asRead = <Item extends TreeItem>(
  { own, now }: { readonly own: TreeItem; readonly now: Item },
  reading: Reading,
  place: string,
): Item => {
  const { properties, definitions } = now;
  const below = { own: own.properties, now: properties };
  return {
    ...omit(
      now,
      noteKeys.filter((key) => isBlank(own[key])),
    ),
    ...(properties && { properties: listRead(below, reading, place) }),
    ...(definitions &&
      own.definitions && { definitions: asRead({ own: own.definitions, now: definitions }, reading, `${place}#`) }),
  } as Item;
};

const getPlaceBelow = (place: string, field: TreeItem): string =>
  place + placeOfColumn(getObjectName(field, 'technical'));
