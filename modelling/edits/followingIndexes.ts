import type { Container } from '../../model/container.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listRows, withChanges } from '../../model/objects.ts';

// A bucket has the indexes of all kinds of documents in it.

/** Puts the indexes of moved entities into their new container, if all their keys have come along. */
export const withFollowingIndexes = (model: Model, movedIds: ReadonlySet<Id>): Model => {
  const { buckets = [], collections } = model;
  const moved: { readonly row: GroupRow; readonly containerId: Id }[] = [];
  const left = mapList(buckets, (container) => {
    const rows = listIndexes(container);
    const kept = rows.filter((row) => {
      const owners = listOwners(row);
      const containerId = indexById(collections).get(owners[0] ?? '')?.bucketId;
      const goes = containerId && containerId !== container.id && owners.every((id) => movedIds.has(id));
      if (goes) moved.push({ row, containerId });
      return !goes;
    });
    return kept.length < rows.length ? withChanges<Container>(container, { indexes: kept }) : container;
  });
  if (moved.length === 0) return model;

  const arrived = Map.groupBy(moved, ({ containerId }) => containerId);
  const joined = mapList(left, (container) => {
    const rows = arrived.get(container.id)?.map(({ row }) => row);
    return rows ? withChanges<Container>(container, { indexes: [...listIndexes(container), ...rows] }) : container;
  });
  return { ...model, buckets: joined };
};

/** The indexes that would lose some of their keys, but not all, if these entities left their containers. */
export const findTornIndexes = ({ buckets = [] }: Model, movedIds: ReadonlySet<Id>): readonly GroupRow[] =>
  buckets.flatMap((container) =>
    listIndexes(container).filter((row) => new Set(listOwners(row).map((id) => movedIds.has(id))).size > 1),
  );

const listIndexes = ({ indexes }: Container): readonly GroupRow[] => listRows(indexes) as readonly GroupRow[];

/** The entities whose fields are keys of the index. */
const listOwners = (row: GroupRow): readonly Id[] =>
  Object.values(row)
    .flatMap(listRows)
    .flatMap(({ path }) => (Array.isArray(path) ? ((path as IdPath)[0] ?? []) : []));
