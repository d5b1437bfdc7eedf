import { getText } from '../../../../../config/texts/getText.ts';
import type { Container } from '../../../../../model/container.ts';
import type { Entity } from '../../../../../model/entity.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList } from '../../../../../model/lists.ts';
import { pick } from '../../../../../model/objects.ts';
import { getNameInDatabase } from '../../../../../modelling/items/idToNames.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { toNameKey } from '../../order.ts';
import { renameInQueries } from '../../renameInQueries.ts';
import { joinFilled } from '../../values.ts';

/** The place of a table without a schema. */
const noSchema: Container = { id: '', name: '' };

/**
 * For databases that can't move a table to another schema: such tables stay, and so do their schemas. They also keep
 * their names, since statements under the new one could change another table. What would have these names waits: another
 * table keeps its own, and a new one isn't created.
 */
export const keepTablesInPlace = (
  delta: Delta,
  canMove: (entity: Entity) => boolean,
): { readonly delta: Delta; readonly note: string } => {
  const { buckets = [], collections = [] } = delta.new;
  // The models also contain what views read, which may be other views.
  const before = indexById(delta.entities.old);
  const oldSchemas = indexById(delta.old.buckets);
  const findOldSchema = (entity: Entity): Container | undefined => {
    const old = before.get(entity.id);
    const schema =
      old && isItemActivated(old) && !canMove(old) ? (oldSchemas.get(old.bucketId ?? '') ?? noSchema) : undefined;
    return schema && isItemActivated(schema) && schema.id !== (entity.bucketId ?? noSchema.id) ? schema : undefined;
  };
  const staying = delta.entities.new.filter(findOldSchema);
  if (staying.length === 0) return { delta, note: '' };

  const toKey = (entity: Entity, schemaId = entity.bucketId ?? noSchema.id): string =>
    toNameKey(schemaId, getNameInDatabase(entity));
  const occupied = new Set(staying.map((entity) => toKey(entity, findOldSchema(entity)?.id)));
  const isWaiting = (entity: Entity): boolean => !findOldSchema(entity) && occupied.has(toKey(entity));
  const withOldPlace = (entity: Entity): Entity => {
    const schema = findOldSchema(entity);
    if (schema) return { ...entity, bucketId: schema.id };
    const old = before.get(entity.id);
    return old && isWaiting(entity) ? { ...entity, ...pick(old, ['collectionName', 'code']) } : entity;
  };
  const place = (entities: readonly Entity[]): readonly Entity[] =>
    mapList(
      entities.filter((entity) => before.has(entity.id) || !isWaiting(entity)),
      withOldPlace,
    );
  const known = indexById(buckets);
  const kept = [...new Set(staying.flatMap((entity) => findOldSchema(entity) ?? []))].filter(
    ({ id }) => id !== noSchema.id && !known.has(id),
  );
  const nameFully = (...items: readonly (Container | Entity | undefined)[]): string =>
    joinFilled(
      items.map((item) => getNameInDatabase(item ?? {})),
      '.',
    );
  const tables = staying.map((entity) => nameFully(findOldSchema(entity), before.get(entity.id)));
  const waiting = delta.entities.new
    .filter(isWaiting)
    .map((entity) => nameFully(known.get(entity.bucketId ?? ''), entity));
  return {
    delta: {
      ...delta,
      // The queries already name the tables in their new schemas.
      new: renameInQueries(
        { ...delta.new, buckets: [...buckets, ...kept], collections: place(collections) },
        delta.new,
      ),
      // A schema that doesn't change isn't among the changes.
      containers: {
        ...delta.containers,
        new: [...delta.containers.new, ...kept.filter(({ id }) => indexById(delta.containers.old).has(id))],
      },
      entities: { ...delta.entities, new: place(delta.entities.new) },
    },
    note: [
      getText('SCRIPTS___STAY_IN_SCHEMA', { tables: tables.join(', ') }),
      ...(waiting.length > 0 ? [getText('SCRIPTS___WAIT_FOR_NAMES', { tables: waiting.join(', ') })] : []),
    ].join('\n'),
  };
};
