import { findNames } from '../expressions.ts';
import { isActive } from '../lists.ts';
import type { DdlJob } from '../provider.ts';
import type { Table } from '../sqlObjects.ts';
import { type ColumnPair, getExpression, isComputedAnew, isNarrowed, losesValues } from './columnPairs.ts';
import { joinObstacles, type Obstacle } from './obstacles.ts';

// The reasons why keys, views or computed columns that use a column have to be removed for a while.

/**
 * Dropped columns by their old names in small letters. Computed values are no loss, so such columns don't wait for a
 * person.
 */
export const findLost = (pairs: readonly ColumnPair[]): ReadonlyMap<string, Obstacle> =>
  new Map(
    pairs.flatMap(({ old, new: column }) =>
      old && !column && isActive(old)
        ? [[old.name.toLowerCase(), getExpression(old) ? 'change' : 'deletion'] as const]
        : [],
    ),
  );

/** Computed columns that use others, which can't change meanwhile. Dropping and adding them again loses no values. */
export const findComputedAbove = (
  pairs: readonly ColumnPair[],
  remade: ReadonlyMap<string, Obstacle>,
): readonly (readonly [ColumnPair, Obstacle])[] => {
  const lost = findLost(pairs);
  const changing = new Map(
    pairs.flatMap(({ old, new: column }) => {
      const name = old?.name.toLowerCase() ?? '';
      const isRenamed = old && column && old.name !== column.name;
      const obstacle = isRenamed ? 'change' : column ? remade.get(column.name.toLowerCase()) : lost.get(name);
      return old && obstacle ? [[name, obstacle] as const] : [];
    }),
  );
  return pairs.flatMap((pair) => {
    const { old, new: column } = pair;
    if (!old || !isActive(old) || !getExpression(old)) return [];
    const own = column ? remade.get(column.name.toLowerCase()) : undefined;
    const obstacle = joinObstacles([...findNames(getExpression(old))].map((name) => changing.get(name.toLowerCase())));
    return obstacle ? [[pair, column ? (joinObstacles([own, obstacle]) ?? obstacle) : 'change'] as const] : [];
  });
};

/** Columns whose type changes, or whether they may be empty. */
export const findRemade = (job: DdlJob, pair: ColumnPair, table: Table): readonly (readonly [string, Obstacle])[] => {
  const { old, typed, renamed, new: column } = pair;
  if (!old || !renamed || !column) return [];

  const { types, defaults } = job.provider.hydrateAlterColumn({ old: renamed, new: column }, table);
  const isFilledAnew = job.provider.holdsColumns === 'always' && defaults.old !== defaults.new;
  const isSame = !typed && types.old === types.new && old.isRequired === column.isRequired && !isFilledAnew;
  if (isSame && !isComputedAnew(renamed, column)) return [];
  if (!typed && isActive(old) && isActive(column) && !isReshaped(job, pair, table)) return [];
  const waits = !typed && (isNarrowed(job, pair, table) || losesValues(pair));
  return [[column.name.toLowerCase(), waits ? 'deletion' : 'change']];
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

/** Set if the column gets another type, or is replaced by another one. */
export const findObstacle = (job: DdlJob, pair: ColumnPair, table: Table): Obstacle | undefined => {
  const { old, renamed, typed, new: column } = pair;
  if (!old || !renamed || !column) return old && 'deletion';
  if (!isActive(old) || !isActive(column)) return undefined;
  if (isComputedAnew(renamed, column)) return 'change';
  if (!typed && !isReshaped(job, pair, table)) return undefined;
  return !typed && isNarrowed(job, pair, table) ? 'deletion' : 'change';
};

/** Whether the column really changes: some databases leave the types of existing ones alone. */
const isReshaped = ({ provider }: DdlJob, { renamed, new: column }: ColumnPair, table: Table): boolean => {
  if (!renamed || !column || isComputedAnew(renamed, column)) return true;
  const { types, defaults } = provider.hydrateAlterColumn({ old: renamed, new: column }, table);
  const onlyShape = {
    old: { ...column, isRequired: renamed.isRequired },
    new: column,
    types,
    defaults: provider.holdsColumns === 'always' ? defaults : { old: defaults.new, new: defaults.new },
    isRenamed: false,
    isDescribedAnew: false,
  };
  return provider.alterColumn(onlyShape, table).some(isActive);
};
