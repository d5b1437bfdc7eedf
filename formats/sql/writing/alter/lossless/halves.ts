/*
 * Splits an update into two deltas that meet in a lossless model: the first leads from the old
 * model to it, the second from there to the new one. Tables are settled first, then the foreign
 * keys, which may ask that keys or columns of tables stay longer. This repeats until they ask for
 * nothing more, and only then are names freed and views fitted in. Tables that can't have their
 * new names yet keep their old form, and new tables that need such a name are left out until the
 * second half.
 */
import { isEqual } from '../../../../../common/records.ts';
import type { Container } from '../../../../../model/container.ts';
import type { Entity } from '../../../../../model/entity.ts';
import type { Definition, Field } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList, without } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { omit } from '../../../../../model/objects.ts';
import { nameKeys } from '../../../../../model/propertyRoles.ts';
import { getLostNames, withNote } from '../../../../../model/systemData.ts';
import type { View } from '../../../../../model/view.ts';
import { convertReferenceToAttribute } from '../../../../../modelling/convert/references.ts';
import { nameInSmallLetters } from '../../../../../modelling/items/idToNames.ts';
import { isReference } from '../../../../../modelling/navigation.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { indexUsers } from '../../../../delta/definitionUse.ts';
import { type Delta, replaceVersion, sortChanges } from '../../../../delta/delta.ts';
import { findFreeName } from '../../../../delta/madeUpNames.ts';
import { nameFully, sortByNames, toObjectKey } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import type { Column, ForeignKey, SchemaObject } from '../../sqlObjects.ts';
import { type LosslessTable, findLosslessTable, type NeededOfTable } from './losslessTable.ts';
import { findLosslessKeys } from './losslessKeys.ts';
import { findLosslessViews, isUntouched } from './losslessViews.ts';
import { sortTables } from '../tables/changeTables.ts';
import { freeNamesForNew } from '../common/freedNames.ts';
import { needsFilling, pairColumns, type TableStates } from '../common/columnPairs.ts';
import { describeOne, type Jobs } from '../common/jobs.ts';
import { freeSchemaNames } from '../common/interimModels.ts';
import { keepRefusedTypes } from '../change/joinedTypes.ts';
import type { PreparedChange } from '../change/prepareChange.ts';

/**
 * The two plain changes of which an update consists. Between them is all that the database can become without losing
 * anything. The second one loses what is to go.
 */
export interface Halves {
  /**
   * Ends at the lossless model. Views that can stay as they are don't appear on either side.
   */
  readonly first: Delta;
  /**
   * Starts from the lossless model and leaves out tables that the first half has already finished.
   */
  readonly second: Delta;
  /** The foreign keys for which something has to wait. */
  readonly needing: readonly ForeignKey[];
  /** New columns that a person has to fill before the second one, with their tables. */
  readonly unfilled: readonly string[];
}

export const findHalves = ({ jobs, delta }: PreparedChange): Halves => {
  const { lossless, needing, unfilled } = findLosslessModel(jobs, delta);
  // Both halves get the same types. A deleted one stays among them as long as a column of the
  // lossless model refers to it, since that reference would lead nowhere otherwise.
  const types = [...delta.definitions.new, ...findTypesInUse(delta, lossless)];
  const [first, second] = [
    replaceVersion(delta, 'new', lossless, types),
    replaceVersion(delta, 'old', keepRefusedTypes(jobs, delta, lossless), types),
  ];
  const isLeftAlone = ({ id }: View): boolean => indexById(lossless.views).has(id) && isUntouched(jobs.old, delta, id);
  // A view that is left alone is missing from the first half, so its note about lost names is
  // carried over from the old view to the second one.
  const keepNote = (view: View): View => {
    const noted = indexById(delta.views.old).get(view.id);
    return noted && isLeftAlone(view) ? withNote(view, 'lostNames', getLostNames(noted)) : view;
  };
  const { old: views, new: losslessViews } = first.views;
  // Types of columns may change although the tables don't.
  const isDone = ({ id }: Entity): boolean =>
    delta.definitions.old.length + delta.definitions.new.length === 0 &&
    indexById(second.old.collections).get(id) === indexById(second.new.collections).get(id);
  const { old: tables, new: nextTables } = second.entities;
  return {
    needing,
    unfilled,
    first: { ...first, views: { old: without(views, isLeftAlone), new: without(losslessViews, isLeftAlone) } },
    second: {
      ...second,
      entities: { old: without(tables, isDone), new: without(nextTables, isDone) },
      views: { ...second.views, old: mapList(second.views.old, keepNote) },
    },
  };
};

