import { getFirstRow } from '../../../../../model/objects.ts';
import { memoize } from '../../../../../common/memoize.ts';
import type { Id } from '../../../../../model/ids.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { RelationshipRecord } from '../../../../../model/relationship.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import type { Properties } from '../../sqlObjects.ts';
import { oneOf } from '../../values.ts';

const keywords = ['relationshipOnDelete', 'relationshipOnUpdate'] as const;
export type ActionKeyword = (typeof keywords)[number];

/** Nothing if the relationship has no action, or one that the database lacks. */
export const readAction = ({ properties }: { readonly properties: Properties }, keyword: ActionKeyword): string => {
  const said = { ...getFirstRow(properties['customProperties']), ...properties };
  return oneOf(said[keyword], ['NO ACTION', 'CASCADE', 'SET NULL', 'SET DEFAULT']);
};

/**
 * Whether SQL Server refuses the action of a foreign key. It does so, and refuses the table too, if a change could
 * reach a table in two ways or return to where it began. In other databases, every key may have ON UPDATE CASCADE.
 */
export const isRefused = (
  relationships: readonly RelationshipRecord[],
  { id }: RelationshipRecord,
  keyword: ActionKeyword,
): boolean => findWays(relationships)[keyword].refused.has(id);

/** Whether an old key has to be dropped before a new one can be added. */
export const isInTheWay = (key: RelationshipRecord, others: readonly RelationshipRecord[]): boolean =>
  keywords.some(
    (keyword) => hasAction(key, keyword) && !isMarked(key, keyword) && clashes(key, findWays(others)[keyword]),
  );

/**
 * Marks the keys that the server would refuse. A delta lacks the keys that don't change, so those that clash with them
 * are marked here.
 */
export const markRefused = (relationships: readonly RelationshipRecord[]): readonly RelationshipRecord[] =>
  mapList(relationships, (relationship) => {
    const refusedActions = keywords.filter((keyword) => isRefused(relationships, relationship, keyword));
    return refusedActions.length > 0 ? { ...relationship, refusedActions } : relationship;
  });

/** The connections by which changes pass from table to table. */
interface Ways {
  readonly children: ReadonlyMap<Id, readonly Id[]>;
  readonly parents: ReadonlyMap<Id, readonly Id[]>;
  readonly refused: ReadonlySet<Id>;
}

const findWays = memoize((relationships: readonly RelationshipRecord[]) => ({
  relationshipOnDelete: findWaysOf(relationships, 'relationshipOnDelete'),
  relationshipOnUpdate: findWaysOf(relationships, 'relationshipOnUpdate'),
}));

/** If two keys can't both have their actions, the later one is refused. */
const findWaysOf = (relationships: readonly RelationshipRecord[], keyword: ActionKeyword): Ways => {
  const children = new Map<Id, Id[]>();
  const parents = new Map<Id, Id[]>();
  const refused = new Set<Id>();
  for (const relationship of relationships) {
    const { id, parentCollection: parent = '', childCollection: child = '' } = relationship;
    if (!hasAction(relationship, keyword)) continue;
    if (isMarked(relationship, keyword) || clashes(relationship, { children, parents })) refused.add(id);
    else {
      children.set(parent, [...(children.get(parent) ?? []), child]);
      parents.set(child, [...(parents.get(child) ?? []), parent]);
    }
  }
  return { children, parents, refused };
};

const hasAction = (relationship: RelationshipRecord, keyword: ActionKeyword): boolean =>
  isItemActivated(relationship) && !['', 'NO ACTION'].includes(readAction({ properties: relationship }, keyword));

const isMarked = (relationship: RelationshipRecord, keyword: ActionKeyword): boolean =>
  [relationship.refusedActions].flat().includes(keyword);

/**
 * Whether a change could reach a table in two ways with this key. Few tables lead to a given one, but half of the model
 * may follow from it.
 */
const clashes = (
  { parentCollection: parent = '', childCollection: child = '' }: RelationshipRecord,
  { children, parents }: Pick<Ways, 'children' | 'parents'>,
): boolean => {
  const above = walk([parent], parents);
  return [...walk(walk([child], children), parents)].some((table) => above.has(table));
};

/** These tables, and all that can be reached from them. */
const walk = (from: Iterable<Id>, ways: ReadonlyMap<Id, readonly Id[]>): ReadonlySet<Id> => {
  const found = new Set(from);
  // The loop also visits the tables that are added here.
  for (const table of found) for (const next of ways.get(table) ?? []) found.add(next);
  return found;
};
