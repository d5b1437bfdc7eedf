import type { Id } from '../../../../../model/ids.ts';
import { isBlank } from '../../../../../model/objects.ts';
import type { Versions } from '../../../../delta/delta.ts';
import { withoutSpelling } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import type { ColumnDifference, DdlJob } from '../../provider.ts';
import type { Column, Table } from '../../sqlObjects.ts';
import { trimmedText } from '../../values.ts';
import { holdsLess } from '../../../../../modelling/columnTypes/narrowing.ts';

/** The old and the new version of a column. A new column has no old version, and a dropped one no new version. */
export interface ColumnPair extends Partial<Versions<Column>> {
  /** The old column with its user-defined type, which is replaced by the plain one while the type is created again. */
  readonly typed?: Column | undefined;
  /** The old column under its new name. */
  readonly renamed?: Column | undefined;
}

/** A table that both models have. */
export interface TableStates {
  /** As the database has it. Its schema has the new name already. */
  readonly existing: Table;
  /** The same with the new names of the table and its columns. */
  readonly renamed: Table;
  /** As it is to be. */
  readonly table: Table;
}

export const pairColumns = ({ existing, renamed, table }: TableStates): readonly ColumnPair[] => {
  const places = new Map(existing.columns.map(({ properties }, place) => [properties.id, place]));
  const kept = new Set(table.columns.map(({ properties }) => properties.id));
  return [
    ...existing.columns.flatMap((old) => (kept.has(old.properties.id) ? [] : { old })),
    ...table.columns.map((column) => {
      const place = places.get(column.properties.id);
      return place === undefined
        ? { new: column }
        : { old: existing.columns[place], renamed: renamed.columns[place], new: column };
    }),
  ];
};

export const withoutType = (pair: ColumnPair, remadeTypes: ReadonlySet<Id>): ColumnPair => {
  const { old, renamed } = pair;
  if (!old?.userType || !remadeTypes.has(old.userType.properties.id)) return pair;
  return {
    ...pair,
    typed: old,
    old: { ...old, userType: undefined },
    ...(renamed && { renamed: { ...renamed, userType: undefined } }),
  };
};

/** In small letters. */
export const nameColumns = ({ old, new: column }: ColumnPair): Partial<Versions<string>> => ({
  ...(old && { old: old.name.toLowerCase() }),
  ...(column && { new: column.name.toLowerCase() }),
});

/** Whether existing rows need a value for the column. */
export const needsValues = ({ old, new: column }: ColumnPair, { canNumberRows }: DdlJob['provider']): boolean => {
  if (!column || !isActive(column) || getExpression(column)) return false;
  if (old && isActive(old)) return column.isRequired && !old.isRequired;
  if (numbersRows(column)) return !canNumberRows;
  return column.isRequired && !column.isFilled && isBlank(column.properties.default);
};

/** Whether a new column needs values that only a person can enter. Until then, it has none. */
export const needsFilling = (pair: ColumnPair, provider: DdlJob['provider']): boolean =>
  !pair.old && pair.new !== undefined && !numbersRows(pair.new) && needsValues(pair, provider);

/** Whether the rows that there are have the same value in a new column, or none. */
export const repeatsValue = ({ old, new: column }: ColumnPair, { getDefault }: DdlJob['provider']): boolean => {
  if (old || !column || getExpression(column) || numbersRows(column) || column.isFilled) return false;
  return !column.isRequired || !ownValue.test(getDefault(column));
};

/** Defaults that are another value in each row. */
const ownValue = /\b(?:NEWID|NEWSEQUENTIALID|NEXT VALUE FOR)\b/i;

/** Whether the new type holds less. A user-defined type holds the same as the type that it is made from. */
export const isNarrowed = ({ provider }: DdlJob, { renamed, new: column }: ColumnPair, table: Table): boolean => {
  if (!renamed || !column || ![renamed, column].every(isActive) || isComputedAnew(renamed, column)) return false;
  const [old, plain] = [renamed, column].map((each) => ({ ...each, userType: undefined })) as [Column, Column];
  const { types } = provider.hydrateAlterColumn({ old, new: plain }, table);
  return !getExpression(column) && holdsLess(types, provider.plainLength);
};

/** Whether a statement gives the column its new type: some databases leave that of an existing one to a person. */
export const changesType = ({ provider }: DdlJob, difference: ColumnDifference, table: Table): boolean => {
  const { old, new: column, types, defaults } = difference;
  if (types.old === types.new) return false;
  const onlyType = {
    ...difference,
    new: { ...column, isRequired: old.isRequired },
    defaults: { old: defaults.old, new: defaults.old },
    isRenamed: false,
    isDescribedAnew: false,
  };
  return provider.alterColumn(onlyType, table).some(isActive);
};

/** Whether entered values are replaced by computed ones, or computed values are lost in a column that becomes empty. */
export const losesValues = ({ old, renamed, new: column }: ColumnPair): boolean =>
  [old, column].every((each) => each && isActive(each)) &&
  renamed !== undefined &&
  column !== undefined &&
  isComputedAnew(renamed, column) &&
  !(getExpression(renamed) && getExpression(column));

/** Whether it is no longer computed, so that its values can stay. */
export const isToBeStored = ({ old, new: column }: ColumnPair): boolean =>
  [old, column].every((each) => each && isActive(each)) &&
  getExpression(old) !== '' &&
  getExpression(column) === '' &&
  !(column && numbersRows(column));

export const numbersRows = ({ properties }: Column): boolean =>
  ![properties.identity, properties.autoincrement].every(isBlank);

export const isComputedAnew = (old: Column, column: Column): boolean =>
  withoutSpelling(getExpression(old)) !== withoutSpelling(getExpression(column));

/** The expression that the column is computed from. */
export const getExpression = (column: Column | undefined): string => trimmedText(column?.properties.expression);
