import { memoize } from '../../../common/memoize.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getProperty } from '../../../model/objects.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { relationshipsOf } from '../../../modelling/relationships/relationshipsOf.ts';
import { describeForeignKey, describeForeignKeys, describeObject } from './describeTable.ts';
import { isActive } from './lists.ts';
import type { DdlJob } from './provider.ts';
import type { ForeignKey, KeyPart, SchemaObject, ViewSource } from './sqlObjects.ts';

/**
 * All tables of the view, each joined to an earlier one by a foreign key, if the model has one. Two tables may meet in a
 * third one, which refers to both. Those that refer to others come first, so that a row without the other one stays.
 */
export const joinTables = (job: DdlJob, given: readonly (SchemaObject | undefined)[]): readonly ViewSource[] => {
  const shown = new Map(given.flatMap((table) => (table ? [[table.id, table] as const] : [])));
  const joining = shown.size > 1 ? withRelationships(job) : job;
  const waiting = shown.size > 1 ? withMeetings(joining, shown) : new Map(shown);
  const keys = waiting.size > 1 ? [...waiting.keys()].flatMap((id) => describeForeignKeys(joining, id)) : [];
  const sources = new Map<Id, ViewSource>();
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
    const hasGaps = refers && shown.has(foreignTable.id) && mayBeEmpty(joinedBy);
    return { joinedBy, isOptional: hasGaps || sources.get(other.id)?.isOptional, isDoubtful: keys.some(isAlike) };
  };

  for (let [next] = waiting.values(); next; [next] = waiting.values()) {
    const joinedBy = keys.find((key) => isWhole(key) && getOtherEnd(key)) ?? keys.find(getOtherEnd);
    const joined = joinedBy && getOtherEnd(joinedBy);
    const table = joined ?? [...waiting.values()].find((each) => !isReferredTo(each)) ?? next;
    sources.set(table.id, { table, ...(joined && describeJoin(joinedBy, table)) });
    waiting.delete(table.id);
  }
  return [...sources.values()];
};

/** The tables with those in which they meet: a vaccination has an animal and a vaccine. */
const withMeetings = (job: DdlJob, tables: ReadonlyMap<Id, SchemaObject>): Map<Id, SchemaObject> => {
  const all = new Map(tables);
  const entities = indexById(job.model.collections);
  const listEnds = (id: Id, end: 'parentCollection' | 'childCollection'): readonly Id[] =>
    relationshipsOf(job.model, id).flatMap((each) => {
      const other = each[end === 'parentCollection' ? 'childCollection' : 'parentCollection'];
      return each[end] === id && other && other !== id && describeForeignKey(job, each) ? other : [];
    });
  const isFree = (id: Id): boolean => {
    const entity = entities.get(id);
    return !all.has(id) && entity !== undefined && describeObject(job, entity).isActivated;
  };
  const findJoined = (): ReadonlySet<Id> => {
    const joined = new Set([...all.keys()].slice(0, 1));
    for (const id of joined)
      for (const other of [...listEnds(id, 'parentCollection'), ...listEnds(id, 'childCollection')])
        if (all.has(other)) joined.add(other);
    return joined;
  };
  for (let joined = findJoined(); joined.size < all.size; joined = findJoined()) {
    const others = new Set([...all.keys()].filter((id) => !joined.has(id)));
    const meeting = [...joined]
      .flatMap((id) => listEnds(id, 'parentCollection'))
      .find((id) => isFree(id) && listEnds(id, 'childCollection').some((parent) => others.has(parent)));
    const entity = meeting && entities.get(meeting);
    if (!entity) break;
    all.set(meeting, describeObject(job, entity));
  }
  return all;
};

const mayBeEmpty = ({ foreignTable, foreignKey }: ForeignKey): boolean =>
  foreignKey.some(({ name }) => {
    const field = foreignTable.properties.properties?.find((each) => getNameInDatabase(each) === name);
    return !['required', 'primaryKey', 'compositePrimaryKey'].some((keyword) => getProperty(field, keyword) === true);
  });

const withRelationships = memoize((job: DdlJob): DdlJob => {
  const { model, relationships = model.relationships } = job;
  return relationships ? { ...job, model: { ...model, relationships } } : job;
});

export const listInactiveParts = ({ primaryKey, foreignKey }: ForeignKey): readonly KeyPart[] =>
  primaryKey.flatMap((part, place) => [part, foreignKey[place] ?? part].find((each) => !isActive(each)) ?? []);

export const isWhole = (key: ForeignKey): boolean => listInactiveParts(key).length === 0;
