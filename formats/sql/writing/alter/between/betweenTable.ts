/*
 * Builds a state between the old and the new table, which the first half of an update can reach
 * without losing data. It first settles which columns wait and which keep their old form, then
 * which keys, checks and indexes have to wait with them or stay in their old form, and last puts
 * the entity together from both models. Columns are tracked by id, since names may change on the
 * way, while expressions are searched by name. Old expressions that are kept get the names of the
 * table in between.
 */
import type { Entity } from '../../../../../model/entity.ts';
import type { Field } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { listRows, omit, pick } from '../../../../../model/objects.ts';
import { nameKeys } from '../../../../../model/propertyRoles.ts';
import type { Versions } from '../../../../delta/delta.ts';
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
  needsValues,
  pairColumns,
  type TableStates,
} from '../common/columnPairs.ts';
import { type Held, type HeldRow, listHeld } from '../tables/held.ts';
import { describe, findReferable, isSuccessor } from '../tables/heldChanges.ts';

/** What foreign keys that stay need of a table. */
export interface NeededOfTable {
  /** Keys, by their columns. */
  readonly keys: ReadonlySet<string>;
  /** Columns that keep their types. */
  readonly columns: ReadonlySet<Id>;
}

export interface BetweenTable {
  readonly entity: Entity;
  /** New names of columns that the table doesn't have yet, in small letters. */
  readonly late: ReadonlySet<string>;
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
export const findBetweenTable = (job: DdlJob, given: Given): BetweenTable => {
  const { records, keepType } = given;
  const { old, new: now } = records;
  const columns = settleColumns(job, given);
  const { late, unchanged, pairs } = columns;
  const before = indexById(old.properties);
  // Columns without a successor stay until the deletions, behind the new ones. Active computed
  // columns are left out.
  const stay = pairs.flatMap(({ old: column, new: next }) => {
    const field = column && !next && !isDroppedAtOnce(column) ? before.get(column.properties.id) : undefined;
    return field ? keepType(field) : [];
  });
  const properties = [
    ...(now.properties ?? []).flatMap((field): Field | readonly Field[] => {
      const known = before.get(field.id);
      // A late column that exists keeps its old name and form; one that is new is left out for
      // now. This is asked before unchanged, because a column can be in both sets.
      if (late.has(field.id)) return known ? keepType(known) : [];
      if (!unchanged.has(field.id) || !known) return field;
      // The old definition under the new name: the renaming loses nothing, so it needn't wait.
      return { ...omit(keepType(known), nameKeys), ...pick(field, nameKeys) } as unknown as Field;
    }),
    ...stay,
  ];
  const lists = settleHeld(job, given, columns);
  // If nothing is held back, the new entity itself is returned, not a copy.
  if (late.size + unchanged.size + stay.length + lists.waiting.length + lists.kept.length === 0)
    return { late: columns.lateNames, entity: now };
  const entity = { ...keepOptions(records, late), properties };
  // The properties have to be complete before this, since old expressions are rewritten to the
  // names that they have here.
  const written = { old, now: entity };
  const rename = (sql: string): string => renameInSql(sql, written).text;
  return {
    late: columns.lateNames,
    entity: {
      ...entity,
      properties: properties.map((field) => {
        const isOld = field.expression !== undefined && (unchanged.has(field.id) || late.has(field.id));
        return isOld ? { ...field, expression: rename(String(field.expression)) } : field;
      }),
      ...Object.fromEntries(
        heldLists.map((list) => {
          const { waiting, kept } = lists;
          // What has to wait is taken out of the new rows, and the old rows that stand in for it
          // are added after them.
          const rows = listRows(now[list]).filter((row) => !waiting.some((held) => isRow(held, list, row)));
          return [
            list,
            [...rows, ...kept.filter((held) => held.list === list).map(({ row }) => renameInRow(row, rename))],
          ];
        }),
      ),
    },
  };
};

const heldLists = ['primaryKey', 'uniqueKey', 'chkConstr', 'Indxs'] as const satisfies readonly HeldRow['list'][];

/**
 * Rows without an id match only as the same object, so two of them are never mixed up.
 */
const isRow = (held: HeldRow, list: string, row: Properties): boolean =>
  held.list === list && (held.row === row || (row['id'] !== undefined && held.row['id'] === row['id']));

const renameInRow = (row: Properties, rename: (sql: string) => string): Properties =>
  ['constrExpression', 'indxFilterExpression'].reduce((result, keyword) => {
    const sql = result[keyword];
    return typeof sql === 'string' && sql ? { ...result, [keyword]: rename(sql) } : result;
  }, row);

/** Computed values are no loss. */
const isDroppedAtOnce = (column: Table['columns'][number]): boolean => isActive(column) && getExpression(column) !== '';

interface SettledColumns {
  readonly pairs: readonly ColumnPair[];
  /** Those that keep their old names, or aren't there yet. */
  readonly late: ReadonlySet<Id>;
  readonly lateNames: ReadonlySet<string>;
  /** Those that only have their new names. */
  readonly unchanged: ReadonlySet<Id>;
  /** Those that go with the deletions. */
  readonly gone: ReadonlySet<Id>;
}

const settleColumns = (job: DdlJob, { states, needed }: Given): SettledColumns => {
  const pairs = pairColumns(states);
  const gone = pairs.flatMap(({ old, new: column }) =>
    old && !column && isActive(old) && !isDroppedAtOnce(old) ? old : [],
  );
  const staying = pairs.flatMap((pair) => (pair.new ? { ...pair, new: pair.new } : []));
  // A new name can still belong to a column that goes with the deletions. Such a column needs that
  // drop first and becomes late.
  const names = sortByNames(
    staying,
    nameColumns,
    gone.map(({ name }) => name.toLowerCase()),
  );
  const late = new Set(names.flatMap(({ item, needsDrop }) => (needsDrop ? item.new.properties.id : [])));
  const unchanged = new Set(
    staying.flatMap((pair) => {
      const { id } = pair.new.properties;
      // Switching a column off would remove it with its values, so it counts as a loss like a
      // narrower type.
      const isSwitchedOff = pair.old !== undefined && isActive(pair.old) && !isActive(pair.new);
      const isLossy = isSwitchedOff || isNarrowed(job, pair, states.table) || losesValues(pair);
      return pair.old && (isLossy || needed.columns.has(id)) ? id : [];
    }),
  );
  // It would come to life with what it is computed from.
  for (const { old, new: column } of staying) {
    if (!isActive(column) && isItemActivated(column.properties) && !(old && isActive(old)))
      late.add(column.properties.id);
  }
  const listLateNames = () =>
    new Set(staying.flatMap(({ new: { name, properties } }) => (late.has(properties.id) ? name.toLowerCase() : [])));
  // Columns may be computed from others that are.
  for (let count = -1; count < late.size + unchanged.size;) {
    // Repeats until a pass adds nothing. With a late, new b computed from a, and new c from b, the
    // first pass adds b, the second adds c, and the third ends the loop, because the names are
    // listed once before each pass.
    count = late.size + unchanged.size;
    const lateNames = listLateNames();
    for (const { old, new: column } of staying) {
      const { id } = column.properties;
      if (late.has(id) || unchanged.has(id)) continue;
      // An existing column can keep its old expression in the meantime; a new one has nothing to
      // keep and waits.
      if ([...findNames(getExpression(column))].some((name) => lateNames.has(name))) (old ? unchanged : late).add(id);
    }
  }
  return {
    pairs,
    late,
    lateNames: listLateNames(),
    unchanged,
    gone: new Set(gone.map(({ properties }) => properties.id)),
  };
};

type HeldOne = Held & HeldRow & { readonly ids: readonly Id[] };

/** The keys, checks and indexes that the table can't have yet, and the old ones that it keeps instead. */
const settleHeld = (
  job: DdlJob,
  { states: { standing, renamed, table }, needed }: Given,
  { pairs, late, lateNames, unchanged, gone }: SettledColumns,
): { readonly waiting: readonly HeldRow[]; readonly kept: readonly HeldRow[] } => {
  const withIds = (held: Held & HeldRow, owner: Table): HeldOne => ({ ...held, ids: listIds(held, owner) });
  const before = listHeld(job, standing).map((held) => withIds(held, standing));
  // Both lists are matched by place, so standing and renamed have to list the same things in the
  // same order. Names come from the renamed table, but row and ids from the standing one, as the
  // kept row's expressions are renamed later.
  const old = listHeld(job, renamed).flatMap((held, place) =>
    held.isActivated ? { ...held, row: before[place]?.row ?? held.row, ids: before[place]?.ids ?? [] } : [],
  );
  // With a column that is only switched off, it would come to life.
  const isInert = ({ isActivated, row, ids }: HeldOne): boolean =>
    !isActivated && isItemActivated(row) && ids.some((id) => late.has(id) || unchanged.has(id));
  const wanted = listHeld(job, table)
    .map((held) => withIds(held, table))
    .filter((held) => held.isActivated || isInert(held));
  // The order of columns counts here: a key on a, b isn't the same as one on b, a.
  const isSame = (one: HeldOne, other: HeldOne): boolean =>
    describe(one) === describe(other) && one.ids.join() === other.ids.join();
  // Columns that can't be made to need values yet, which keeps a primary key from including them.
  const unfilled = new Set(
    job.provider.canRequireValues(table)
      ? []
      : pairs.flatMap((pair) => (needsValues(pair, job.provider) ? (pair.new?.name.toLowerCase() ?? []) : [])),
  );

  const waiting = new Set<HeldOne>();
  const kept = new Set<HeldOne>();
  for (const held of wanted) {
    const same = old.find((each) => isSame(each, held));
    const known = same ?? old.find((each) => isSuccessor(held, each));
    // A held-back column is no obstacle if the old key or index already has it, unless that one
    // has yet to become the primary key.
    const isMissing = (id: Id): boolean =>
      (late.has(id) || unchanged.has(id)) && (!known?.ids.includes(id) || (held.isPrimaryKey && !known.isPrimaryKey));
    const isUnfilled = held.isPrimaryKey && held.columns.some((name) => unfilled.has(name));
    if (isInert(held) || held.named.some((name) => lateNames.has(name)) || held.ids.some(isMissing) || isUnfilled)
      waiting.add(held);
    // The old form stays in place of an equal one that waits, or the table would lose it until the
    // second half.
    if (same && waiting.has(held)) kept.add(same);
  }
  for (const one of old) {
    if (wanted.some((held) => isSame(one, held))) continue;
    const successors = wanted.filter((held) => isSuccessor(held, one) && !waiting.has(held));
    // Say an old key has columns a, b and b goes. If its successor has just a, that equals what is
    // left, so the old key stays and the new one waits for the deletion. If the successor has a,
    // c, it replaces the old key at once.
    const left = one.ids.filter((id) => !gone.has(id));
    const isReduced = left.length < one.ids.length;
    // The ids are sorted, so here the order of columns doesn't count, unlike in isSame.
    const isNeeded = findReferable(one).length > 0 && needed.keys.has(one.ids.toSorted().join());
    const isReplaced = successors.some(({ ids }) => !isReduced || ids.join() !== left.join());
    const isAwaited = wanted.some((held) => isSuccessor(held, one) && waiting.has(held));
    // An old one without a successor that keeps its columns is dropped now, unless foreign keys
    // need it.
    if (!isNeeded && (isReplaced || !(isReduced || isAwaited))) continue;
    kept.add(one);
    // The old one and its successors don't stand side by side. As waiting grows in this loop,
    // later old ones see the change.
    for (const held of successors) waiting.add(held);
  }
  return { waiting: [...waiting], kept: [...kept] };
};

/**
 * Names that match no column are skipped, so there can be fewer ids than names.
 */
const listIds = ({ columns }: Held, table: Table): readonly Id[] =>
  columns.flatMap((name) =>
    table.columns.flatMap((column) => (column.name.toLowerCase() === name ? column.properties.id : [])),
  );

/** The new table with its old options where the new ones need columns that it doesn't have yet. */
const keepOptions = ({ old, new: now }: Versions<Entity>, late: ReadonlySet<Id>): Entity => {
  // Searches the option's JSON text, which also finds ids that are deeply nested. Without late
  // columns, nothing is turned into text.
  const isLate = (value: unknown): boolean => {
    const text = late.size > 0 ? (JSON.stringify(value) ?? '') : '';
    return [...late].some((id) => text.includes(id));
  };
  // Id, columns and held lists are left out because findBetweenTable settles them itself.
  const keywords = Object.keys(omit(now, ['id', 'properties', ...heldLists])).filter((each) =>
    isLate((now as Readonly<Record<string, unknown>>)[each]),
  );
  return keywords.length > 0 ? ({ ...omit(now, keywords), ...pick(old, keywords) } as Entity) : now;
};
