import { omit, pick } from '../../../../../model/objects.ts';
import { sizeKeys, typeKeys } from '../../../../../model/propertyRoles.ts';
import type { Versions } from '../../../../delta/delta.ts';
import { withoutSpelling } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import { nameFully } from '../../order.ts';
import type { Change, DdlJob } from '../../provider.ts';
import type { Column, Table } from '../../sqlObjects.ts';
import { type ColumnPair, isComputedAnew, isNarrowed } from '../common/columnPairs.ts';
import { leaveOut } from '../../providers/common.ts';
import { asComments } from '../common/steps.ts';

/** Changes or adds a column. By then, its new name is free. */
export const changeColumn = (job: DdlJob, pair: ColumnPair, table: Table): readonly Change[] => {
  const { provider } = job;
  const { old, renamed, new: column } = pair;
  if (!column) return [];
  const alter = (columns: Versions<Column>): readonly Change[] =>
    provider.alterColumn(provider.hydrateAlterColumn(columns, table), table);
  if (!old || !renamed) return provider.addColumn(column, table);
  if (!isActive(old) && isActive(column)) return provider.addMissingColumn(column, table);

  const kept = { ...old, name: column.name };
  // The column is still in the database. Only a person may decide to drop it.
  if (isActive(old) && !isActive(column)) {
    return [...alter({ old, new: kept }), ...asComments(job, provider.dropColumn(kept, table))];
  }
  if (isComputedAnew(renamed, column))
    return [...provider.dropColumn(old, table), ...provider.addColumn(column, table)];

  const changes = isNarrowed(job, pair, table) ? narrow(job, old, column, table) : alter({ old, new: column });
  // What is refused has a comment already.
  const definition = provider.convertColumnDefinition(column, table);
  const isExplained = changes.some((change) => !isActive(change) && change.statement.endsWith(` ${definition}`));
  return isExplained ? changes : [...changes, ...commentOnColumn(job, renamed, column, table)];
};

/** If old values can't be converted to the new type, the column is replaced by a new one without them. */
const narrow = ({ provider }: DdlJob, old: Column, column: Column, table: Table): readonly Change[] => {
  const difference = provider.hydrateAlterColumn({ old, new: column }, table);
  const changes = provider.canConvert(difference.types)
    ? provider.alterColumn(difference, table)
    : [...provider.dropColumn(old, table), ...provider.addColumn(column, table)];
  return [
    ...provider.refuseLostValues({ old, new: column }, table),
    ...changes.map((change) => ({ ...change, isDrop: true, losesData: true })),
  ];
};

/** A comment on properties of an existing column that no statement can change, such as its numbering. */
const commentOnColumn = ({ provider }: DdlJob, old: Column, column: Column, table: Table): readonly Change[] => {
  const changed = [...alterable, ...provider.alterableOptionsOfColumns];
  const fixed = { ...omit(old.properties, changed), ...pick(column.properties, changed) } as Column['properties'];
  const definition = provider.convertColumnDefinition(column, table);
  const existing = provider.convertColumnDefinition({ ...column, properties: fixed }, table);
  if (withoutSpelling(existing) === withoutSpelling(definition)) return [];

  return leaveOut('SCRIPTS___UNALTERABLE_COLUMN', `${nameFully(table)}: ${definition}`);
};

const alterable = [
  ...typeKeys,
  ...sizeKeys,
  ...'default refusal defaultConstraintName required name code description refDescription'.split(' '),
];
