import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';

/** Sorts the entities of one container by name. All others keep their places in the list. */
export const sortEntities = ({
  entities,
  bucketId,
  isTechnical = false,
}: {
  readonly entities: readonly Entity[];
  readonly bucketId: Id;
  /** Uses technical names where there are any. */
  readonly isTechnical?: boolean;
}): readonly Entity[] => {
  const nameOf = ({ code, collectionName }: Entity): string => (isTechnical && code ? code : collectionName);
  const sorted = entities
    .filter((entity) => entity.bucketId === bucketId)
    .sort((left, right) => nameOf(left).localeCompare(nameOf(right), undefined, { numeric: true }))
    .values();

  return entities.map((entity) => (entity.bucketId === bucketId ? (sorted.next().value ?? entity) : entity));
};
