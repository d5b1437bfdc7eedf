import type { Entity } from '../../../../../model/entity.ts';
import type { Id } from '../../../../../model/ids.ts';
import { isActive } from '../../lists.ts';
import { toNameKey } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import { describeOne, findKey } from './jobs.ts';

/** The names of all keys and checks of these tables, and of all foreign keys, each with the id of its owner. */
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

export const listConstraintNames = (job: DdlJob, entities: readonly Entity[] = []): ReadonlyMap<string, Id> =>
  new Map(listConstraints(job, entities));
