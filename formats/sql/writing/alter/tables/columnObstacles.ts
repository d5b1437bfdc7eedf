import { findNames } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import type { DdlJob } from '../../provider.ts';
import type { Table } from '../../sqlObjects.ts';
import { type ColumnPair, getExpression, isComputedAnew } from '../common/columnPairs.ts';

// The reasons why keys, views or computed columns that use a column have to be removed for a while.

/** Dropped columns by their old names in small letters. */
export const findLost = (pairs: readonly ColumnPair[]): ReadonlySet<string> =>
  new Set(pairs.flatMap(({ old, new: column }) => (old && !column && isActive(old) ? old.name.toLowerCase() : [])));

/** Computed columns that use others, which can't change meanwhile. Dropping and adding them again loses no values. */
export const findComputedAbove = (pairs: readonly ColumnPair[], remade: ReadonlySet<string>): readonly ColumnPair[] => {
  const lost = findLost(pairs);
  const changing = new Set(
    pairs.flatMap(({ old, new: column }) => {
      if (!old) return [];
      const name = old.name.toLowerCase();
      const isRenamed = column !== undefined && old.name !== column.name;
      return isRenamed || (column ? remade.has(column.name.toLowerCase()) : lost.has(name)) ? name : [];
    }),
  );
  return pairs.filter(
    ({ old }) => old && isActive(old) && [...findNames(getExpression(old))].some((name) => changing.has(name)),
  );
};

/**
 * How a column that stays changes, apart from its name and description. Some databases leave the types of existing ones
 * alone. Under a text that only gets longer, indexes and unique keys can stay: rebuilding them would lock a large table
 * for long.
 */
export const findReshaping = (
  { provider }: DdlJob,
  { old, typed, renamed, new: column }: ColumnPair,
  table: Table,
): 'none' | 'longer' | 'after the transaction' | 'other' => {
  if (!old || !renamed || !column || ![old, column].every(isActive)) return 'none';
  if (typed || isComputedAnew(renamed, column)) return 'other';
  const { types, defaults } = provider.hydrateAlterColumn({ old: renamed, new: column }, table);
  const { identity } = renamed.properties;
  const onlyShape = {
    old: { ...column, isRequired: renamed.isRequired, properties: { ...column.properties, identity } },
    new: column,
    types,
    defaults: provider.holdsColumns === 'always' ? defaults : { old: defaults.new, new: defaults.new },
    isRenamed: false,
    isDescribedAnew: false,
  };
  const changes = provider.alterColumn(onlyShape, table).filter(isActive);
  if (changes.length === 0) return 'none';
  if (changes.every(({ runsAlone }) => runsAlone)) return 'after the transaction';
  const [before, now] = [types.old, types.new].map((type) => /^(N?VARCHAR|VARBINARY)\((\d+)\)$/.exec(type));
  const isLonger = before && before[1] === now?.[1] && Number(before[2]) < Number(now?.[2]);
  return isLonger && old.isRequired === column.isRequired && provider.holdsColumns !== 'always' ? 'longer' : 'other';
};
