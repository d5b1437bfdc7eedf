import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';

/**
 * Joins nested entities that came from elsewhere and name their parent: both get to know each other by id. A parent is
 * looked for in the same container; of several with its name, the last one is taken.
 */
export const handleNestedCollections = (entities: readonly Entity[]): readonly Entity[] =>
  [...Map.groupBy(entities, ({ bucketId }) => bucketId).values()].flatMap((siblings) => {
    const idsByName = new Map(siblings.map(({ collectionName, id }) => [collectionName, id]));
    const parentOf = ({ parentCollection }: Entity): Id | undefined => idsByName.get(parentCollection ?? '');
    const children = Map.groupBy(siblings, parentOf);

    return siblings.map((entity) => {
      const nested = children.get(entity.id)?.map(({ id }) => id);
      return {
        ...entity,
        ...(entity.parentCollection && { parentCollection: parentOf(entity) }),
        ...(nested && { childCollection: nested }),
      };
    });
  });
