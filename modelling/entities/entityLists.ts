import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';

/** The entities of one container by name, in the places that they have among all others. */
export const sortEntities = ({
  entities,
  bucketId,
  isTechnical = false,
}: {
  readonly entities: readonly Entity[];
  readonly bucketId: Id;
  /** By technical names, where there are any. */
  readonly isTechnical?: boolean;
}): readonly Entity[] => {
  const nameOf = ({ code, collectionName }: Entity): string => (isTechnical && code ? code : collectionName);
  const sorted = entities
    .filter((entity) => entity.bucketId === bucketId)
    .sort((left, right) => nameOf(left).localeCompare(nameOf(right), undefined, { numeric: true }))
    .values();

  return entities.map((entity) => (entity.bucketId === bucketId ? (sorted.next().value ?? entity) : entity));
};
