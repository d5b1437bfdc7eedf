import { memoizeFew } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, getTopItems, itemLists, listEntitiesAndViews } from '../../model/modelParts.ts';
import { isBlank, omit, ownValue } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { collectIds } from '../../model/replaceIds.ts';
import {
  digestValue,
  extendDigest,
  findEntry,
  getSourceNotes,
  readSourceNotes,
  spellOut,
  toldToPolyglot,
  withSourceDigests,
  type SourceNotes,
  type Statement,
} from '../../model/sourceDigest.ts';
import { findFieldById, indexFields } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { isDefaultRelationshipName } from '../../modelling/relationships/relationshipName.ts';
import type { ModelParts } from '../reading/reader.ts';
import { foldName } from '../sql/dialectNames.ts';
import { listNames, nameForeignKey, nameInSchema } from './namesOfModel.ts';
import { getShownContent } from './derivedEntities.ts';
import { isSampled, type AboutFile, type Joining, type Kept } from './joining.ts';
import {
  note,
  noteOfMapping,
  placeOf,
  printOrigin,
  placesOfDatabase,
  readNotes,
  splitNotes,
} from '../reading/objectNotes.ts';
import { createDroppedCheck } from './serverObjects.ts';
import {
  describeEnds,
  describeKey,
  describeName,
  joinPlace,
  listFieldStatements,
  listOwnStatements,
  listPlaces,
  listStatements,
  noteOfGiven,
  stateType,
  withoutAlternatives,
} from './statements.ts';

/**
 * The relationships that a file has named before, between fields that the model has had since. If they aren't there, a
 * person has removed or redrawn them.
 */
export const listKnownRelationships = (
  model: Model,
  { relationships = [], collections }: ModelParts,
  joining: Joining,
): ReadonlySet<Id> => {
  const { idMap } = joining;
  const isSaid = createKeyCheck(model, collections, joining);
  const isKnown = (relationship: RelationshipRecord): boolean => {
    const { childCollection = '', parentCollection = '', parentField, childField } = relationship;
    const ends = [parentField, childField].flatMap(getFieldPaths).flat();
    const parent = indexById(model.collections).get(parentCollection);
    const isThere = (id: Id): boolean =>
      Object.hasOwn(idMap, id) || id === parent?.id || Boolean(parent && indexFields(parent).has(id));
    return ends.length > 0 && [childCollection, parentCollection, ...ends].every(isThere) && isSaid(relationship);
  };
  return new Set(relationships.filter(isKnown).map(({ id }) => ownValue(idMap, id) ?? id));
};

/** Creates a check whether the source has told of a foreign key before, under any names. */
const createKeyCheck = (
  model: Model,
  collections: readonly TreeItem[] | undefined,
  joining: Joining,
): ((relationship: RelationshipRecord) => boolean) => {
  const { idMap } = joining;
  const nameEnd = createEndNamer(model, collections, joining);
  const nameEarlier = createPlainNamer(model, collections, idMap);
  return (relationship) => {
    const { childCollection = '' } = relationship;
    const { hasSaid } = readNotes(model, ownValue(idMap, childCollection) ?? childCollection, joining);
    return (
      hasSaid(describeEnds(relationship, nameEnd)) ||
      hasSaid(describeEnds(relationship, nameEarlier, { isEarlier: true }))
    );
  };
};

/**
 * Names the ends of a foreign key as their source does, by the digests in its notes. These last: people give other names,
 * and a merge changes ids.
 * @param isNew whether what is read now counts, and not what was noted before
 */
const createEndNamer = (
  model: Model,
  collections: readonly TreeItem[] | undefined,
  { isNew = false, idMap = {}, ...source }: Partial<Joining> & { readonly isNew?: boolean },
) => {
  const read = indexById(collections);
  const notesOf = memoizeFew((id: Id) => readNotes(model, id, source));
  const idOf = (id: Id): Id => ownValue(idMap, id) ?? id;
  const namePlainly = createPlainNamer(model, collections, idMap);
  return (owner: Id, field?: Id): string => {
    const place = field === undefined ? placeOf('name') : placeOf(`id ${idOf(field)}`);
    const noted = isNew && read.has(owner) ? undefined : notesOf(idOf(owner)).find(place);
    if (noted !== undefined) return noted;
    const name = namePlainly(owner, field);
    return name && digestValue(name);
  };
};

/**
 * Names what a file has as it does, and all else as the model does: a foreign key may lead to a table that wasn't read
 * with its own.
 */