/** Deleted types of columns that stay for now. */
const findTypesInUse = ({ definitions }: Delta, lossless: Model): readonly Definition[] => {
  // This relies on the type keeper, which leaves some columns with references to deleted types.
  // Types without such users needn't stay.
  const users = indexUsers(lossless);
  return sortChanges(definitions).deleted.filter(({ id }) => users.has(id)) as readonly Definition[];
};

const findLosslessModel = (jobs: Jobs, delta: Delta) => {
  // Collects over all rounds, because a foreign key that caused a wait in one round may no longer
  // be reported once its need is met.
  const needing = new Map<Id, ForeignKey>();
  // What is switched off stays in the database.
  const keepActive = (bucket: Container): Container =>
    isItemActivated(bucket) || !isItemActivated(indexById(delta.old.buckets).get(bucket.id) ?? bucket)
      ? bucket
      : { ...bucket, isActivated: true };
  // Deleted containers stay in the lossless model, since what they hold is only lost in the second
  // half.
  const deleted = sortChanges(delta.containers).deleted.map(freeSchemaNames(delta.new));
  const buckets = [...mapList(jobs.present.model.buckets ?? [], keepActive), ...deleted];
  const settleTables = createTables(jobs, delta);
  const needed = new Map<Id, NeededOfTable>();
  // Each further round needs at least one new entry in `needed`, and entries are never removed. So
  // the loop ends once the foreign keys ask for nothing that the tables don't know already.
  for (;;) {
    const tables = settleTables(needed);
    const model = { ...jobs.present.model, buckets, collections: tables.collections };
    const keys = findLosslessKeys(jobs, delta, { ...jobs.present, model });
    let isOpen = false;
    for (const { id, columns, isKey } of keys.needed) {
      const known = needed.get(id) ?? { keys: new Set(), columns: new Set() };
      // The columns of a key are sorted and joined, so b, a and a, b count as the same key "a,b".
      // Needed columns are collected one by one instead.
      const next = isKey
        ? { ...known, keys: new Set([...known.keys, columns.toSorted().join()]) }
        : { ...known, columns: new Set([...known.columns, ...columns]) };
      // Sets only grow here, so equal sizes mean that nothing was added. If one key and two
      // columns are known and one of these columns is asked for again, the sum stays 3 and no new
      // round starts.
      if (next.keys.size + next.columns.size === known.keys.size + known.columns.size) continue;
      needed.set(id, next);
      isOpen = true;
    }
    if (isOpen) for (const key of keys.needing) needing.set(key.properties.id, key);
    if (isOpen) continue;
    // Names are freed after the last round, when the foreign keys are final. The views come after
    // that, so they are fitted to the tables with these names.
    const joined = freeNamesForNew(jobs, {
      ...jobs.present,
      model: { ...model, relationships: keys.relationships },
    });
    const lossless = findLosslessViews(jobs, delta, { ...jobs.present, model: joined }, tables);
    return { lossless, needing: [...needing.values()], unfilled: tables.unfilled };
  }
};

export interface LosslessTables {
  readonly collections: readonly Entity[];
  readonly unfilled: readonly string[];
  /** Whether a table or view, or the new name of one of these columns, has to wait for the deletions. */
  readonly isWaiting: (object: SchemaObject, columns: ReadonlySet<string>) => boolean;
}

