import type { Id } from '../../../../model/ids.ts';
import { isBlank } from '../../../../model/objects.ts';
import type { Versions } from '../../../delta/delta.ts';
import { withoutSpelling } from '../expressions.ts';
import { isActive } from '../lists.ts';
import type { Column, DdlJob, Table } from '../provider.ts';
import { trimmedText } from '../values.ts';
import { holdsLess } from './narrowing.ts';

/** A column as it was and as it is to be. One of them is missing where it comes or goes. */
export interface ColumnPair extends Partial<Versions<Column>> {
  /** The old column with its user-defined type, which is made anew while it does with the plain one. */
  readonly typed?: Column | undefined;
  /** The old column under its new name. */
  readonly renamed?: Column | undefined;
  /** It is computed from a column that only changes once a person asks for that. */
  readonly waits?: boolean;
}

/** The states of a table, each with the columns that it has then. */
interface TableStates {
  readonly standing: Table;
  readonly renamed: Table;
  readonly table: Table;
}

export const pairColumns = ({ standing, renamed, table }: TableStates): readonly ColumnPair[] => {
  const places = new Map(standing.columns.map(({ properties }, place) => [properties.id, place]));
  const kept = new Set(table.columns.map(({ properties }) => properties.id));
  return [
    ...standing.columns.flatMap((old) => (kept.has(old.properties.id) ? [] : { old })),
    ...table.columns.map((column) => {
      const place = places.get(column.properties.id);
      return place === undefined
        ? { new: column }
        : { old: standing.columns[place], renamed: renamed.columns[place], new: column };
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

/** Without a value for it, no row can stay. */
export const needsValues = ({ old, new: column }: ColumnPair, { canNumberRows }: DdlJob['provider']): boolean => {
  if (!column || !isActive(column) || getExpression(column)) return false;
  if (old && isActive(old)) return column.isRequired && !old.isRequired;
  const { identity, autoincrement, default: value } = column.properties as Readonly<Record<string, unknown>>;
  if (![identity, autoincrement].every(isBlank)) return !canNumberRows;
  return column.isRequired && isBlank(value);
};

/** A type of a person's own holds what it is made from. */
export const isNarrowed = ({ provider }: DdlJob, { renamed, new: column }: ColumnPair, table: Table): boolean => {
  if (!renamed || !column || ![renamed, column].every(isActive) || isComputedAnew(renamed, column)) return false;
  const [old, plain] = [renamed, column].map((each) => ({ ...each, userType: undefined })) as [Column, Column];
  return (
    !getExpression(column) &&
    holdsLess(provider.hydrateAlterColumn({ old, new: plain }, table).types, provider.plainLength)
  );
};

/** What people have entered makes way for what is computed, or what was computed for an empty column. */
export const losesValues = ({ old, renamed, new: column }: ColumnPair): boolean =>
  [old, column].every((each) => each && isActive(each)) &&
  renamed !== undefined &&
  column !== undefined &&
  isComputedAnew(renamed, column) &&
  !(getExpression(renamed) && getExpression(column));

export const isComputedAnew = (old: Column, column: Column): boolean =>
  withoutSpelling(getExpression(old)) !== withoutSpelling(getExpression(column));

/** What a column is computed from. */
export const getExpression = (column: Column | undefined): string => trimmedText(column?.properties.expression);