const createPlainNamer = (model: Model, collections: readonly TreeItem[] | undefined, idMap: IdMap) => {
  const read = indexById(collections);
  const idOf = (id: Id): Id => ownValue(idMap, id) ?? id;
  return (owner: Id, field?: Id): string => {
    const item = read.get(owner) ?? indexById(model.collections).get(idOf(owner));
    if (!item || field === undefined) return item ? getObjectName(item, 'technical') : '';
    return String(listPlaces(item).get(read.has(owner) ? field : idOf(field)));
  };
};

/** Creates a function that describes foreign keys of the model as their sources have them. */
const describeNotedEnds = (model: Model): ((relationship: RelationshipRecord) => Statement) => {
  const nameEnd = createEndNamer(model, undefined, {});
  return (relationship) => describeEnds(relationship, nameEnd);
};

/** Whether a source has the object, and doesn't only rename it: only then it tells the key. */
const describesObject = (notes: string): boolean =>
  Boolean(findEntry(notes, placeOf('name')) && findEntry(notes, placeOf('primary key')));

interface Reading {
  readonly files: readonly AboutFile[];
  readonly wholeSources: ReadonlySet<string>;
  /** Whether one of the files has an object of the model, which it may also have brought as another one. */
  readonly isRead: (item: TreeItem) => boolean;
}

/** The tables and views that came from one of these scripts or servers, which don't have them any more. */
export const listLostObjects = (
  model: Model,
  { files, wholeSources, isRead }: Reading,
  { target, idMap, removedIds, untoldIds }: Joining,
): readonly Kept[] => {
  const ids = new Set(Object.values(idMap));
  const unread = files.flatMap(({ unreadNames = [] }) => unreadNames.map((name) => foldName(target, name)));
  const read = new Set([...ids, ...unread, ...removedIds]);
  const droppedChecks = files.flatMap(({ listing }) => (listing ? createDroppedCheck(model, listing) : []));
  const isLost = (item: TreeItem): boolean => {
    if (read.has(item.id) || untoldIds.has(item.id)) return false;
    if (droppedChecks.some((isDropped) => isDropped(item))) return true;
    const noted = Object.entries(getSourceNotes(model, item.id)).filter(([, text]) => describesObject(text));
    return (
      !isRead(item) &&
      !listNames(item).some((name) => read.has(foldName(target, name))) &&
      noted.length > 0 &&
      noted.every(([source]) => wholeSources.has(source))
    );
  };
  return listEntitiesAndViews(model)
    .filter(isLost)
    .map((item) => ({ id: item.id, name: nameInSchema(model, item) }));
};

/** The tables, views and types that people have removed, and that a source has brought back. */
export const listReturnedObjects = (before: Model, after: Model): readonly string[] => {
  const listObjects = (model: Model): readonly TreeItem[] => [
    ...listEntitiesAndViews(model),
    ...(model.definitions?.properties ?? []),
  ];
  const listOrigins = (model: Model, id: Id): readonly string[] =>
    Object.values(getSourceNotes(model, id)).filter(describesObject).map(printOrigin);
  const there = indexById(listObjects(before));
  const noted = Object.keys(before.quorvelanMeta?.sourceDigests ?? {});
  const gone = new Set(noted.filter((id) => !there.has(id)).flatMap((id) => listOrigins(before, id)));
  if (gone.size === 0) return [];
  return listObjects(after)
    .filter(({ id }) => !there.has(id) && listOrigins(after, id).some((origin) => gone.has(origin)))
    .map(getName);
};

/** The foreign keys that a database has had before, and that its tables don't have any more, though the model does. */
export const listLostRelationships = (
  model: Model,
  { collections = [] }: ModelParts,
  joining: Joining,
): readonly Kept[] => {
  const { idMap, removedIds, ownWords } = joining;
  const met = new Set([...Object.values(idMap), ...removedIds]);
  const read = new Set(collections.map(({ id }) => ownValue(idMap, id)));
  const isSaid = createKeyCheck(model, undefined, joining);
  const isLost = (own: RelationshipRecord): boolean => {
    const { id, childCollection = '', parentCollection = '' } = own;
    // A foreign key to a table that wasn't read isn't shown, although the database has it.
    if (met.has(id) || ![childCollection, parentCollection].every((end) => read.has(end))) return false;
    return (!ownWords || ownWords.isKeyTold(own)) && isSaid(own);
  };
  return (model.relationships ?? [])
    .filter(isLost)
    .map((own) => ({ id: own.id, name: nameForeignKey(model, own) ?? getName(own) }));
};