const createTables = (jobs: Jobs, delta: Delta) => {
  const { created, dropped, changed } = sortTables(jobs, delta);
  const { old, present } = jobs;
  // Names that can't be given yet. They are read with the new names of schemas, so that they can
  // be compared with those of new tables.
  const taken = new Set(dropped.map(({ id }) => toObjectKey(describeOne(jobs.inNewSchemas, id))));
  const getNames = (pair: (typeof changed)[number]) => ({
    old: toObjectKey(pair.existing),
    new: toObjectKey(pair.table),
  });
  const waitingIds = new Set<Id>();
  for (const { item, needsDrop } of sortByNames(changed, getNames, [...taken])) {
    if (!needsDrop) continue;
    waitingIds.add(item.table.id);
    // A waiting table keeps its own name, too. If b should become a while the dropped a is still
    // there, b waits, and a new table b has to wait as well.
    taken.add(toObjectKey(item.existing));
  }
  for (const { id } of created) if (taken.has(toObjectKey(describeOne(present, id)))) waitingIds.add(id);
  // What is switched off stays in the database, too.
  for (const { id } of dropped) if (indexById(present.model.collections).has(id)) waitingIds.add(id);

  const before = indexById(old.model.collections);
  const keepType = createTypeKeeper(present, delta);
  const keepWhole = (entity: Entity): Entity => ({
    ...entity,
    properties: mapList(entity.properties ?? [], keepType),
  });
  const states = new Map(changed.map((pair) => [pair.table.id, pair]));
  const nothing: NeededOfTable = { keys: new Set(), columns: new Set() };
  // What doesn't depend on the foreign keys is worked out once above. Each round calls this with
  // more needs and starts with empty lists, so nothing from an earlier round remains.
  return (needed: ReadonlyMap<Id, NeededOfTable>): LosslessTables => {
    const tables = new Map<Id, LosslessTable>();
    const unfilled: string[] = [];
    const collections = (present.model.collections ?? []).flatMap((entity): Entity | readonly Entity[] => {
      const known = before.get(entity.id);
      const pair = states.get(entity.id);
      if (waitingIds.has(entity.id)) {
        // A new table whose name is still taken has no old form to fall back on, so it only
        // appears in the second half.
        if (!known) return [];
        const added = pair ? findUnfilled(present, pair) : [];
        unfilled.push(...added.map(({ name }) => `${nameFully(describeOne(jobs.inNewSchemas, entity.id))}.${name}`));
        const own = new Map(added.map(({ name, properties }) => [properties.id, name]));
        // The waiting table already gets its new columns that need values, under free names and
        // not required. So they can be filled while the rows and the old columns are still there.
        const fields = (entity.properties ?? [])
          .filter(({ id }) => own.has(id))
          .map((field) => ({ ...omit(field, nameKeys), name: own.get(field.id), required: false }) as Field);
        return { ...known, properties: [...mapList(known.properties ?? [], keepType), ...fields] };
      }
      // New tables that needn't wait and tables without changes are taken as the new model has
      // them.
      if (!pair || !known) return entity;
      const records = { old: known, new: entity };
      const table = findLosslessTable(present, {
        states: pair,
        records,
        keepType,
        needed: needed.get(entity.id) ?? nothing,
      });
      tables.set(entity.id, table);
      return table.entity;
    });
    // Dropped tables that the new model still lists were handled above as waiting ones. Adding
    // them here as well would list them twice.
    const gone = dropped.filter(({ id }) => !indexById(present.model.collections).has(id)).map(keepWhole);
    return {
      collections: [...collections, ...gone],
      unfilled: [
        ...unfilled,
        ...[...tables].flatMap(([id, { unfilledNames }]) =>
          unfilledNames.map((name) => `${nameFully(describeOne(present, id))}.${name}`),
        ),
      ],
      isWaiting: (object, columns) =>
        waitingIds.has(object.id) ||
        taken.has(toObjectKey(object)) ||
        [...(tables.get(object.id)?.waitingNames ?? [])].some((name) => columns.has(name)),
    };
  };
};

/**
 * New columns that a table needs values for before it can have its new name. Until then, another one may still have
 * theirs.
 */
const findUnfilled = ({ provider }: DdlJob, pair: TableStates): readonly Column[] => {
  // Free names are sought among the existing columns, because the waiting table keeps all of those
  // beside the new ones.
  const taken = pair.existing.columns.map(({ name }) => name.toLowerCase());
  return pairColumns(pair).flatMap((each) =>
    needsFilling(each, provider) && each.new ? { ...each.new, name: findFreeName(each.new.name, taken) } : [],
  );
};

/** Columns that stay as they are get the plain type if their own changes, or if another one needs its name. */
const createTypeKeeper = ({ target }: DdlJob, { old, new: present, definitions }: Delta) => {
  // A reference to a deleted type can stay while no new type has its name, in any case of letters.
  // If one has, the column gets the plain type from the old model.
  const gone = indexById(sortChanges(definitions).deleted);
  const taken = new Set(definitions.new.map(nameInSmallLetters));
  return (field: Field): Field => {
    if (!isReference(field)) return field;
    const type = gone.get(field.ref ?? '');
    if (type) return taken.has(nameInSmallLetters(type)) ? convertReferenceToAttribute(target, field, old) : field;
    const [before, now] = [old, present].map((model) => convertReferenceToAttribute(target, field, model));
    // A type that stays may have changed its definition. If this alters the column, the column
    // gets the plain type that it had before, so the change waits for the second half.
    return isEqual(before, now) ? field : (before as Definition);
  };
};
