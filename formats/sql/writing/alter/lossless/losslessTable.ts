/*
 * Builds the state of a table between its old and its new definition, in which no stored values
 * are given up. The columns are settled first, because the keys, checks and indexes depend on
 * which columns wait, stay unchanged or go later. Both results are then merged into one entity:
 * new definitions where they are possible, old ones elsewhere. Since old parts may end up next to
 * renamed columns, their expressions are rewritten last, against the merged columns. If nothing
 * has to be held back, the new entity is returned as it is.
 */
import type { Entity } from '../../../../../model/entity.ts';
import type { Field } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { listRows, omit, pick } from '../../../../../model/objects.ts';
import { nameKeys } from '../../../../../model/propertyRoles.ts';
import type { Versions } from '../../../../delta/delta.ts';
import { findFreeName, getTakenNames } from '../../../../delta/madeUpNames.ts';
import { findNames } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import { sortByNames } from '../../order.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import type { DdlJob } from '../../provider.ts';
import { renameInSql } from '../../renameInExpressions.ts';
import type { Properties, Table } from '../../sqlObjects.ts';
import {
  type ColumnPair,
  getExpression,
  isNarrowed,
  losesValues,
  nameColumns,
  needsFilling,
  pairColumns,
  type TableStates,
} from '../common/columnPairs.ts';
import {
  createFillCheck,
  createRepetitionSearch,
  type KeyOrIndex,
  type PlaceInModel,
  listKeysAndIndexes,
} from '../tables/keysAndIndexes.ts';
import { describe, findReferable, isSuccessor } from '../tables/changeKeysAndIndexes.ts';

/** What foreign keys that stay need of a table. */
export interface NeededOfTable {
  /** Keys, by their columns. */
  readonly keys: ReadonlySet<string>;
  /** Columns that keep their types. */
  readonly columns: ReadonlySet<Id>;
}

export interface LosslessTable {
  readonly entity: Entity;
  /** New names that columns only get with the deletions, in small letters. */
  readonly waitingNames: ReadonlySet<string>;
  /** New columns that a person has to fill before the table can have all that uses them. */
  readonly unfilledNames: readonly string[];
}

interface Given {
  readonly states: TableStates;
  readonly records: Versions<Entity>;
  readonly needed: NeededOfTable;
  /** The field with the type that it has in the old model. */
  readonly keepType: (field: Field) => Field;
}

/**
 * The table with all that it can have without losing anything. Whatever would lose something stays as it is, with all
 * that can't be without it.
 */
export const findLosslessTable = (job: DdlJob, given: Given): LosslessTable => {
  const { records, keepType } = given;
  const { old, new: now } = records;
  const columns = settleColumns(job, given);
  const { waitingIds, unchanged, unfilled, pairs } = columns;
  const before = indexById(old.properties);
  // Old columns without a successor. They are added after the new ones, except for active computed
  // ones.
  const stay = pairs.flatMap(({ old: column, new: next }) => {
    const field = column && !next && !isDroppedAtOnce(column) ? before.get(column.properties.id) : undefined;
    if (!field || !column) return [];
    // A person may need its values for the new one of its name.
    const name = columns.unfilledNames.has(column.name.toLowerCase())
      ? findFreeName(`deleted_${column.name}`, getTakenNames(job.model))
      : undefined;
    return name ? ({ ...omit(keepType(field), nameKeys), name } as Field) : keepType(field);
  });
  const properties = [
    ...(now.properties ?? []).flatMap((field): Field | readonly Field[] => {
      const known = before.get(field.id);
      // Waiting is checked first: an existing column keeps its old name and definition, while a
      // new one is left out, even if it would also need filling.
      if (waitingIds.has(field.id)) return known ? keepType(known) : [];
      if (unfilled.has(field.id)) return { ...field, required: false };
      if (!unchanged.has(field.id) || !known) return field;
      // The old definition under the new name: everything but the name keys comes from the old
      // field.
      return { ...omit(keepType(known), nameKeys), ...pick(field, nameKeys) } as unknown as Field;
    }),
    ...stay,
  ];
  const lists = settleKeysAndIndexes(job, given, columns);
  // The names of unfilled columns can be empty here, because the sizes added up include the
  // unfilled columns, and a key held back by repeated values is among the waiting ones.
  if (waitingIds.size + unchanged.size + unfilled.size + stay.length + lists.waiting.length + lists.kept.length === 0)
    return { waitingNames: columns.waitingNames, unfilledNames: [], entity: now };
  const entity = { ...keepOptions(records, waitingIds), properties };
  // The names are compared between the old table and the merged one, not the new one, so a column
  // that still waits for its new name is not renamed in expressions.
  const written = { old, now: entity };
  const rename = (sql: string): string => renameInSql(sql, written).text;
  return {
    waitingNames: columns.waitingNames,
    unfilledNames: given.states.table.columns.flatMap(({ name, properties: { id } }) =>
      unfilled.has(id) || lists.unfilled.has(name.toLowerCase()) ? name : [],
    ),
    entity: {
      ...entity,
      properties: properties.map((field) => {
        // Only expressions taken over from the old definition can contain old names that have to
        // be replaced.
        const isOld = field.expression !== undefined && (unchanged.has(field.id) || waitingIds.has(field.id));
        return isOld ? { ...field, expression: rename(String(field.expression)) } : field;
      }),
      ...Object.fromEntries(
        listsOfKeys.map((list) => {
          const { waiting, kept } = lists;
          // Rows are matched by identity, so the waiting items must carry the very row objects of
          // the new entity. A copied row would stay in the list next to the old one that is kept.
          const rows = listRows(now[list]).filter((row) => !waiting.some((item) => item.row === row));
          return [
            list,
            [...rows, ...kept.filter((item) => item.list === list).map(({ row }) => renameInRow(row, rename))],
          ];
        }),
      ),
    },
  };
};

