/*
 * Splits one change into two deltas that meet at a model in between. The tables of that model are
 * settled in rounds: a round builds them from the columns and keys needed so far, the foreign keys
 * are checked against them, and whatever these ask for goes into the next round. Once a round asks
 * for nothing new, names are freed and the views are placed on the finished tables. The deltas
 * then end and start at this model, and tables and views with nothing to do in a half are taken
 * off its lists.
 */
import { isEqual } from '../../../../../common/records.ts';
import type { Container } from '../../../../../model/container.ts';
import type { Entity } from '../../../../../model/entity.ts';
import type { Definition, Field } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList, without } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { getLostNames, withNote } from '../../../../../model/systemData.ts';
import type { View } from '../../../../../model/view.ts';
import { convertReferenceToAttribute } from '../../../../../modelling/convert/references.ts';
import { nameInSmallLetters } from '../../../../../modelling/items/idToNames.ts';
import { isReference } from '../../../../../modelling/navigation.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { indexUsers } from '../../../../delta/definitionUse.ts';
import { type Delta, replaceVersion, sortChanges } from '../../../../delta/delta.ts';
import { sortByNames, toObjectKey } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import type { ForeignKey, SchemaObject } from '../../sqlObjects.ts';
import { type BetweenTable, findBetweenTable, type NeededOfTable } from './betweenTable.ts';
import { findBetweenKeys } from './betweenKeys.ts';
import { findBetweenViews, isUntouched } from './betweenViews.ts';
import { sortTables } from '../tables/changeTables.ts';
import { freeNamesBetween } from './freedNames.ts';
import { describeOne, type Jobs } from '../common/jobs.ts';
import { freeSchemaNames } from '../common/standingModels.ts';
import { keepRefusedTypes } from '../change/joinedTypes.ts';
import type { PreparedChange } from '../change/prepareChange.ts';

/**
 * The two plain changes of which an update consists. Between them is all that the database can become without losing
 * anything. The second one loses what is to go.
 */
export interface Halves {
  /**
   * Ends at the model in between, so it has to run before the other one.
   */
  readonly first: Delta;
  /**
   * Starts from the model in between, with refused column types put back to their old ones.
   */
  readonly second: Delta;
  /** The foreign keys for which something has to wait. */
  readonly needing: readonly ForeignKey[];
}

export const findHalves = ({ jobs, delta }: PreparedChange): Halves => {
  const { between, needing } = findBetween(jobs, delta);
  // A deleted type that a column still uses counts as present in between, so its deletion falls to
  // the second half.
  const types = [...delta.definitions.new, ...findTypesInUse(delta, between)];
  const [first, second] = [
    replaceVersion(delta, 'new', between, types),
    replaceVersion(delta, 'old', keepRefusedTypes(jobs, delta, between), types),
  ];
  // Such a view is taken off both lists of the first half, which then neither drops nor creates
  // it.
  const isLeftAlone = ({ id }: View): boolean => indexById(between.views).has(id) && isUntouched(jobs.old, delta, id);
  const keepNote = (view: View): View => {
    const noted = indexById(delta.views.old).get(view.id);
    return noted && isLeftAlone(view) ? withNote(view, 'lostNames', getLostNames(noted)) : view;
  };
  const { old: views, new: viewsBetween } = first.views;
  // Types of columns may change although the tables don't.
  const isDone = ({ id }: Entity): boolean =>
    delta.definitions.old.length + delta.definitions.new.length === 0 &&
    indexById(second.old.collections).get(id) === indexById(second.new.collections).get(id);
  const { old: tables, new: nextTables } = second.entities;
  return {
    needing,
    first: { ...first, views: { old: without(views, isLeftAlone), new: without(viewsBetween, isLeftAlone) } },
    second: {
      ...second,
      entities: { old: without(tables, isDone), new: without(nextTables, isDone) },
      views: { ...second.views, old: mapList(second.views.old, keepNote) },
    },
  };
};

/** Deleted types of columns that stay for now. */
const findTypesInUse = ({ definitions }: Delta, between: Model): readonly Definition[] => {
  const users = indexUsers(between);
  return sortChanges(definitions).deleted.filter(({ id }) => users.has(id)) as readonly Definition[];
};

const findBetween = (jobs: Jobs, delta: Delta) => {
  const needing = new Map<Id, ForeignKey>();
  // What is switched off stays in the database.
  const keepActive = (bucket: Container): Container =>
    isItemActivated(bucket) || !isItemActivated(indexById(delta.old.buckets).get(bucket.id) ?? bucket)
      ? bucket
      : { ...bucket, isActivated: true };
  const deleted = sortChanges(delta.containers).deleted.map(freeSchemaNames(delta.new));
  // A container that was active and is now switched off is made active again. One that the old
  // model lacks is compared with itself, so it stays switched off.
  const buckets = [...mapList(jobs.present.model.buckets ?? [], keepActive), ...deleted];
  const settleTables = createTables(jobs, delta);
  const needed = new Map<Id, NeededOfTable>();
  // This ends because the needs only grow: a round either adds a column or a key, or it returns.
  for (;;) {
    const tables = settleTables(needed);
    const model = { ...jobs.present.model, buckets, collections: tables.collections };
    const keys = findBetweenKeys(jobs, delta, { ...jobs.present, model });
    let isOpen = false;
    for (const { id, columns, isKey } of keys.needed) {
      const known = needed.get(id) ?? { keys: new Set(), columns: new Set() };
      // Sorting makes "b,a" and "a,b" the same key, so another order of the columns doesn't cause
      // another round.
      const next = isKey
        ? { ...known, keys: new Set([...known.keys, columns.toSorted().join()]) }
        : { ...known, columns: new Set([...known.columns, ...columns]) };
      // An equal sum means nothing new, since the sets never shrink: one key and two columns make
      // 3, and asking for one of them again still makes 3.
      if (next.keys.size + next.columns.size === known.keys.size + known.columns.size) continue;
      needed.set(id, next);
      isOpen = true;
    }
    // Stored by id, so a key that several rounds report is listed once, as the latest of them
    // describes it.
    if (isOpen) for (const key of keys.needing) needing.set(key.properties.id, key);
    if (isOpen) continue;
    const joined = freeNamesBetween(jobs, {
      ...jobs.present,
      model: { ...model, relationships: keys.relationships },
    });
    const between = findBetweenViews(jobs, delta, { ...jobs.present, model: joined }, tables);
    return { between, needing: [...needing.values()] };
  }
};

