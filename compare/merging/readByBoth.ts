import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getEndsKey } from '../../formats/importing/joinRelationships.ts';
import { describeNotedEnds } from '../../formats/importing/noteStatements.ts';
import { pairRowIds } from '../../formats/importing/pairIds.ts';
import { joinPlace, listPlaces } from '../../formats/importing/statements.ts';
import { placeOf } from '../../formats/reading/objectNotes.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, ownValue } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import {
  digestPlace,
  digestStatement,
  digestValue,
  findEntry,
  getPlaceOfEntry,
  getSourceNotes,
  splitDigest,
  toldToPolyglot,
  type Statement,
} from '../../model/sourceDigest.ts';
import { getItemById, indexFields } from '../../modelling/fieldIndex.ts';
import { isReference } from '../../modelling/navigation.ts';
import { restoreRead, type ReadField } from './restoreRead.ts';

interface ReadByBoth {
  /** From ids of the right version to those of the left one. */
  readonly idMap: IdMap;
  /** The common version, with what both have read since, as the source gave it. */
  readonly base: Model;
}

/**
 * Two people may have read the same source, each on a branch of their own. What that has told both is one object,
 * whatever they have made of it since: the notes of the models know what the source calls it. So the common version has
 * it, too, and each edit and each deletion is that of the person who made it.
 */
export const findReadByBoth = (
  target: TargetConfigs,
  { left, right, base }: Readonly<Record<'left' | 'right' | 'base', Model>>,
): ReadByBoth => {
  const idMap: Record<Id, Id> = {};
  const idOf = (id: Id): Id => ownValue(idMap, id) ?? id;
  const own: Reading = { model: left, base, news: listNews(left, base), idOf: String };
  const other: Reading = { model: right, base, news: listNews(right, base), idOf };
  if (own.news.size === 0 || other.news.size === 0) return { idMap, base };

  const objectIds = new Set<Id>();
  const ofOwn = listObjects(own);
  for (const [name, id] of listObjects(other)) {
    const twin = ofOwn.get(name);
    if (twin === undefined) continue;
    idMap[id] = twin;
    objectIds.add(twin);
  }

  const fields = new Map<Id, ReadField>();
  const [ownFields, otherFields] = [listFields(own), listFields(other)];
  const [isKnown, isKnownToOther] = [createKnownCheck(own), createKnownCheck(other)];
  // Who has renamed what a field lies in hasn't renamed the field.
  const places = new Map<Id, string>();
  const locate = ({ noted, here }: NotedField): string | undefined => {
    if (!here) return undefined;
    const place = (places.get(idOf(here.parentId)) ?? here.above) + here.place.slice(here.above.length);
    return digestValue(place) === noted ? place : undefined;
  };
  const add = (id: Id, order: number, found: Readonly<Record<'left' | 'right', string | undefined>>): void => {
    const homes = (['left', 'right'] as const).filter((side) => found[side] !== undefined);
    const place = found.left ?? found.right;
    if (place !== undefined) places.set(id, place);
    fields.set(id, { place, homes, order });
  };
  // What one has read in documents, the other one may know from their schema.
  const ownPlaces = new Map([...ownFields.values()].map((field) => [namePlace(field), field]));
  for (const [name, field] of otherFields) {
    if (fields.has(idOf(field.id))) continue;
    const found = ownFields.get(name) ?? ownPlaces.get(namePlace(field));
    const twin = found && !fields.has(found.id) ? found : undefined;
    if (twin) idMap[field.id] = twin.id;
    const right = locate(field);
    if (twin || isKnown(field, right)) add(twin?.id ?? field.id, field.order, { left: twin && locate(twin), right });
  }
  for (const [name, field] of ownFields) {
    const left = locate(field);
    if (!otherFields.has(name) && !fields.has(field.id) && isKnownToOther(field, left))
      add(field.id, field.order, { left, right: undefined });
  }

  const [ownNotes, otherNotes] = [gatherNotes(own), gatherNotes(other)];
  const [ownKeys, otherKeys] = [listForeignKeys(own), listForeignKeys(other)];
  for (const [ends, key] of otherKeys) {
    const twin = ownKeys.get(ends);
    if (twin) idMap[key.id] = twin.id;
    if (isNoted(ownNotes, key)) objectIds.add(twin?.id ?? key.id);
  }
  for (const [ends, key] of ownKeys) if (!otherKeys.has(ends) && isNoted(otherNotes, key)) objectIds.add(key.id);
  const retoldIds = new Set([...ownNotes.keys()].filter((id) => otherNotes.has(id) && findObject(base, id)));
  if (objectIds.size + fields.size + retoldIds.size === 0) return { idMap: {}, base };

  const hasSaid = (id: Id, statement: Statement): boolean =>
    [ownNotes, otherNotes].some((notes) => notes.get(id)?.has(digestStatement(statement)));
  const hasToldOf = (id: Id, place: string): boolean =>
    [ownNotes, otherNotes].some((notes) => {
      const entries = notes.get(id);
      return entries !== undefined && listNotedPlaces(entries).has(digestPlace(place));
    });
  const hasToldBoth = (id: Id, statement: Statement): boolean =>
    [ownNotes, otherNotes].every((notes) => notes.get(id)?.has(digestStatement(statement)));
  for (const [id, ownId] of [...Object.entries(idMap), ...[...retoldIds].map((known) => [known, known] as const)]) {
    const [twin, item] = [getItemById(left, ownId), getItemById(right, id)];
    if (!twin || !item) continue;
    if (twin.definitions && item.definitions) idMap[item.definitions.id] = twin.definitions.id;
    pairRowIds(twin, item, { target, idMap });
    pairNotedRows(idMap, [
      { item: twin, notes: ownNotes.get(ownId) },
      { item, notes: otherNotes.get(ownId) },
    ]);
  }
  const sides = { left, right: replaceIdsByMap(idMap, right) };
  return {
    idMap,
    base: restoreRead({ target, sides, base, fields, objectIds, retoldIds, hasSaid, hasToldOf, hasToldBoth }),
  };
};

