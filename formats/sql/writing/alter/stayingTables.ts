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

/** Of a table that is in no schema. */
const noHome: Container = { id: '', name: '' };

/**
 * For databases that can't move a table to another schema. It stays, and its schema with it. Under the name that it was
 * to have, the statements that change it would hit another one.
 */
export const keepTablesInPlace = (delta: Delta): { readonly delta: Delta; readonly note: string } => {
  const { buckets = [], collections = [] } = delta.new;
  // The models also have what views read, which may be other views.
  const before = indexById(delta.entities.old);
  const homes = indexById(delta.old.buckets);
  const findHome = (entity: Entity): Container | undefined => {
    const old = before.get(entity.id);
    const home = old && isItemActivated(old) ? (homes.get(old.bucketId ?? '') ?? noHome) : undefined;
    return home && isItemActivated(home) && home.id !== (entity.bucketId ?? noHome.id) ? home : undefined;
  };
  const staying = delta.entities.new.filter(findHome);
  if (staying.length === 0) return { delta, note: '' };

  const keep = (entity: Entity): Entity => {
    const home = findHome(entity);
    return home ? { ...entity, bucketId: home.id } : entity;
  };
  const known = indexById(buckets);
  const kept = [...new Set(staying.flatMap((entity) => findHome(entity) ?? []))].filter(
    ({ id }) => id !== noHome.id && !known.has(id),
  );
  const tables = staying.map((entity) =>
    joinFilled(
      [findHome(entity), before.get(entity.id)].map((item) => getNameInDatabase(item ?? {})),
      '.',
    ),
  );
  return {
    delta: {
      ...delta,
      // Queries have followed the tables.
      new: renameInQueries(
        { ...delta.new, buckets: [...buckets, ...kept], collections: mapList(collections, keep) },
        delta.new,
      ),
      // One that stays as it is isn't among the changes.
      containers: {
        ...delta.containers,
        new: [...delta.containers.new, ...kept.filter(({ id }) => indexById(delta.containers.old).has(id))],
      },
      entities: { ...delta.entities, new: mapList(delta.entities.new, keep) },
    },
    note: getText('SCRIPTS___STAY_IN_SCHEMA', { tables: tables.join(', ') }),
  };
};