/**
 * The type only checks that these are valid names, not that the list is complete. For a list that
 * is missing here, waiting and kept items would have no effect, and keepOptions would treat it as
 * an option.
 */
const listsOfKeys = [
  'primaryKey',
  'uniqueKey',
  'chkConstr',
  'Indxs',
] as const satisfies readonly PlaceInModel['list'][];

/**
 * Applies the renaming to the SQL texts of a row. The row itself is not changed: a copy is made
 * for each text that is replaced.
 */
const renameInRow = (row: Properties, rename: (sql: string) => string): Properties =>
  ['constrExpression', 'indxFilterExpression'].reduce((result, keyword) => {
    const sql = result[keyword];
    return typeof sql === 'string' && sql ? { ...result, [keyword]: rename(sql) } : result;
  }, row);

/** Computed values are no loss. */
const isDroppedAtOnce = (column: Table['columns'][number]): boolean => isActive(column) && getExpression(column) !== '';

interface SettledColumns {
  readonly pairs: readonly ColumnPair[];
  /** Those that keep their old names, or aren't there, until the deletions. */
  readonly waitingIds: ReadonlySet<Id>;
  readonly waitingNames: ReadonlySet<string>;
  /** Those that only have their new names. */
  readonly unchanged: ReadonlySet<Id>;
  /** New ones that are optional until a person has filled them. */
  readonly unfilled: ReadonlySet<Id>;
  /** Their names in small letters. */
  readonly unfilledNames: ReadonlySet<string>;
  /** Those that go with the deletions. */
  readonly gone: ReadonlySet<Id>;
}