/** What one side has read since the common version. */
interface Reading {
  readonly model: Model;
  readonly base: Model;
  readonly news: News;
  /** The id that an object has on the left. */
  readonly idOf: (id: Id) => Id;
}

/** The new notes, by object and source. */
type News = ReadonlyMap<Id, ReadonlyMap<string, readonly string[]>>;

const listNews = (model: Model, base: Model): News =>
  new Map(
    Object.keys(model.quorvelanMeta?.sourceDigests ?? {}).flatMap((id) => {
      const before = getSourceNotes(base, id);
      const news = Object.entries(getSourceNotes(model, id)).flatMap(([source, text]) => {
        // What a polyglot model has read comes with its definitions, which have ids of their own.
        if (text === before[source] || findEntry(text, toldToPolyglot.place)) return [];
        const known = new Set(splitDigest(before[source]));
        return [[source, splitDigest(text).filter((entry) => !known.has(entry))] as const];
      });
      return news.length > 0 ? [[id, new Map(news)] as const] : [];
    }),
  );

/** New objects and containers by their names in the source, also those that were deleted since. */
const listObjects = ({ model, base, news }: Reading): ReadonlyMap<string, Id> => {
  const { buckets, collections, views, definitions } = base;
  const known = [buckets, collections, views, definitions?.properties].map((list) => indexById<TreeItem>(list));
  const [name, schema, key] = [placeOf('name'), placeOf('schema'), placeOf('primary key')].map(digestPlace);
  return new Map(
    [...news].flatMap(([id, sources]) =>
      known.some((list) => list.has(id))
        ? []
        : [...sources].flatMap(([source, entries]) => {
            const find = (place: string | undefined) => entries.find((entry) => getPlaceOfEntry(entry) === place);
            // Containers have no notes of a key. Nor have foreign keys, but these are known by what they join.
            const isContainer = !find(key);
            return find(name) && !(isContainer && indexById(model.relationships).has(id))
              ? [[[source, isContainer, find(name), find(schema)].join(' '), id] as const]
              : [];
          }),
    ),
  );
};

interface NotedField {
  /** The object whose notes tell of it. */
  readonly owner: Id;
  readonly source: string;
  /** The digest of its place in the source. */
  readonly noted: string;
  /** Where it is now, if that object still has it. */
  readonly here?: { readonly place: string; readonly parentId: Id; readonly above: string } | undefined;
  readonly order: number;
}

const namePlace = ({ owner, noted }: NotedField): string => `${owner} ${noted}`;