/** People's relationships that have led to a field which is gone, such as one of a definition that is a text now. */
export const listGoneRelationships = (
  before: Model,
  after: Model,
  { changed, removedIds }: Joining,
): readonly string[] => {
  const describe = describeNotedEnds(before);
  const isGone = (relationship: RelationshipRecord): boolean => {
    const { id, parentCollection = '', childCollection = '' } = relationship;
    const isExpected = [id, parentCollection, childCollection].some(
      (each) => removedIds.has(each) || changed.get(each) === 'replace',
    );
    const isLeft = isExpected || indexById(after.relationships).has(id);
    return !isLeft && !readNotes(before, childCollection, {}).hasSaid(describe(relationship));
  };
  return before.relationships?.filter(isGone).map(getName) ?? [];
};

/**
 * Notes what a file says of its objects, which are in the model by now. Those of deleted objects are forgotten. A schema
 * that says all that the model does may have been written from it. So it only tells of fields that its source didn't have.
 */
export const noteStatements = async (
  model: Model,
  parts: ModelParts,
  { before, ...joining }: Joining & { readonly before: Model },
): Promise<Model> => {
  const { target, idMap, breathe, source, serverPlaces: places, isOfDatabase, isWhole } = joining;
  const digests = new Map<Id, SourceNotes | string>(Object.entries(model.quorvelanMeta?.sourceDigests ?? {}));
  const add = (id: Id, statements: readonly Statement[], listHeld?: () => readonly string[]): void => {
    const { own, others } = splitNotes(readSourceNotes(digests.get(idOf(id))), joining);
    const text = extendDigest(own, statements, { listHeld: isWhole ? listHeld : undefined, others });
    digests.set(idOf(id), { ...others, ...(text && { [source]: text }) });
  };
  const idOf = (id: Id): Id => ownValue(idMap, id) ?? id;
  const foreignKeys = Map.groupBy(parts.relationships ?? [], ({ childCollection = '' }) => childCollection);
  const isEndHeld = (owner = '', end: RelationshipRecord['parentField']): boolean =>
    getFieldPaths(end)
      .flat()
      .every(createHeldCheck(model, owner, joining));
  const areEndsHeld = (key: RelationshipRecord): boolean =>
    isEndHeld(key.parentCollection, key.parentField) && isEndHeld(key.childCollection, key.childField);
  const nameEnd = createEndNamer(model, parts.collections, { ...joining, isNew: true });
  const describeForeignKeys = (id: Id): readonly Statement[] =>
    (foreignKeys.get(id) ?? []).filter(areEndsHeld).map((key) => describeEnds(key, nameEnd));
  const trees = [parts.collections, parts.views, parts.definitions, parts.graphConnections];
  for (const item of trees.flatMap((list): readonly TreeItem[] => list ?? [])) {
    const fields = [...listPlaces(item)].filter(([, place]) => place);
    const isHeld = createHeldCheck(model, item.id, joining);
    const own = joining.isSchema ? readNotes(model, idOf(item.id), joining).own : undefined;
    const now = own && !own.isEmpty ? findOwn(model, item.id, joining) : undefined;
    if (own && now && isEqual(now, findOwn(before, item.id, joining))) {
      const isNew = (id: Id): boolean => indexFields(now).has(id) && !own.has(placeOf(`id ${id}`));
      const added = fields.filter(([id]) => isNew(idOf(id)));
      const describe = ([id, place]: readonly [Id, string]): readonly Statement[] => {
        const field = findFieldById(item, id);
        const said = field ? listFieldStatements(target, field, { places: listPlaces(item), idOf, isHeld }) : [];
        return [note(`id ${idOf(id)}`, place), ...said];
      };
      add(item.id, added.flatMap(describe));
      continue;
    }
    const definitions = item.definitions?.properties?.filter(({ id }) => isHeld(id)) ?? [];
    const statements = [
      { ...toldToPolyglot, value: undefined },
      describeName(item),
      ...listStatements(target, item, { idOf, isHeld, isSampled: isSampled(joining, item) }),
      ...fields.flatMap(([id, place]) => (isHeld(id) ? note(`id ${idOf(id)}`, place) : [])),
      ...(isSampled(joining, item) ? noteGivenNumbers({ before, model }, item, joining) : []),
      // Both the model and the source may have another name for a definition by the next reading.
      ...definitions.flatMap(({ id }) => spellOut(listPlaces(item).get(id) ?? '')),
      ...(places?.get(item.id) ?? []),
      ...[joining.sourceContainers?.get(item.id) ?? []].flat(),
      ...describeForeignKeys(item.id),
    ];
    add(item.id, statements, () => listHeldPlaces(model, item, joining));
    foreignKeys.delete(item.id);
    await breathe();
  }
  for (const id of foreignKeys.keys()) add(id, describeForeignKeys(id));
  const listOwn = (item: object, id: Id): readonly Statement[] =>
    listOwnStatements(item, { target, places: new Map(), idOf, isHeld: createHeldCheck(model, id, joining) });
  for (const item of [...(parts.buckets ?? []), ...(parts.relationships ?? [])]) {
    // Documents and schemas have no containers: theirs are called after a file.
    const name = getObjectName(item, 'technical');
    const isNamed = isOfDatabase && name !== '' && !isDefaultRelationshipName(name);
    add(item.id, [...(isNamed ? [describeName(item)] : []), ...listOwn(item, item.id)]);
  }
  const isPlaced = findEntry(getSourceNotes(model, model.id)[source] ?? '', placeOf('folder')) !== '';
  if (joining.folder && !isPlaced) add(model.id, [note('folder', joining.folder)]);
  add(model.id, [{ place: placeOf('written'), value: joining.isWritten || undefined }, noteOfMapping]);
  if (!isBlank(parts.modelProperties)) add(model.id, listOwn(parts.modelProperties ?? {}, model.id));

  const present = new Set([model, ...getTopItems(model)].map(({ id }) => id));
  const left = [...digests].filter(([id, notes]) => present.has(id) && !isBlank(notes));
  return withSourceDigests(model, Object.fromEntries(left));
};

