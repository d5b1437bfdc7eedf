import type { Id } from '../../model/ids.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';

type ByEntity = ReadonlyMap<Id, readonly RelationshipRecord[]>;

let last: { readonly relationships: readonly RelationshipRecord[] | undefined; readonly groups: ByEntity } = {
  relationships: undefined,
  groups: new Map(),
};

/**
 * Returns the relationships that begin or end at each entity. If they haven't changed, an entity gets the same list
 * again, so that cached results for it stay valid.
 */
export const groupByEntity = (relationships: readonly RelationshipRecord[] | undefined): ByEntity => {
  if (last.relationships === relationships) return last.groups;

  const groups = new Map<Id, RelationshipRecord[]>();
  const addTo = (id: Id | undefined, relationship: RelationshipRecord): void => {
    if (!id) return;
    const group = groups.get(id);
    if (group) group.push(relationship);
    else groups.set(id, [relationship]);
  };
  for (const relationship of relationships ?? []) {
    addTo(relationship.parentCollection, relationship);
    if (relationship.childCollection !== relationship.parentCollection)
      addTo(relationship.childCollection, relationship);
  }

  const kept = new Map([...groups].map(([id, group]) => [id, reuseIfSame(last.groups.get(id), group)]));
  last = { relationships, groups: kept };

  return kept;
};

const reuseIfSame = <Item>(before: readonly Item[] | undefined, now: readonly Item[]): readonly Item[] =>
  before?.length === now.length && now.every((item, index) => item === before[index]) ? before : now;
