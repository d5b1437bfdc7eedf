import type { Entity } from '../../../../model/entity.ts';
import { indexById } from '../../../../model/indexById.ts';
import { isActive } from '../lists.ts';
import { toNameKey } from '../order.ts';
import type { DdlJob, ForeignKey, Table } from '../provider.ts';
import { findKey } from './foreignKeyStates.ts';
import { describeOne, type Jobs } from './jobs.ts';
import { at, type Step } from './steps.ts';

/**
 * In some databases, names of keys and checks are unique within a schema. So tables that stay give up names that others
 * need.
 */
export const freeConstraintNames = (
  { standing, present }: Jobs,
  kept: readonly Entity[],
  foreignKeys: readonly ForeignKey[],
): readonly Step[] => {
  const stays = indexById(kept);
  const others = present.model.collections?.filter(({ id }) => !stays.has(id));
  const taken = listConstraintNames(present, others);
  const listForeign = (keys: readonly ForeignKey[]) =>
    keys.map(({ name, foreignTable: { schema } }) => ({ schema, name }));
  return [...kept.flatMap(({ id }) => listConstraints(describeOne(standing, id))), ...listForeign(foreignKeys)].flatMap(
    (held) =>
      held.name && taken.has(toNameKey(held.schema.name, held.name))
        ? at(held.schema, present.provider.renameConstraint({ old: held.name, new: `deleted_${held.name}` }, held))
        : [],
  );
};

const listConstraints = ({ schema, keys, checks }: Table) => [...keys, ...checks].map(({ name }) => ({ schema, name }));

/** The names of all keys and checks of these tables, and of all foreign keys. */
export const listConstraintNames = (job: DdlJob, entities: readonly Entity[] = []): ReadonlySet<string> => {
  const relationships = (job.model.relationships ?? []).flatMap(({ id }) => findKey(job, id) ?? []);
  return new Set([
    ...entities.flatMap(({ id }) =>
      listConstraints(describeOne(job, id)).map(({ schema, name }) => toNameKey(schema.name, name)),
    ),
    ...relationships.filter(isActive).map(({ foreignTable, name }) => toNameKey(foreignTable.schema.name, name)),
  ]);
};
