import { isEqual } from '../../../../../common/records.ts';
import type { Id } from '../../../../../model/ids.ts';
import { without } from '../../../../../model/lists.ts';
import { omit } from '../../../../../model/objects.ts';
import type { Versions } from '../../../../delta/delta.ts';
import { isActive } from '../../lists.ts';
import { sortByNames } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import type { Column } from '../../sqlObjects.ts';
import { changeColumn } from './changeColumn.ts';
import type { ChangedTable } from './changeTable.ts';
import { findComputedAbove, findLost, findReshaping } from './columnObstacles.ts';
import {
  type ColumnPair,
  getExpression,
  isToBeStored,
  nameColumns,
  needsValues,
  pairColumns,
  withoutType,
} from '../common/columnPairs.ts';

/** The planned changes of columns. All names are in small letters. */
export interface ColumnPlan {
  readonly pairs: readonly ColumnPair[];
  /** Whether the whole table is made anew, and with it everything that uses its columns. */
  readonly isMadeAnew: boolean;
  /** Computed columns that are dropped, maybe only for a while, because a column that they use changes. */
  readonly away: ReadonlySet<ColumnPair>;
  /** The same as `pairs`, but columns in `away` have no old version. */
  readonly columns: readonly ColumnPair[];
  readonly steps: readonly ColumnStep[];
  /** New names of columns that get another type, or are added again. */
  readonly remade: ReadonlySet<string>;
  /** The columns of `remade` whose texts only get longer. */
  readonly lengthened: ReadonlySet<string>;
  /** Columns that no view may use while they change. */
  readonly reshaped: ReadonlySet<ColumnPair>;
  /** Columns that only change after the transaction, and that no view may use then. */
  readonly afterCommit: ReadonlySet<ColumnPair>;
  /** Old names of dropped columns. */
  readonly lost: ReadonlySet<string>;
  /** Old names of renamed columns. */
  readonly renamed: ReadonlySet<string>;
  /** Columns that will no longer allow rows without a value. */
  readonly filled: readonly Column[];
}

interface ColumnStep {
  readonly pair: ColumnPair;
  /** A temporary name, so that the next column can have the old one. */
  readonly detour?: Versions<Column>;
}

export const planColumns = (job: DdlJob, changed: ChangedTable, remadeTypes: ReadonlySet<Id>): ColumnPlan => {
  const { table } = changed;
  const holdsColumns = job.provider.holdsColumns !== 'never';
  const pairs = pairColumns(changed).map((pair) => withoutType(pair, remadeTypes));
  const isRemade = needsNewTable(job, changed, pairs);
  const isMadeAnew = isRemade || (job.provider.holdsColumns === 'always' && changesSchema(changed));
  const reshapings = new Map(pairs.map((pair) => [pair, isSame(pair) ? 'none' : findReshaping(job, pair, table)]));
  const isReshaped = (pair: ColumnPair): boolean => (reshapings.get(pair) ?? 'none') !== 'none';
  // A new table has its texts in their new length.
  const followsCommit = (pair: ColumnPair): boolean => !isRemade && reshapings.get(pair) === 'after the transaction';
  const retyped = new Set(
    pairs.flatMap((pair) => {
      const isAway = isMadeAnew ? pair.old !== undefined : holdsColumns && isReshaped(pair);
      return isAway ? ((pair.new ?? pair.old)?.name.toLowerCase() ?? []) : [];
    }),
  );
  const away = new Set([...(holdsColumns ? findComputedAbove(pairs, retyped) : []), ...pairs.filter(isToBeStored)]);
  const columns = pairs.flatMap((pair): ColumnPair | readonly ColumnPair[] => {
    if (!away.has(pair)) return pair;
    if (pair.old && pair.new && isToBeStored(pair)) {
      const stored = { ...pair.new, isRequired: false, properties: omit(pair.new.properties, ['default']) };
      return { old: { ...stored, name: pair.old.name }, renamed: stored, new: pair.new };
    }
    return pair.new ? { new: pair.new } : [];
  });
  const nameNew = (some: readonly ColumnPair[]): readonly string[] =>
    some.flatMap((pair) => nameColumns(pair).new ?? []);
  return {
    pairs,
    isMadeAnew,
    away,
    columns,
    steps: sortSteps(columns),
    remade: new Set([...retyped, ...nameNew([...away])]),
    lengthened: new Set(nameNew(pairs.filter((pair) => reshapings.get(pair) === 'longer'))),
    reshaped: new Set(
      pairs.filter(
        (pair) => pair.old && (isMadeAnew || !pair.new || away.has(pair) || (isReshaped(pair) && !followsCommit(pair))),
      ),
    ),
    afterCommit: new Set(pairs.filter(followsCommit)),
    lost: findLost(pairs),
    renamed: new Set(holdsColumns ? columns.flatMap(findRenamed) : []),
    filled: columns.flatMap((pair) => (needsValues(pair, job.provider) ? (pair.new ?? []) : [])),
  };
};

const needsNewTable = (job: DdlJob, { table }: ChangedTable, pairs: readonly ColumnPair[]): boolean =>
  job.provider.holdsColumns === 'always' &&
  pairs.some((pair) => !isSame(pair) && changeColumn(job, pair, table).some((change) => change.needsNewTable));

const changesSchema = ({ existing, table }: ChangedTable): boolean => existing.schema.name !== table.schema.name;

const findRenamed = ({ old, new: column }: ColumnPair): string | readonly [] =>
  old && column && old.name !== column.name ? old.name.toLowerCase() : [];

/** Sorts columns so that each comes after the one whose name it gets, and computed ones after those that they use. */
const sortSteps = (columns: readonly ColumnPair[]): readonly ColumnStep[] => {
  const isComputed = (pair: ColumnPair): boolean => getExpression(pair.new) !== '';
  const sorted = [...without(columns, isComputed), ...columns.filter(isComputed)];
  return sortByNames(sorted, nameColumns, []).flatMap(({ item, interimName }) => {
    if (interimName === undefined && isSame(item)) return [];
    if (!item.old || interimName === undefined) return { pair: item };
    const old = { ...item.old, name: interimName };
    return { pair: { ...item, old }, detour: { old: item.old, new: old } };
  });
};

const isSame = ({ old, typed, renamed, new: column }: ColumnPair): boolean =>
  !typed && old?.name === column?.name && isEqual(renamed, column);

/** The columns that the table has afterwards. Those that are only deactivated stay. */
export const listColumnsAfter = ({ pairs }: ColumnPlan): readonly Column[] =>
  pairs.flatMap(({ old, new: column }) => {
    if (!column || isActive(column)) return column ?? [];
    return old && isActive(old) ? { ...old, name: column.name } : [];
  });
