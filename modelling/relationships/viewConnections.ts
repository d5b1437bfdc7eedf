import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';

/**
 * The members of a diagram view with all graph connections between them. The same list is returned when nothing
 * changes.
 */
export const withGraphConnections = (
  { graphConnections = [], relationships }: Model,
  members: readonly Id[],
): readonly Id[] => {
  if (graphConnections.length === 0) return members;

  const listed = new Set(members);
  const isBetween = (id: Id): boolean => {
    const { parentCollection = '', childCollection = '' } = indexById(relationships).get(id) ?? {};
    return listed.has(parentCollection) && listed.has(childCollection);
  };
  const kept = without(members, (id) => indexById(graphConnections).has(id) && !isBetween(id));
  const joining = graphConnections.flatMap(({ id }) => (!listed.has(id) && isBetween(id) ? [id] : []));

  return joining.length > 0 ? [...kept, ...joining] : kept;
};
