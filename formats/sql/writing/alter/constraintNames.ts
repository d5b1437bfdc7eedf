import type { Entity } from '../../../../model/entity.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { findFreeName, getTakenNames } from '../../../delta/madeUpNames.ts';
import { mapList } from '../../../../model/lists.ts';
import { describeObject } from '../describeTable.ts';
import { isActive } from '../lists.ts';
import { toNameKey } from '../order.ts';
import type { Change, DdlJob } from '../provider.ts';
import type { ForeignKey, Named, Schema, SchemaObject, Table } from '../sqlObjects.ts';
import { describeOne, findKey, type Jobs } from './jobs.ts';
import { at, type Step } from './steps.ts';

/**
 * In some databases, names of keys and checks are unique within a schema. So tables and foreign keys that stay give up
 * names that others need.
 */
export const freeConstraintNames = (
  { standing, present }: Jobs,
  kept: readonly Entity[],
  foreignKeys: readonly ForeignKey[],
): readonly Step[] => {
  const stays = indexById(kept);
  const others = present.model.collections?.filter(({ id }) => !stays.has(id));
  const taken = listConstraintNames(present, others);
  return [
    ...kept.flatMap(({ id }) => {
      const table = describeOne(standing, id);
      return at(table.schema, freeNamesOfTable(present, table, taken).changes);
    }),
    ...foreignKeys.flatMap((key) => {
      const { id, schema } = key.foreignTable;
      const child = indexById(present.model.collections).get(id);
      const next = child && describeObject(present, child).schema;
      return at(schema, freeNameOfKey(present, key, taken, next).changes);
    }),
  ];
};

/** The names of constraints in the new model, by `toNameKey`, each with the id of its table or foreign key. */
export type TakenNames = ReadonlyMap<string, Id>;

/**
 * The table as long as it keeps its keys and checks, without names that others need.
 * @param next the schema that it moves to
 */
export const freeNamesOfTable = (job: DdlJob, table: Table, taken: TakenNames, next = table.schema) => {
  const changes: Change[] = [];
  const free = <Item extends Named>(items: readonly Item[]): readonly Item[] =>
    mapList(items, (item) => {
      const freed = freeName(job, item, { ...table, next }, taken);
      changes.push(...freed.changes);
      return freed.item;
    });
  return { table: { ...table, keys: free(table.keys), checks: free(table.checks) }, changes };
};

/**
 * The same for a foreign key.
 * @param next the schema that its table moves to, or from
 */
export const freeNameOfKey = (job: DdlJob, key: ForeignKey, taken: TakenNames, next = key.foreignTable.schema) =>
  freeName(job, key, { id: key.properties.id, schema: key.foreignTable.schema, next }, taken);

interface Owner extends Pick<SchemaObject, 'id' | 'schema'> {
  readonly next?: Schema;
}

const freeName = <Item extends Named>(
  { provider, model }: DdlJob,
  item: Item,
  { id, schema, next = schema }: Owner,
  taken: TakenNames,
): { readonly item: Item; readonly changes: readonly Change[] } => {
  const name = findFreeName(`deleted_${item.name}`, getTakenNames(model));
  const isTaken =
    item.name !== '' && [schema, next].some((place) => (taken.get(toNameKey(place.name, item.name)) ?? id) !== id);
  const changes = isTaken && isActive(item) ? provider.renameConstraint({ old: item.name, new: name }, { schema }) : [];
  return changes.length > 0 ? { item: { ...item, name }, changes } : { item, changes };
};

/** The names of all keys and checks of these tables, and of all foreign keys. */
export const listConstraintNames = (job: DdlJob, entities: readonly Entity[] = []): TakenNames =>
  new Map(listConstraints(job, entities));

export const listConstraints = (
  job: DdlJob,
  entities: readonly Entity[] = [],
): readonly (readonly [name: string, ownerId: Id])[] => {
  const relationships = (job.model.relationships ?? []).flatMap(({ id }) => findKey(job, id) ?? []);
  const tables = entities.map(({ id }) => describeOne(job, id));
  return [
    ...tables.flatMap(({ id, schema, keys, checks }) =>
      [...keys, ...checks].map(({ name }) => [toNameKey(schema.name, name), id] as const),
    ),
    ...relationships
      .filter(isActive)
      .map(({ foreignTable, name, properties }) => [toNameKey(foreignTable.schema.name, name), properties.id] as const),
  ];
};
