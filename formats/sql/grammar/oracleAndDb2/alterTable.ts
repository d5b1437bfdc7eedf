import { type DdlCommand, type InTable, relate } from '../../commands/commands.ts';
import { readDroppedConstraint } from '../plainStatements.ts';
import { readColumnName, readColumnNames } from './names.ts';
import type { SharedNode } from './sharedNode.ts';
import { type ColumnReader, readTableElements } from './tables.ts';

/**
 * Reads the clauses of ALTER TABLE that add, remove or rename something. Changes to a column itself are read by each
 * dialect.
 */
export const readTableClause = (
  node: SharedNode<'Table_clause'>,
  table: InTable,
  reader: ColumnReader,
): readonly DdlCommand[] => {
  const addition = node.add_clause();
  if (addition) return readAddition(addition, table, reader);
  const constraint = readDroppedConstraint(node, table);
  if (constraint) return constraint;

  const [column, newName] = node.rename_column_clause()?.column_name().map(readColumnName) ?? [];
  if (column && newName) return [{ type: 'renameColumn', ...table, columnName: column, newName }];
  const dropped = node.drop_column_clause();
  const only = dropped?.column_name();
  const columns = only ? [readColumnName(only)] : readColumnNames(dropped?.paren_column_list());
  return columns.map((columnName) => ({ type: 'removeColumn', ...table, columnName }));
};

/** Dumps, and the schemas of Oracle's own samples, add all their keys in this way. */
const readAddition = (node: SharedNode<'Add_clause'>, table: InTable, reader: ColumnReader): readonly DdlCommand[] => {
  const settings = { currentSchema: table.schemaName };
  const { columns, constraints, foreignKeys } = readTableElements(
    { properties: node.relational_property(), constraints: node.out_of_line_constraint() },
    settings,
    reader,
  );
  return [
    ...columns.map(({ row }): DdlCommand => ({ type: 'addColumn', ...table, data: row })),
    ...constraints.map((data): DdlCommand => ({ type: 'addTableConstraint', ...table, data })),
    ...foreignKeys.map((foreignKey) => relate(table, foreignKey)),
  ];
};