export interface TablesBetween {
  readonly collections: readonly Entity[];
  /** Whether a table or view, or one of these columns, doesn't have its new name yet. */
  readonly isLate: (object: SchemaObject, columns: ReadonlySet<string>) => boolean;
}

/**
 * What doesn't depend on the needs is worked out once. The returned function runs in each round
 * and starts from the same late tables and held names.
 */
const createTables = (jobs: Jobs, delta: Delta) => {
  const { created, dropped, changed } = sortTables(jobs, delta);
  const { old, present } = jobs;
  // Dropped tables stand until the second half, so their names aren't free in between.
  const held = new Set(dropped.map(({ id }) => toObjectKey(describeOne(jobs.standing, id))));
  const getNames = (pair: (typeof changed)[number]) => ({
    old: toObjectKey(pair.standing),
    new: toObjectKey(pair.table),
  });
  const late = new Set<Id>();
  for (const { item, needsDrop } of sortByNames(changed, getNames, [...held])) {
    if (!needsDrop) continue;
    late.add(item.table.id);
    // A table that has to wait keeps its standing name, which blocks that name for created tables
    // as well.
    held.add(toObjectKey(item.standing));
  }
  // If `shop.orders` is dropped and another table of that name is created, the new one is late.
  // The old model doesn't know its id, so it is left out of the tables in between.
  for (const { id } of created) if (held.has(toObjectKey(describeOne(present, id)))) late.add(id);
  // What is switched off stays in the database, too.
  for (const { id } of dropped) if (indexById(present.model.collections).has(id)) late.add(id);

  const before = indexById(old.model.collections);
  const keepType = createTypeKeeper(present, delta);
  const keepWhole = (entity: Entity): Entity => ({
    ...entity,
    properties: mapList(entity.properties ?? [], keepType),
  });
  const states = new Map(changed.map((pair) => [pair.table.id, pair]));
  const nothing: NeededOfTable = { keys: new Set(), columns: new Set() };
  return (needed: ReadonlyMap<Id, NeededOfTable>): TablesBetween => {
    const tables = new Map<Id, BetweenTable>();
    const collections = (present.model.collections ?? []).flatMap((entity): Entity | readonly Entity[] => {
      const known = before.get(entity.id);
      if (late.has(entity.id)) return known ? keepWhole(known) : [];
      const pair = states.get(entity.id);
      // Handing on the same object matters: `isDone` compares by identity to find the tables that
      // the second half can skip.
      if (!pair || !known) return entity;
      const records = { old: known, new: entity };
      const table = findBetweenTable(present, {
        states: pair,
        records,
        keepType,
        needed: needed.get(entity.id) ?? nothing,
      });
      tables.set(entity.id, table);
      return table.entity;
    });
    // Dropped tables whose id is still in the present model are late and were returned above, so
    // adding them here would list them twice.
    const gone = dropped.filter(({ id }) => !indexById(present.model.collections).has(id)).map(keepWhole);
    return {
      collections: [...collections, ...gone],
      // An object is late by itself, because something else still holds its name, or because one
      // of the given columns has yet to get its name.
      isLate: (object, columns) =>
        late.has(object.id) ||
        held.has(toObjectKey(object)) ||
        [...(tables.get(object.id)?.late ?? [])].some((name) => columns.has(name)),
    };
  };
};

/** Columns that stay as they are get the plain type if their own changes, or if another one needs its name. */
const createTypeKeeper = ({ target }: DdlJob, { old, new: present, definitions }: Delta) => {
  const gone = indexById(sortChanges(definitions).deleted);
  // Small letters let `Code` and `code` collide, so a deleted type gives way to a new one that
  // differs only in case.
  const taken = new Set(definitions.new.map(nameInSmallLetters));
  return (field: Field): Field => {
    if (!isReference(field)) return field;
    const type = gone.get(field.ref ?? '');
    if (type) return taken.has(nameInSmallLetters(type)) ? convertReferenceToAttribute(target, field, old) : field;
    // The type is resolved against both models. If it was varchar(10) and is now varchar(20), the
    // column gets a plain varchar(10) for now; if both are equal, the reference stays.
    const [before, now] = [old, present].map((model) => convertReferenceToAttribute(target, field, model));
    return isEqual(before, now) ? field : (before as Definition);
  };
};
