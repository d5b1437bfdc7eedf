import type { Field } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import { describeObject, describeSchema, isColumnActivated } from '../describeTable.ts';
import { toNameKey } from '../order.ts';
import type { Change, DdlJob } from '../provider.ts';
import type { Schema, SchemaObject } from '../sqlObjects.ts';
import type { Jobs } from './jobs.ts';

/** A schema, a table or a column by the name that it has in one state of the database. */
export interface Place {
  readonly id: Id;
  /** The whole name. Two places with the same key can't exist at the same time. */
  readonly key: string;
  /** The keys of the schema and the table that it is in. */
  readonly owners: readonly string[];
  readonly schema: Schema;
  /** Nothing for a schema. */
  readonly table?: SchemaObject;
  /** The name of the column, if it is one. */
  readonly column?: string;
  readonly isActivated: boolean;
}

/** What the database has before the script. What is deactivated may be there or not. */
export const listPlacesBefore = ({ old }: Jobs): readonly Place[] => listPlaces([old], () => old);

/** What the database has once these changes are made. All others are left to a person. */
export const listPlacesAfter = (
  { old, present }: Jobs,
  before: readonly Place[],
  changes: readonly Change[],
): readonly Place[] => {
  const standing = indexById(before.filter(({ isActivated }) => isActivated));
  const moved = new Set(changes.flatMap(({ expects }) => expects ?? []));
  const created = new Set(changes.flatMap(({ creates }) => creates ?? []));
  const now = new Set(listPlaces([present], () => present).map(({ id }) => id));
  const tables = indexById(present.model.collections);
  // A column that moves to another table is added there, and stays where it was until that one is deleted.
  const isLeftBehind = (id: Id, tableId: Id): boolean =>
    id !== tableId && !indexById(tables.get(tableId)?.properties).has(id);
  return listPlaces([old, present], (id, tableId = id) => {
    if ((created.has(id) || created.has(tableId)) && !isLeftBehind(id, tableId)) return present;
    if (!standing.has(id)) return undefined;
    if (!moved.has(id)) return old;
    return now.has(id) ? present : undefined;
  });
};

/** @param choose the job that has the object as it is then. Nothing if it isn't there */
const listPlaces = (
  jobs: readonly DdlJob[],
  choose: (id: Id, tableId?: Id) => DdlJob | undefined,
): readonly Place[] => {
  const listIds = (keyword: 'buckets' | 'collections'): ReadonlySet<Id> =>
    new Set(jobs.flatMap(({ model }) => (model[keyword] ?? []).map(({ id }) => id)));
  const describe = (id: Id = '', job?: DdlJob): Schema | undefined => {
    const known = choose(id) ?? job;
    return known && describeSchema(known, id);
  };
  const schemas = [...listIds('buckets')].flatMap((id): Place | readonly Place[] => {
    const schema = describe(id);
    return schema ? { id, key: toKey(schema), owners: [], schema, isActivated: schema.isActivated } : [];
  });
  const tables = [...listIds('collections')].flatMap((id): readonly Place[] => {
    const job = choose(id);
    const entity = indexById(job?.model.collections).get(id);
    if (!job || !entity) return [];

    const described = describeObject(job, entity);
    const schema = describe(entity.bucketId, job) ?? described.schema;
    const table = { ...described, schema };
    const owner = toKey(schema);
    const place = { id, key: toKey(schema, table.name), owners: [owner], schema, table };
    const fields = new Map<Id, Field>();
    for (const { model } of jobs) {
      for (const field of indexById(model.collections).get(id)?.properties ?? []) {
        const own = choose(field.id, id);
        if (own?.model === model) fields.set(field.id, field);
      }
    }
    const columns = [...fields.values()].map((field): Place => {
      const column = getNameInDatabase(field);
      return {
        ...place,
        id: field.id,
        key: toKey(schema, table.name, column),
        owners: [owner, place.key],
        column,
        isActivated: table.isActivated && isColumnActivated(field, entity),
      };
    });
    return [{ ...place, isActivated: table.isActivated }, ...columns];
  });
  return [...schemas, ...tables];
};

export const toKey = ({ databaseName, name }: Schema, ...names: readonly string[]): string =>
  toNameKey(databaseName, name, ...names);
