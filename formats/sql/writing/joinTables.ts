/*
 * Puts the tables of a view in an order in which each can be joined to an earlier one, and tells
 * by which foreign key and whether as an optional join. Tables move one by one from `waiting` to
 * `sources`, whose order is that of the joins. A table that no key connects gets no join
 * description.
 */
import { memoize } from '../../../common/memoize.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { findMeetings, isAlwaysFilled } from '../../../modelling/relationships/joinedTables.ts';
import { describeForeignKeys, describeObject } from './describeTable.ts';
import { isActive } from './lists.ts';
import type { DdlJob } from './provider.ts';
import type { ForeignKey, KeyPart, SchemaObject, ViewSource } from './sqlObjects.ts';

/**
 * All tables of the view, each joined to an earlier one by a foreign key, if the model has one. Two tables may meet in a
 * third one, which refers to both. Those that refer to others come first, so that a row without the other one stays.
 */
export const joinTables = (job: DdlJob, given: readonly (SchemaObject | undefined)[]): readonly ViewSource[] => {
  // A table given twice is kept once, at its first place.
  const shown = new Map(given.flatMap((table) => (table ? [[table.id, table] as const] : [])));
  const joining = shown.size > 1 ? withRelationships(job) : job;
  // A map of its own in both cases: the loop empties `waiting`, while `shown` is still asked.
  const waiting = shown.size > 1 ? withMeetings(joining, shown) : new Map(shown);
  const keys = waiting.size > 1 ? [...waiting.keys()].flatMap((id) => describeForeignKeys(joining, id)) : [];
  const sources = new Map<Id, ViewSource>();
  // The waiting table at one end of a key whose other end is placed. A key within one table gives
  // none, since that table is either waiting or placed.
  const getOtherEnd = ({ primaryTable, foreignTable }: ForeignKey): SchemaObject | undefined =>
    (sources.has(primaryTable.id) ? waiting.get(foreignTable.id) : undefined) ??
    (sources.has(foreignTable.id) ? waiting.get(primaryTable.id) : undefined);
  const isReferredTo = ({ id }: SchemaObject): boolean =>
    keys.some(
      ({ primaryTable, foreignTable }) =>
        primaryTable.id === id && foreignTable.id !== id && waiting.has(foreignTable.id),
    );

  const describeJoin = (joinedBy: ForeignKey, table: SchemaObject): Omit<ViewSource, 'table'> => {
    const { primaryTable, foreignTable } = joinedBy;
    const [refers, other] = primaryTable.id === table.id ? [true, foreignTable] : [false, primaryTable];
    const isAlike = (key: ForeignKey): boolean =>
      key !== joinedBy && key.primaryTable.id === primaryTable.id && key.foreignTable.id === foreignTable.id;
    // A row with an empty key finds no partner, so the join must be optional to keep it. Rows of a
    // table that only connects others show nothing themselves and may go.
    const hasGaps = refers && shown.has(foreignTable.id) && mayBeEmpty(joinedBy);
    // Optional joins pass on: if `animals` is optional behind `vaccinations`, so is `owners`
    // behind `animals`, even with a required key. An inner join would drop the rows kept before.
    return { joinedBy, isOptional: hasGaps || sources.get(other.id)?.isOptional, isDoubtful: keys.some(isAlike) };
  };

  for (let [next] = waiting.values(); next; [next] = waiting.values()) {
    // Keys with a deactivated column are the second choice.
    const joinedBy = keys.find((key) => isWhole(key) && getOtherEnd(key)) ?? keys.find(getOtherEnd);
    const joined = joinedBy && getOtherEnd(joinedBy);
    // For `breeds, animals, owners`, this starts with `animals`, which refers to the others. If
    // the waiting tables refer to each other in a circle, the first one is taken.
    const table = joined ?? [...waiting.values()].find((each) => !isReferredTo(each)) ?? next;
    sources.set(table.id, { table, ...(joined && describeJoin(joinedBy, table)) });
    waiting.delete(table.id);
  }
  return [...sources.values()];
};

const withMeetings = (job: DdlJob, tables: ReadonlyMap<Id, SchemaObject>): Map<Id, SchemaObject> => {
  const describe = (id: Id): SchemaObject | undefined => {
    const entity = indexById(job.model.collections).get(id);
    return entity && describeObject(job, entity);
  };
  const meetings = findMeetings(job.model, [...tables.keys()], (id) => describe(id)?.isActivated === true);
  return new Map([
    ...tables,
    ...meetings.flatMap((id) => [describe(id)].flatMap((table) => (table ? [[id, table] as const] : []))),
  ]);
};

/**
 * In a key of several columns, a single one that may be empty is enough.
 */
const mayBeEmpty = ({ foreignTable, foreignKey }: ForeignKey): boolean =>
  foreignKey.some(
    ({ name }) => !isAlwaysFilled(foreignTable.properties.properties?.find((each) => getNameInDatabase(each) === name)),
  );

/**
 * The job's own relationships take precedence over those of its model.
 */
const withRelationships = memoize((job: DdlJob): DdlJob => {
  const { model, relationships = model.relationships } = job;
  return relationships ? { ...job, model: { ...model, relationships } } : job;
});

/**
 * At most one part for each pair of columns, that of the primary key first. If `a` is active and
 * `b` isn't in the primary key, and neither `c` nor `d` in the foreign key, it lists `c` and `b`.
 */
export const listInactiveParts = ({ primaryKey, foreignKey }: ForeignKey): readonly KeyPart[] =>
  primaryKey.flatMap((part, place) => [part, foreignKey[place] ?? part].find((each) => !isActive(each)) ?? []);

export const isWhole = (key: ForeignKey): boolean => listInactiveParts(key).length === 0;
