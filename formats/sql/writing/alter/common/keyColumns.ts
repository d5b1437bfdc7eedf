import type { Field } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../../../model/relationship.ts';
import { canRefer } from '../../../../../modelling/columnTypes/spellType.ts';
import { isReference } from '../../../../../modelling/navigation.ts';
import { isActive } from '../../lists.ts';
import type { DdlJob } from '../../provider.ts';
import type { ForeignKey } from '../../sqlObjects.ts';
import { changesType } from './columnPairs.ts';
import { describeOne, type Jobs } from './jobs.ts';

/** The columns at an end of a foreign key. */
export const listColumnsOf = (end: RelationshipRecord['parentField']): readonly Id[] =>
  getFieldPaths(end).flatMap((path) => path.at(-1) ?? []);

/** What a foreign key may lack. */
export type KeyNeed = 'its columns' | 'the key of its parent' | 'equal types';

/**
 * What the foreign key lacks in this state of the database. If that is nothing, it can be there.
 * @param key as it would be there
 */
export const findKeyNeeds = (
  jobs: Jobs,
  state: DdlJob,
  { key, hasParentKey }: { readonly key: ForeignKey | undefined; readonly hasParentKey: boolean },
): readonly KeyNeed[] => [
  ...(key?.isActivated ? [] : (['its columns'] as const)),
  ...(hasParentKey ? [] : (['the key of its parent'] as const)),
  ...(key?.isActivated && !joinsTypes(jobs, state, key.properties) ? (['equal types'] as const) : []),
];

/** Whether a foreign key can join the types that its columns have then. */
export const joinsTypes = (jobs: Jobs, state: DdlJob, relationship: RelationshipRecord): boolean =>
  pairEnds(jobs, state, relationship).every(({ isJoined }) => isJoined);

/** A column at an end of a foreign key. */
export interface KeyEnd {
  readonly tableId: Id;
  readonly id: Id;
}

interface JoinedEnds {
  readonly child: KeyEnd;
  readonly parent: KeyEnd;
  /** Whether the database lets a column of the one type refer to one of the other. */
  readonly isJoined: boolean;
}

/** The columns that a foreign key joins, if both have a type of their own. */
export const pairEnds = (
  jobs: Jobs,
  state: DdlJob,
  { parentCollection = '', childCollection = '', parentField, childField }: RelationshipRecord,
): readonly JoinedEnds[] => {
  const parents = listColumnsOf(parentField);
  return listColumnsOf(childField).flatMap((id, place) => {
    const child = { tableId: childCollection, id };
    const parent = { tableId: parentCollection, id: parents[place] ?? '' };
    const [own, other] = [child, parent].map((end) => findType(jobs, state, end));
    return own && other ? { child, parent, isJoined: canRefer(state.dialect, own, other) } : [];
  });
};

/** The column as it is then. Some databases don't change the type of one that they have. */
export const findType = (jobs: Jobs, state: DdlJob, { tableId, id }: KeyEnd): Field | undefined => {
  const entity = indexById(state.model.collections).get(tableId);
  if (!entity || entity.compMod) {
    const field = indexById(entity?.properties).get(id);
    return isReference(field) ? undefined : field;
  }
  const find = (job: DdlJob) =>
    indexById(job.model.collections).has(tableId)
      ? describeOne(job, tableId).columns.find(({ properties }) => properties.id === id)
      : undefined;
  const [old, column] = [find(jobs.renamed), find(state)];
  if (!old || !column || !isActive(old)) return column?.properties;
  const table = describeOne(state, tableId);
  const difference = state.provider.hydrateAlterColumn({ old, new: column }, table);
  const isSame = difference.types.old === difference.types.new || changesType(state, difference, table);
  return isSame ? column.properties : old.properties;
};
