import type { Field } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../../../model/relationship.ts';
import { canRefer } from '../../../../../modelling/columnTypes/spellType.ts';
import { isReference } from '../../../../../modelling/navigation.ts';
import { isActive } from '../../lists.ts';
import type { DdlJob } from '../../provider.ts';
import { changesType } from './columnPairs.ts';
import { describeOne, type Jobs } from './jobs.ts';

/** The columns at an end of a foreign key. */
export const listColumnsOf = (end: RelationshipRecord['parentField']): readonly Id[] =>
  getFieldPaths(end).flatMap((path) => path.at(-1) ?? []);

/** Whether a foreign key can join the types that its columns have then. */
export const joinsTypes = (
  jobs: Jobs,
  job: DdlJob,
  { parentCollection = '', childCollection = '', parentField, childField }: RelationshipRecord,
): boolean => {
  const parents = listColumnsOf(parentField);
  return listColumnsOf(childField).every((id, place) => {
    const own = findType(jobs, job, childCollection, id);
    const other = findType(jobs, job, parentCollection, parents[place] ?? '');
    return !own || !other || canRefer(job.dialect, own, other);
  });
};

/** The column as it is then. Some databases don't change the type of one that they have. */
export const findType = (jobs: Jobs, state: DdlJob, tableId: Id, id: Id): Field | undefined => {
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
