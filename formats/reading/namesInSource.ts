import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, pick, withChanges } from '../../model/objects.ts';
import { noteKeys } from '../../model/propertyRoles.ts';
import { digestPlace, digestStatement, findEntry, getSourceNotes, placeOfColumn } from '../../model/sourceDigest.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import type { View } from '../../model/view.ts';
import { getName, listSpellings } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { isFormerName, listNotes, markOfDocuments, note, placeOf, readNotes } from './objectNotes.ts';
import type { Renamed } from './reader.ts';

// People rename tables and columns, and move them elsewhere. A script that has only some of them still refers to the
// others as its database does.

interface NameInSource {
  /** The schema, or the database's own one where the script names none. */
  readonly schemaName?: string | undefined;
  readonly name: string;
}

/** The model's table that the database has under this name, if there is only one. */
export const findTableOfSource = (model: Model, name: NameInSource): Entity | undefined =>
  findByName(groupTables(model), name);

export const findViewOfSource = (model: Model, name: NameInSource): View | undefined =>
  findByName(groupViews(model), name);

const findByName = <Item extends TreeItem>(
  groups: ReadonlyMap<string, readonly Named<Item>[]>,
  { schemaName, name }: NameInSource,
): Item | undefined => {
  const found = listCases(name).flatMap((each) => groups.get(digestStatement(note('name', each))) ?? []);

  // A script may name no schemas at all.
  const schemas = ['', ...listCases(schemaName).map((each) => digestStatement(note('schema', each)))];
  const isThere = ({ notes }: Named<Item>): boolean => schemas.includes(findEntry(notes, placeOf('schema')));
  const inSchema = schemaName ? found.filter(isThere) : found;
  const present = inSchema.filter(({ isFormer }) => !isFormer);
  const possible = present.length > 0 ? present : inSchema;
  const written = possible.filter(
    ({ notes }) => findEntry(notes, placeOf('name')) === digestStatement(note('name', name)),
  );
  const items = new Set((written.length > 0 ? written : possible).map(({ item }) => item));
  return items.size === 1 ? [...items][0] : undefined;
};

/** As it is written, and as databases store names without quotes. */
export const listCases = (name = ''): readonly string[] => (name ? listSpellings(name) : []);

/** Two sources may call a table otherwise. */
interface Named<Item> {
  readonly item: Item;
  readonly notes: string;
  readonly isFormer: boolean;
}

const groupByName = <Item extends TreeItem>(model: Model, items: readonly Item[] = []) => {
  const listNamed = (item: Item): readonly Named<Item>[] =>
    listNotes(model, item.id, placeOf('name')).map((notes) => ({
      item,
      notes,
      isFormer: isFormerName(model, item.id, notes),
    }));
  return Map.groupBy(items.flatMap(listNamed), ({ notes }) => findEntry(notes, placeOf('name')));
};
const groupTables = memoize((model: Model) => groupByName(model, model.collections));
const groupViews = memoize((model: Model) => groupByName(model, model.views));

/** Where the column of a table stands in the model that the database has under this name. */
export const findColumnOfSource = (model: Model, table: Entity, name: string): IdPath | undefined => {
  const places = new Set(readNotes(model, table.id, {}).findPlaces(placeOfColumn(name)));
  const isNoted = (id: Id): boolean => places.has(digestPlace(placeOf(`id ${id}`)));
  const fields = places.size > 0 ? [...indexFields(table).values()].filter(({ field }) => isNoted(field.id)) : [];
  return (fields.find(({ field }) => !hasLeft(model, table, field.id, name)) ?? fields[0])?.path;
};

/**
 * Whether nobody has decided anything of a column but its name: documents have had no value there, and may bring a table
 * for it.
 */
export const isOpenColumn = (model: Model, table: TreeItem, column: Field): boolean => {
  if (column.quorvelanMeta?.untoldType !== typeOf(column) || !isBlank(pick(column, noteKeys))) return false;
  const place = placeOfColumn(getObjectName(column, 'technical'));
  const { has, hasSaid } = readNotes(model, table.id, {});
  return hasSaid(note(`id ${column.id}`, place)) && !has(`${place} type`);
};

/**
 * Whether an earlier version has made the column of an empty list or document. Once there was more, that became a table
 * beside it.
 */