const settleColumns = (job: DdlJob, { states, needed }: Given): SettledColumns => {
  const pairs = pairColumns(states);
  // Columns that are switched off are not counted, and neither are computed ones, which don't have
  // to wait for the deletions.
  const gone = pairs.flatMap(({ old, new: column }) =>
    old && !column && isActive(old) && !isDroppedAtOnce(old) ? old : [],
  );
  const staying = pairs.flatMap((pair) => (pair.new ? { ...pair, new: pair.new } : []));
  const unfilled = staying.flatMap((pair) => (needsFilling(pair, job.provider) ? pair.new : []));
  const unfilledNames = new Set(unfilled.map(({ name }) => name.toLowerCase()));
  // The names of columns that go later are still taken, so a column that wants one of them may
  // have to wait. The names of unfilled columns are exempt, since findLosslessTable moves the old
  // column of that name to one starting with "deleted_".
  const names = sortByNames(
    staying,
    nameColumns,
    gone.map(({ name }) => name.toLowerCase()).filter((name) => !unfilledNames.has(name)),
  );
  const waitingIds = new Set(names.flatMap(({ item, needsDrop }) => (needsDrop ? item.new.properties.id : [])));
  const unchanged = new Set(
    staying.flatMap((pair) => {
      const { id } = pair.new.properties;
      const isSwitchedOff = pair.old !== undefined && isActive(pair.old) && !isActive(pair.new);
      // A column also counts as lossy if it was active and is now switched off, because its values
      // would go with it.
      const isLossy = isSwitchedOff || isNarrowed(job, pair, states.table) || losesValues(pair);
      return pair.old && (isLossy || needed.columns.has(id)) ? id : [];
    }),
  );
  // It would come to life with what it is computed from.
  for (const { old, new: column } of staying) {
    if (!isActive(column) && isItemActivated(column.properties) && !(old && isActive(old)))
      waitingIds.add(column.properties.id);
  }
  const listWaitingNames = () =>
    new Set(
      staying.flatMap(({ new: { name, properties } }) => (waitingIds.has(properties.id) ? name.toLowerCase() : [])),
    );
  // Columns may be computed from others that are.
  for (let count = -1; count < waitingIds.size + unchanged.size;) {
    // Repeats until a round adds nothing; the start at -1 ensures a first round. If b is computed
    // from a waiting a, and c from b, the first round makes a new b wait, and its name then makes
    // c wait in the second. Ids are only ever added, so this ends.
    count = waitingIds.size + unchanged.size;
    const waitingNames = listWaitingNames();
    for (const { old, new: column } of staying) {
      const { id } = column.properties;
      if (waitingIds.has(id) || unchanged.has(id)) continue;
      // An existing column can keep its old expression, so it stays unchanged. A new one has none
      // to fall back on and waits.
      if ([...findNames(getExpression(column))].some((name) => waitingNames.has(name)))
        (old ? unchanged : waitingIds).add(id);
    }
  }
  return {
    pairs,
    waitingIds,
    waitingNames: listWaitingNames(),
    unchanged,
    unfilled: new Set(unfilled.map(({ properties }) => properties.id)),
    unfilledNames,
    gone: new Set(gone.map(({ properties }) => properties.id)),
  };
};

/**
 * The ids follow the order of the columns in the key, so keys can be compared even when their
 * columns have been renamed.
 */
type PlacedKey = KeyOrIndex & PlaceInModel & { readonly ids: readonly Id[] };

interface SettledKeys {
  readonly waiting: readonly PlaceInModel[];
  readonly kept: readonly PlaceInModel[];
  /** The names of new columns without which keys have to wait, in small letters. */
  readonly unfilled: ReadonlySet<string>;
}

