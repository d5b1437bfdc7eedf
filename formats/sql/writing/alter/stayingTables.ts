import { getText } from '../../../../config/texts/getText.ts';
import type { Container } from '../../../../model/container.ts';
import type { Entity } from '../../../../model/entity.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import type { Delta } from '../../../delta/delta.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { renameInQueries } from '../renameInQueries.ts';
import { joinFilled } from '../values.ts';

/** The place of a table without a schema. */
const noSchema: Container = { id: '', name: '' };

/**
 * For databases that can't move a table to another schema: such tables stay, and so do their schemas. They also keep
 * their names, since statements under the new one could change another table.
 */
export const keepTablesInPlace = (delta: Delta): { readonly delta: Delta; readonly note: string } => {
  const { buckets = [], collections = [] } = delta.new;
  // The models also contain what views read, which may be other views.
  const before = indexById(delta.entities.old);
  const oldSchemas = indexById(delta.old.buckets);
  const findOldSchema = (entity: Entity): Container | undefined => {
    const old = before.get(entity.id);
    const schema = old && isItemActivated(old) ? (oldSchemas.get(old.bucketId ?? '') ?? noSchema) : undefined;
    return schema && isItemActivated(schema) && schema.id !== (entity.bucketId ?? noSchema.id) ? schema : undefined;
  };
  const staying = delta.entities.new.filter(findOldSchema);
  if (staying.length === 0) return { delta, note: '' };

  const withOldPlace = (entity: Entity): Entity => {
    const schema = findOldSchema(entity);
    return schema ? { ...entity, bucketId: schema.id } : entity;
  };
  const known = indexById(buckets);
  const kept = [...new Set(staying.flatMap((entity) => findOldSchema(entity) ?? []))].filter(
    ({ id }) => id !== noSchema.id && !known.has(id),
  );
  const tables = staying.map((entity) =>
    joinFilled(
      [findOldSchema(entity), before.get(entity.id)].map((item) => getNameInDatabase(item ?? {})),
      '.',
    ),
  );
  return {
    delta: {
      ...delta,
      // The queries already name the tables in their new schemas.
      new: renameInQueries(
        { ...delta.new, buckets: [...buckets, ...kept], collections: mapList(collections, withOldPlace) },
        delta.new,
      ),
      // A schema that doesn't change isn't among the changes.
      containers: {
        ...delta.containers,
        new: [...delta.containers.new, ...kept.filter(({ id }) => indexById(delta.containers.old).has(id))],
      },
      entities: { ...delta.entities, new: mapList(delta.entities.new, withOldPlace) },
    },
    note: getText('SCRIPTS___STAY_IN_SCHEMA', { tables: tables.join(', ') }),
  };
};
