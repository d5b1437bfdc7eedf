import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { digestPlace, digestStatement, findEntry } from '../../model/sourceDigest.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { listNotes, note, placeOf, readNotes } from './objectNotes.ts';

// People rename tables and columns, and move them elsewhere. A script that has only some of them still refers to the
// others as its database does.

interface NameInSource {
  /** The schema, or the database's own one where the script names none. */
  readonly schemaName?: string | undefined;
  readonly name: string;
}

/** The model's table that the database has under this name, if there is only one. */
export const findTableOfSource = (model: Model, { schemaName, name }: NameInSource): Entity | undefined => {
  const found = listCases(name).flatMap((each) => groupByName(model).get(digestStatement(note('name', each))) ?? []);
  // A script may name no schemas at all.
  const schemas = ['', ...listCases(schemaName).map((each) => digestStatement(note('schema', each)))];
  const isThere = ({ notes }: NamedTable): boolean => schemas.includes(findEntry(notes, placeOf('schema')));
  const possible = schemaName ? found.filter(isThere) : found;
  const written = possible.filter(
    ({ notes }) => findEntry(notes, placeOf('name')) === digestStatement(note('name', name)),
  );
  const tables = new Set((written.length > 0 ? written : possible).map(({ table }) => table));
  return tables.size === 1 ? [...tables][0] : undefined;
};

/** As it is written, and as databases store names without quotes. */
const listCases = (name = ''): readonly string[] =>
  name ? [...new Set([name, name.toLowerCase(), name.toUpperCase()])] : [];

/** Two sources may call a table otherwise. */
interface NamedTable {
  readonly table: Entity;
  readonly notes: string;
}

const groupByName = memoize((model: Model) => {
  const listNamed = (table: Entity): readonly NamedTable[] =>
    listNotes(model, table.id, placeOf('name')).map((notes) => ({ table, notes }));
  return Map.groupBy((model.collections ?? []).flatMap(listNamed), ({ notes }) => findEntry(notes, placeOf('name')));
});

/** Where the column of a table stands in the model that the database has under this name. */
export const findColumnOfSource = (model: Model, table: Entity, name: string): IdPath | undefined => {
  const places = new Set(readNotes(model, table.id, {}).findPlaces(placeOfColumn(name)));
  const isNoted = (id: Id): boolean => places.has(digestPlace(placeOf(`id ${id}`)));
  const fields = places.size > 0 ? [...indexFields(table).values()] : [];
  return fields.find(({ field }) => isNoted(field.id))?.path;
};

/**
 * What sources call the columns that people have renamed, by their ids.
 * @param words names that may be theirs, since the notes only have digests
 */
export const listNamesOfColumns = (model: Model, table: Entity, words: Iterable<string>): ReadonlyMap<Id, string> => {
  const digest = readNotes(model, table.id, {});
  const noted = new Map([...words].flatMap((word) => digest.findPlaces(placeOfColumn(word)).map((id) => [id, word])));
  return new Map(
    (table.properties ?? []).flatMap(({ id, name = '', code }) => {
      const place = digestPlace(placeOf(`id ${id}`));
      const isOwnName = digest.findPlaces(placeOfColumn(code || name)).includes(place);
      const word = noted.get(place);
      return word && !isOwnName ? [[id, word] as const] : [];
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

/** As `listPlaces` of imports names it. */
export const placeOfColumn = (name: string): string => `/field ${name.toLowerCase()}`;