/** The keys, checks and indexes that the table can't have yet, and the old ones that it keeps instead. */
const settleKeysAndIndexes = (
  job: DdlJob,
  { states: { existing, renamed, table }, needed }: Given,
  { pairs, waitingIds, waitingNames, unchanged, gone }: SettledColumns,
): SettledKeys => {
  const withIds = (item: KeyOrIndex & PlaceInModel, owner: Table): PlacedKey => ({
    ...item,
    ids: listIds(item, owner),
  });
  const before = listKeysAndIndexes(job, existing).map((item) => withIds(item, existing));
  // Described with the new names, but with the rows and ids of the existing table. Both lists are
  // matched by position, so they must have the same items in the same order.
  const old = listKeysAndIndexes(job, renamed).flatMap((item, place) =>
    item.isActivated ? { ...item, row: before[place]?.row ?? item.row, ids: before[place]?.ids ?? [] } : [],
  );
  // With a column that is only switched off, it would come to life.
  const isInert = ({ isActivated, row, ids }: PlacedKey): boolean =>
    !isActivated && isItemActivated(row) && ids.some((id) => waitingIds.has(id) || unchanged.has(id));
  const wanted = listKeysAndIndexes(job, table)
    .map((item) => withIds(item, table))
    .filter((item) => item.isActivated || isInert(item));
  // The ids are compared in order, so a key on (a, b) is not the same as one on (b, a).
  const isSame = (one: PlacedKey, other: PlacedKey): boolean =>
    describe(one) === describe(other) && one.ids.join() === other.ids.join();
  const isUnfilled = createFillCheck(job, table, pairs);
  const findRepeated = createRepetitionSearch(job, pairs, old);

  const waiting = new Set<PlacedKey>();
  const kept = new Set<PlacedKey>();
  const unfilled = new Set<string>();
  for (const item of wanted) {
    const same = old.find((each) => isSame(each, item));
    const known = same ?? old.find((each) => isSuccessor(item, each));
    // A held-back column doesn't block a key if the old counterpart already contains it, since the
    // key worked with that column before. This doesn't hold for a key that only now becomes the
    // primary key.
    const isMissing = (id: Id): boolean =>
      (waitingIds.has(id) || unchanged.has(id)) &&
      (!known?.ids.includes(id) || (item.isPrimaryKey && !known.isPrimaryKey));
    const repeated = findRepeated(item);
    for (const name of repeated) unfilled.add(name);
    if (
      isInert(item) ||
      item.named.some((name) => waitingNames.has(name)) ||
      item.ids.some(isMissing) ||
      isUnfilled(item) ||
      repeated.length > 0
    )
      waiting.add(item);
    // The same key already exists, so its old row takes the place of the new one that waits.
    if (same && waiting.has(item)) kept.add(same);
  }
  for (const one of old) {
    // Keys that are still wanted unaltered were settled in the loop above. What follows needs the
    // waiting items from that loop.
    if (wanted.some((item) => isSame(one, item))) continue;
    const successors = wanted.filter((item) => isSuccessor(item, one) && !waiting.has(item));
    // The columns that remain after the deletions. For a key on (a, b, c) where c goes later, they
    // are (a, b).
    const left = one.ids.filter((id) => !gone.has(id));
    const isReduced = left.length < one.ids.length;
    // The ids are sorted here, so the needed keys must be given as sorted ids joined by commas.
    const isNeeded = findReferable(one).length > 0 && needed.keys.has(one.ids.toSorted().join());
    // A successor that merely lacks the deleted columns doesn't replace the key yet. With (a, b)
    // left of (a, b, c), a successor on (a, b) lets the old key stay, while one on (a, d) replaces
    // it.
    const isReplaced = successors.some(({ ids }) => !isReduced || ids.join() !== left.join());
    const isAwaited = wanted.some((item) => isSuccessor(item, one) && waiting.has(item));
    // A key that lost no column and has no waiting successor was removed on purpose, so it goes
    // unless a foreign key needs it.
    if (!isNeeded && (isReplaced || !(isReduced || isAwaited))) continue;
    kept.add(one);
    // The old key and its successor are not both put into the table. Later rounds of this loop see
    // these successors as waiting too.
    for (const item of successors) waiting.add(item);
  }
  return { waiting: [...waiting], kept: [...kept], unfilled };
};

/**
 * The names in the key must be in small letters already, as only those of the table are converted.
 * A name that matches no column adds nothing.
 */
const listIds = ({ columns }: KeyOrIndex, table: Table): readonly Id[] =>
  columns.flatMap((name) =>
    table.columns.flatMap((column) => (column.name.toLowerCase() === name ? column.properties.id : [])),
  );

/** The new table with its old options where the new ones need columns that it doesn't have yet. */
const keepOptions = ({ old, new: now }: Versions<Entity>, waitingIds: ReadonlySet<Id>): Entity => {
  // Looks for the ids in the JSON text, so it finds them at any depth of an option. The text isn't
  // built when no column waits.
  const usesWaiting = (value: unknown): boolean => {
    const text = waitingIds.size > 0 ? (JSON.stringify(value) ?? '') : '';
    return [...waitingIds].some((id) => text.includes(id));
  };
  // The columns and the lists of keys are settled elsewhere, and the id has to stay, so only the
  // other options are searched.
  const keywords = Object.keys(omit(now, ['id', 'properties', ...listsOfKeys])).filter((each) =>
    usesWaiting((now as Readonly<Record<string, unknown>>)[each]),
  );
  return keywords.length > 0 ? ({ ...omit(now, keywords), ...pick(old, keywords) } as Entity) : now;
};
