import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { digestPlace, digestStatement, findStatement, getSourceDigest, readDigest } from '../../model/sourceDigest.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { note, placeOf } from './objectNotes.ts';

// People rename tables and columns, and move them elsewhere. A script that has only some of them still refers to the
// others as its database does.

interface NameInSource {
  /** The schema, or the database's own one where the script names none. */
  readonly schemaName?: string | undefined;
  readonly name: string;
}

/** The model's table that the database has under this name, if there is only one. */
export const findTableOfSource = (model: Model, { schemaName, name }: NameInSource): Entity | undefined => {
  const found = groupByName(model).get(digestStatement(note('name', name))) ?? [];
  // A script may name no schemas at all.
  const schemas = ['', schemaName ? digestStatement(note('schema', schemaName)) : ''];
  const [table, ...others] = schemaName
    ? found.filter(({ id }) => schemas.includes(findStatement(model, id, placeOf('schema'))))
    : found;
  return others.length === 0 ? table : undefined;
};

const groupByName = memoize((model: Model) =>
  Map.groupBy(model.collections ?? [], ({ id }) => findStatement(model, id, placeOf('name'))),
);

/** Where the column of a table stands in the model that the database has under this name. */
export const findColumnOfSource = (model: Model, table: Entity, name: string): IdPath | undefined => {
  const places = new Set(readDigest(getSourceDigest(model, table.id)).findPlaces(placeOfColumn(name)));
  const isNoted = (id: Id): boolean => places.has(digestPlace(placeOf(`id ${id}`)));
  const fields = places.size > 0 ? [...indexFields(table).values()] : [];
  return fields.find(({ field }) => isNoted(field.id))?.path;
};

/** As `listPlaces` of imports names it. */
const placeOfColumn = (name: string): string => `/field ${name.toLowerCase()}`;