/** Notes which kinds of numbers documents have given to fields, and not people. */
const noteGivenNumbers = (
  { before, model }: { readonly before: Model; readonly model: Model },
  read: TreeItem,
  joining: Joining,
): readonly Statement[] => {
  const idOf = (id: Id): Id => ownValue(joining.idMap, id) ?? id;
  const { has, hasSaid } = readNotes(before, idOf(read.id), joining);
  const owners = [before, model].map((each) => findOwn(each, read.id, joining));
  return [...listPlaces(read)].flatMap(([id, place]) => {
    const [was, is] = owners.map((owner) => owner && findFieldById(owner, idOf(id)));
    if (!is?.mode) return [];
    const given = noteOfGiven(place, is);
    const isKnown = has(given.place) ? hasSaid(given) : hasSaid(stateType(joining.target, is, place));
    return was?.mode !== is.mode || isKnown ? given : { ...given, value: 'people' };
  });
};

/** The object of the model that a read one has become, with the content that it shows. */
export const findOwn = (model: Model, readId: Id, { idMap }: Pick<Joining, 'idMap'>): TreeItem | undefined => {
  const id = ownValue(idMap, readId) ?? readId;
  const lists = [...itemLists.map((name) => model[name]), model.definitions?.properties];
  const item = findInLists(lists as readonly (readonly TreeItem[] | undefined)[], id);
  // An edge of a graph has the id of its relationship, and its fields.
  const { properties } = indexById(model.graphConnections).get(id) ?? {};
  return item && getShownContent(model, properties ? { ...item, properties } : item);
};

/**
 * Creates a check whether the model has a field or a row that was read. If it hasn't, because a person has removed that,
 * its id was made up in this reading: notes with it would differ each time.
 */
const createHeldCheck = (model: Model, readId: Id, joining: Joining): ((id: Id) => boolean) => {
  let ids: ReadonlySet<Id> | undefined;
  const listIds = () => collectIds(readId === model.id ? omit(model, modelLists) : findOwn(model, readId, joining));
  return (id) => Object.hasOwn(joining.idMap, id) || (ids ??= listIds()).has(id);
};

const modelLists = [...itemLists, ...definitionBlocks];

/** Where the model has something to say of an object, as its source names the places. */
const listHeldPlaces = (model: Model, read: TreeItem, joining: Joining): readonly string[] => {
  const { target, idMap } = joining;
  const own = findOwn(model, read.id, joining);
  if (!own) return [];

  const inSource = [...listPlaces(read)].map(([field, place]) => [ownValue(idMap, field) ?? field, place] as const);
  const places = new Map([...listPlaces(own), ...inSource]);
  const foreignKeys = (model.relationships ?? []).filter(({ childCollection }) => childCollection === own.id);
  const nameEnd = createEndNamer(model, undefined, joining);
  const statements = [
    ...listStatements(target, own, { places, isOfModel: true }),
    ...foreignKeys.map((key) => describeEnds(key, nameEnd)),
  ];
  const said = statements.flatMap(({ place, value }) => (value === undefined ? [] : place));
  return [
    // The source may have said it of a document that is one of several types since.
    ...new Set(said.flatMap((place) => [place, withoutAlternatives(place)])),
    // A script without names still has the keys to which a database has given some.
    ...describeKey(read, listPlaces(read)).map((place) => joinPlace(place, 'primaryKeyOptions')),
    ...[...places.keys()].map((field) => placeOf(`id ${field}`)),
    // People may have put the field into another object.
    ...[...listPlaces(read).values()].map((place) => noteOfGiven(place, read).place),
    ...placesOfDatabase,
  ];
};
