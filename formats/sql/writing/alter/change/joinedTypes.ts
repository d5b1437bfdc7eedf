import { isEqual } from '../../../../../common/records.ts';
import type { Entity } from '../../../../../model/entity.ts';
import type { Field } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { omit, pick } from '../../../../../model/objects.ts';
import { sizeKeys, typeKeys } from '../../../../../model/propertyRoles.ts';
import type { RelationshipRecord } from '../../../../../model/relationship.ts';
import { isReference } from '../../../../../modelling/navigation.ts';
import type { Delta } from '../../../../delta/delta.ts';
import type { DdlJob } from '../../provider.ts';
import type { SchemaObject } from '../../sqlObjects.ts';
import { findType, type KeyEnd, pairEnds } from '../common/keyColumns.ts';
import { createJobs, describeOne, findKey, type Jobs } from '../common/jobs.ts';

export interface JoinedColumn {
  readonly table: SchemaObject;
  readonly id: Id;
  readonly name: string;
}

/**
 * The change as far as the database can make it: where it refuses the new type of a column, the columns that refer to it
 * keep theirs, which only follow it, and so does any other that a foreign key couldn't join to it then.
 */
export const keepJoinedTypes = (job: DdlJob, given: Delta) => {
  const joined: JoinedColumn[] = [];
  for (let delta = given; ;) {
    const jobs = createJobs(job, delta);
    const isKept = ({ tableId, id }: KeyEnd): boolean =>
      joined.some((each) => each.table.id === tableId && each.id === id);
    const ends = (delta.new.relationships ?? []).flatMap((relationship) =>
      findParted({ jobs, delta, isKept }, relationship),
    );
    if (ends.length === 0) return { jobs, delta, joined };
    for (const { tableId, id } of ends) {
      const table = describeOne(jobs.present, tableId);
      const column = table.columns.find(({ properties }) => properties.id === id);
      if (column && !isKept({ tableId, id })) joined.push({ table, id, name: column.name });
    }
    delta = keepTypes(delta, ends);
  }
};

interface JoiningTypes {
  readonly jobs: Jobs;
  readonly delta: Delta;
  /** Whether the column keeps its type for another one. */
  readonly isKept: (end: KeyEnd) => boolean;
}

/** The columns of a foreign key whose new types the other end can't have. */
const findParted = ({ jobs, delta, isKept }: JoiningTypes, relationship: RelationshipRecord): readonly KeyEnd[] => {
  const { id, parentCollection = '', childCollection = '', parentField, childField } = relationship;
  const old = indexById(delta.old.relationships).get(id);
  const isSame = isEqual([old?.parentField, old?.childField], [parentField, childField]);
  const isChanged = [parentCollection, childCollection].some((each) => indexById(delta.entities.new).has(each));
  if (!isSame || !isChanged || ![jobs.old, jobs.present].every((job) => findKey(job, id)?.isActivated)) return [];
  return pairEnds(jobs, jobs.present, relationship).flatMap(({ child, parent, isJoined }) => {
    if (isJoined && !isKept(parent) && isTaken(jobs, parent)) return [];
    return (isJoined ? [child] : [child, parent]).filter((end) => {
      const [before, now] = [delta.old, delta.new].map((model) => findField(model.collections, end));
      const isPlain = before && now && !isReference(before) && !isReference(now);
      return isPlain && changesKeywords(before, now, isJoined ? plainKeywords : typeKeywords) && isTaken(jobs, end);
    });
  });
};

/**
 * The tables between the halves of an update, where the database has refused new types. So the second half knows which
 * foreign keys it can't add.
 */
export const keepRefusedTypes = (jobs: Jobs, { entities, old }: Delta, lossless: Model): Model => {
  const job = { ...jobs.present, model: lossless };
  const changed = indexById(entities.new);
  const keep = (entity: Entity): Entity => {
    const known = indexById(indexById(old.collections).get(entity.id)?.properties);
    if (!changed.has(entity.id) || known.size === 0) return entity;
    const properties = mapList(entity.properties ?? [], (field): Field => {
      const before = known.get(field.id);
      const isOpen = before && !isReference(before) && !isReference(field) && changesKeywords(before, field);
      if (!isOpen || isTaken(jobs, { tableId: entity.id, id: field.id }, job)) return field;
      return { ...omit(field, refusedKeywords), ...pick(before, refusedKeywords) } as Field;
    });
    return properties === entity.properties ? entity : { ...entity, properties };
  };
  return { ...lossless, collections: mapList(lossless.collections ?? [], keep) };
};

const changesKeywords = (before: Field, now: Field, keywords = typeKeywords): boolean =>
  !isEqual(pick(before, keywords), pick(now, keywords));

const findField = (entities: readonly Entity[] | undefined, { tableId, id }: KeyEnd): Field | undefined =>
  indexById(indexById(entities).get(tableId)?.properties).get(id);

/** Whether the database gives the column its new type. */
const isTaken = (jobs: Jobs, end: KeyEnd, job = jobs.present): boolean => {
  const column = describeOne(job, end.tableId).columns.find(({ properties }) => properties.id === end.id);
  return findType(jobs, job, end) === column?.properties;
};

const keepTypes = (delta: Delta, ends: readonly KeyEnd[]): Delta => {
  const keep = (entity: Entity): Entity => {
    const own = new Set(ends.flatMap(({ tableId, id }) => (tableId === entity.id ? id : [])));
    if (own.size === 0) return entity;
    const properties = mapList(entity.properties ?? [], (field): Field => {
      const before = own.has(field.id)
        ? findField(delta.old.collections, { tableId: entity.id, id: field.id })
        : undefined;
      return before ? ({ ...omit(field, typeKeywords), ...pick(before, typeKeywords) } as Field) : field;
    });
    return { ...entity, properties };
  };
  const { entities, new: present } = delta;
  return {
    ...delta,
    new: { ...present, collections: mapList(present.collections ?? [], keep) },
    entities: { ...entities, new: mapList(entities.new, keep) },
  };
};

const plainKeywords = [...typeKeys, ...sizeKeys];

/** A default is a value of the type. */
const typeKeywords = [...plainKeywords, 'default', 'refusal', 'defaultConstraintName'];

/** A column that numbers itself does so for good. */
const refusedKeywords = [...plainKeywords, 'identity'];
