/*
 * Keeps the names of defaults apart and up to date. One function notes which active field of the
 * present model holds each name, then returns a converter that gives clashing fields of an entity
 * a made-up name. The other matches the fields of two jobs by id and returns steps that rename
 * defaults. Both ignore a name without a default.
 */
import type { Entity } from '../../../../../model/entity.ts';
import type { Field } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { findFreeName, getTakenNames } from '../../../../delta/madeUpNames.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { describeObject } from '../../describeTable.ts';
import { toNameKey } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import { trimmedText } from '../../values.ts';
import { at, type Step } from './steps.ts';

/**
 * Creates a function that removes the name of a default if another one needs it, where such names are unique within a
 * schema.
 */
export const freeDefaultNames = (present: Model): ((entity: Entity) => Entity) => {
  const now = indexById(present.collections);
  const toKey = (bucketId = '', name: string): string => toNameKey(bucketId, name);
  const holders = new Map(
    (present.collections ?? []).flatMap(({ bucketId, properties = [] }) =>
      properties.filter(isItemActivated).flatMap((field) => {
        const name = getDefaultName(field);
        return name ? [[toKey(bucketId, name), field.id] as const] : [];
      }),
    ),
  );
  // A name that nobody holds falls back to the id asked about, so neither a free name nor a
  // field's own counts as taken.
  const isTaken = (key: string, id: Id): boolean => (holders.get(key) ?? id) !== id;
  return (entity) => {
    // The table may have moved, so a name has to be free both in the bucket given here and in that
    // of the present model.
    const bucketIds = [entity.bucketId, now.get(entity.id)?.bucketId];
    const properties = mapList(entity.properties ?? [], (field): Field => {
      const name = getDefaultName(field);
      return name && bucketIds.some((bucketId) => isTaken(toKey(bucketId, name), field.id))
        ? { ...field, defaultConstraintName: findFreeName(`deleted_${name}`, getTakenNames(present)) }
        : field;
    });
    return properties === entity.properties ? entity : { ...entity, properties };
  };
};

/**
 * A name left on a field without a default counts as none, while values such as 0 or false do
 * count as defaults.
 */
const getDefaultName = ({ default: value, defaultConstraintName }: Field): string =>
  value === undefined || value === '' ? '' : trimmedText(defaultConstraintName);

/** Renames these defaults in the database. */
export const renameDefaults = (old: DdlJob, inNewSchemas: DdlJob): readonly Step[] =>
  (inNewSchemas.model.collections ?? []).flatMap((entity) => {
    const before = indexById(indexById(old.model.collections).get(entity.id)?.properties);
    const table = describeObject(inNewSchemas, entity);
    return (entity.properties ?? []).flatMap((field) => {
      // A field that the old model lacks is compared with itself, which gives equal names and no
      // step.
      const names = { old: getDefaultName(before.get(field.id) ?? field), new: getDefaultName(field) };
      return names.old !== names.new && table.isActivated && isItemActivated(field)
        ? at(table.schema, inNewSchemas.provider.renameConstraint(names, table))
        : [];
    });
  });
