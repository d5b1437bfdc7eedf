import { findNames } from '../expressions.ts';
import { isActive } from '../lists.ts';
import type { DdlJob } from '../provider.ts';
import type { Table } from '../sqlObjects.ts';
import { type ColumnPair, getExpression, isComputedAnew } from './columnPairs.ts';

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

/** Whether the type of a column changes, or whether it may be empty. */
export const isRemade = (job: DdlJob, pair: ColumnPair, table: Table): boolean => {
  const { old, typed, renamed, new: column } = pair;
  if (!old || !renamed || !column) return false;

  const { types, defaults } = job.provider.hydrateAlterColumn({ old: renamed, new: column }, table);
  const isFilledAnew = job.provider.holdsColumns === 'always' && defaults.old !== defaults.new;
  const isSame = !typed && types.old === types.new && old.isRequired === column.isRequired && !isFilledAnew;
  if (isSame && !isComputedAnew(renamed, column)) return false;
  return typed !== undefined || !isActive(old) || !isActive(column) || isReshaped(job, pair, table);
};

/**
 * Whether a text only gets longer. Indexes and unique keys can stay then. Rebuilding them would lock a large table for
 * long.
 */
export const isLengthened = (job: DdlJob, { old, typed, renamed, new: column }: ColumnPair, table: Table): boolean => {
  if (job.provider.holdsColumns === 'always') return false;
  if (!old || typed || !renamed || !column || old.isRequired !== column.isRequired) return false;
  const { types } = job.provider.hydrateAlterColumn({ old: renamed, new: column }, table);
  const [before, now] = [types.old, types.new].map((type) => /^(N?VARCHAR|VARBINARY)\((\d+)\)$/.exec(type));
  return before?.[1] !== undefined && before[1] === now?.[1] && Number(before[2]) < Number(now[2]);
};

/** Whether the column goes, gets another type, or is replaced by another one. */
export const changesShape = (job: DdlJob, pair: ColumnPair, table: Table): boolean => {
  const { old, renamed, typed, new: column } = pair;
  if (!old || !renamed || !column) return old !== undefined;
  if (!isActive(old) || !isActive(column)) return false;
  return typed !== undefined || isReshaped(job, pair, table);
};

/** Whether the column really changes: some databases leave the types of existing ones alone. */
const isReshaped = ({ provider }: DdlJob, { renamed, new: column }: ColumnPair, table: Table): boolean => {
  if (!renamed || !column || isComputedAnew(renamed, column)) return true;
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
  return provider.alterColumn(onlyShape, table).some(isActive);
};