/** New fields by their places in each of their sources, wherever they have gone since. */
const listFields = ({ model, base, news, idOf }: Reading): ReadonlyMap<string, NotedField & { readonly id: Id }> => {
  const notes = new Map<string, NotedField[]>();
  for (const [owner, sources] of news) {
    for (const [source, entries] of sources) {
      for (const [order, entry] of entries.entries()) {
        const place = getPlaceOfEntry(entry);
        const found = notes.get(place) ?? [];
        notes.set(place, found);
        found.push({ owner, source, noted: entry.slice(place.length), order });
      }
    }
  }
  const fields = new Map<string, NotedField & { readonly id: Id }>();
  for (const list of [model.collections, model.views, model.definitions?.properties]) {
    for (const item of (list ?? []) as readonly TreeItem[]) {
      const before = findObject(base, item.id);
      if (before === item) continue;
      const places = listPlaces(item);
      for (const [id, { path }] of indexFields(item)) {
        if (before && indexFields(before).has(id)) continue;
        const found = notes.get(digestPlace(placeOf(`id ${id}`))) ?? [];
        const notesHere = found.filter(({ owner }) => owner === item.id);
        const parentId = path.at(-2) ?? item.id;
        const here = { place: places.get(id) ?? '', parentId, above: places.get(parentId) ?? '' };
        for (const note of notesHere.length > 0 ? notesHere : found.slice(0, 1)) {
          const owner = idOf(note.owner);
          const isHere = note.owner === item.id;
          fields.set(`${owner} ${note.source} ${note.noted}`, { ...note, owner, id, here: isHere ? here : undefined });
        }
      }
    }
  }
  return fields;
};

const findObject = ({ collections, views, definitions }: Model, id: Id): TreeItem | undefined =>
  indexById(collections).get(id) ?? indexById(views).get(id) ?? indexById(definitions?.properties).get(id);

/** Creates a check whether this side has read a field as well. If it hasn't got that, somebody has deleted it. */
const createKnownCheck = ({ model, news, idOf }: Reading): ((field: NotedField, place?: string) => boolean) => {
  const owners = new Map([...news].map(([id, sources]) => [idOf(id), { item: findObject(model, id), sources }]));
  return ({ owner, source, noted }, place) => {
    const { item, sources } = owners.get(owner) ?? {};
    // Whoever has made a definition of an object has its fields there.
    if (item && isReference(item)) return false;
    const type = place === undefined ? undefined : digestPlace(joinPlace(place, 'type'));
    return (sources?.get(source) ?? []).some((entry) => {
      const at = getPlaceOfEntry(entry);
      return at === type || entry.slice(at.length) === noted;
    });
  };
};

type Entries = ReadonlySet<string>;
type Notes = ReadonlyMap<Id, Entries>;

/** All that the sources of one side have said since, by object. */
const gatherNotes = ({ news, idOf }: Reading): Notes =>
  new Map([...news].map(([id, sources]) => [idOf(id), new Set([...sources.values()].flat())]));

const listNotedPlaces = memoize((entries: Entries): ReadonlySet<string> => new Set([...entries].map(getPlaceOfEntry)));

interface NotedItem {
  readonly item: TreeItem;
  readonly notes: Entries | undefined;
}

/** A check without a name is known by what its source has said in it, whatever its columns are called now. */
const pairNotedRows = (idMap: Record<Id, Id>, [own, other]: readonly [NotedItem, NotedItem]): void => {
  for (const [list, rows] of Object.entries(other.item)) {
    const others = list === 'properties' ? [] : listRows(rows).filter(({ id }) => !Object.hasOwn(idMap, String(id)));
    if (others.length === 0) continue;
    const taken = new Set(listRows(rows).map(({ id }) => idMap[String(id)]));
    const owns = listRows(getProperty(own.item, list)).filter(({ id }) => !taken.has(String(id)));
    if (owns.length === 0) continue;
    const free = Map.groupBy(owns, (row) => printNoted(list, row, own.notes));
    for (const row of others) {
      const noted = printNoted(list, row, other.notes);
      const twin = noted && free.get(noted)?.shift();
      if (twin) idMap[String(row['id'])] = String(twin['id']);
    }
  }
};

const printNoted = (list: string, row: Readonly<Record<string, unknown>>, notes: NotedItem['notes']): string =>
  Object.keys(row)
    .toSorted()
    .flatMap((keyword) => {
      const place = digestPlace([joinPlace('', list), row['id'], keyword].join(' '));
      const entry = [...(notes ?? [])].find((each) => getPlaceOfEntry(each) === place);
      return entry ? `${keyword} ${entry.slice(place.length)}` : [];
    })
    .join();

interface ReadKey {
  readonly id: Id;
  readonly child: Id;
  readonly entry: string;
}

const isNoted = (notes: Notes, { child, entry }: ReadKey): boolean => notes.get(child)?.has(entry) === true;

/** New foreign keys by what they join. */
const listForeignKeys = ({ model, base, idOf }: Reading): ReadonlyMap<string, ReadKey> => {
  const describe = describeNotedEnds(model);
  const known = indexById(base.relationships);
  return new Map(
    (model.relationships ?? []).flatMap((key) =>
      known.has(key.id)
        ? []
        : [
            [
              getEndsKey(key, (id) => idOf(String(id))),
              { id: key.id, child: idOf(key.childCollection ?? ''), entry: digestStatement(describe(key)) },
            ] as const,
          ],
    ),
  );
};
