import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { indexFields } from '../fieldIndex.ts';
import { type FieldTypes, isComplexType, typeOf } from '../fieldTypes/fieldTypes.ts';

/** How many fields stand below an item, at every depth. Boxes of diagrams are that high. */
export const getNestedElementsCount = (item: TreeItem): number => indexFields(item).size;

/** How many of them have fields of their own. */
export const getComplexItemsCount = (target: FieldTypes, item: TreeItem): number =>
  [...indexFields(item).values()].filter(({ field }) => isComplexType(target, typeOf(field))).length;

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

/** Leaves out entities whose container is gone. */
export const filterCollectionsWithWrongParentBucket = (
  entities: readonly Entity[],
  buckets: readonly Container[] | undefined,
): readonly Entity[] => entities.filter(({ bucketId }) => !bucketId || indexById(buckets).has(bucketId));