export const isOfEmptyValue = (model: Model, table: TreeItem, column: Field): boolean => {
  const place = `${placeOfColumn(getObjectName(column, 'technical'))} type`;
  const tellers = Object.entries(getSourceNotes(model, table.id)).filter(([, text]) => findEntry(text, place));
  const isMarked = column.quorvelanMeta?.untoldType !== undefined || Boolean(column.properties?.length);
  return !isMarked && tellers.length > 0 && tellers.every(([source]) => source.startsWith(markOfDocuments));
};

/**
 * Whether a migration has given the column another name. A new one may have got the old. One that only writes the name in
 * other letters hasn't.
 */
const hasLeft = (model: Model, table: Entity, id: Id, name: string): boolean => {
  const place = placeOfColumn(name);
  const present = digestStatement(note(`id ${id}`, place));
  const notes = listNotes(model, table.id, placeOf(`left ${id} ${place}`));
  return notes.some((text) => findEntry(text, placeOf(`id ${id}`)) !== present);
};

/**
 * What sources call the columns that people have renamed, by their ids.
 * @param words names that may be theirs, since the notes only have digests
 * @param added names of new columns. One that people have called so has another name in its source, whatever that is.
 */
export const listNamesOfColumns = (
  model: Model,
  table: Entity,
  { words, added }: Readonly<Record<'words' | 'added', Iterable<string>>>,
): ReadonlyMap<Id, string> => {
  const addedNames = new Set([...added].map((name) => name.toLowerCase()));
  const digest = readNotes(model, table.id, {});
  const noted = Map.groupBy(
    [...words].flatMap((word) => digest.findPlaces(placeOfColumn(word)).map((place) => ({ place, word }))),
    ({ place }) => place,
  );
  return new Map(
    (table.properties ?? []).flatMap(({ id, name = '', code }) => {
      const place = digestPlace(placeOf(`id ${id}`));
      const isOwnName =
        digest.findPlaces(placeOfColumn(code || name)).includes(place) && !hasLeft(model, table, id, code || name);
      const present = noted.get(place)?.findLast(({ word }) => !hasLeft(model, table, id, word));
      const isOther = digest.has(placeOf(`id ${id}`)) && addedNames.has((code || name).toLowerCase());
      const word = present?.word ?? (isOther ? id : undefined);
      return word !== undefined && !isOwnName ? [[id, word] as const] : [];
    }),
  );
};

/** The column that the database has in this table under this name, and people in another one. */
export const findMovedColumn = (model: Model, table: Entity, name: string): Id | undefined => {
  const places = new Set(readNotes(model, table.id, {}).findPlaces(placeOfColumn(name)));
  if (places.size === 0 || findColumnOfSource(model, table, name)) return undefined;
  const fields = model.collections?.flatMap(({ properties = [] }) => properties);
  return fields?.find(({ id }) => places.has(digestPlace(placeOf(`id ${id}`))))?.id;
};

/** The item with the new name that its source has given it. What a person has called otherwise keeps that name. */
export const renameAsSource = <Item extends TreeItem>(
  item: Item,
  { before, after }: Readonly<Record<'before' | 'after', string>>,
): Item => {
  if (before === after || getObjectName(item, 'technical').toLowerCase() !== before.toLowerCase()) return item;
  const isOnlyName = !item.code || item.code === getName(item);
  const keyword = 'collectionName' in item ? 'collectionName' : 'name';
  return { ...item, ...(item.code && { code: after }), ...(isOnlyName && { [keyword]: after }) };
};

/** The model whose objects and their fields have the names that they have in their source by now. */
export const withRenamedObjects = (model: Model, renamed: readonly Renamed[]): Model => {
  if (renamed.length === 0) return model;
  const byObject = Map.groupBy(renamed, ({ entityId }) => entityId);
  const rename = <Item extends TreeItem>(item: Item): Item => {
    const names = indexById(byObject.get(item.id));
    const renameOne = <Each extends TreeItem>(each: Each): Each => {
      const name = names.get(each.id);
      return name ? renameAsSource(each, name) : each;
    };
    const properties = item.properties && byObject.has(item.id) && mapList(item.properties, renameOne);
    return renameOne(properties ? withChanges<TreeItem>(item, { properties }) : item) as Item;
  };
  const { buckets, collections, views } = model;
  return {
    ...model,
    ...(buckets && { buckets: mapList(buckets, rename) }),
    ...(collections && { collections: mapList(collections, rename) }),
    ...(views && { views: mapList(views, rename) }),
  };
};
