import type {
  Add_clauseContext,
  Alter_tableContext,
  Modify_col_propertiesContext,
  Table_clauseContext,
} from '../../../../build/parsers/oracle/OracleParser.js';
import { type DdlCommand, type InTable, relate } from '../../commands/commands.ts';
import { readColumnConstraints } from '../oracleAndDb2/constraints.ts';
import { readColumnName, readColumnNames, readObjectName } from '../oracleAndDb2/names.ts';
import { readTableElements } from '../oracleAndDb2/tables.ts';
import { readDroppedConstraint } from '../plainStatements.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readColumn, readDefault } from './columns.ts';
import { convertRowTypesToQuorvelanSupported, readDatatype } from './types.ts';

export const readAlterTable = (node: Alter_tableContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name: tableName } = readObjectName(node.tableview_name(), settings);
  const table = { schemaName, tableName };
  const newName = node.alter_table_properties()?.tableview_name();
  if (newName) return [{ type: 'renameTable', ...table, newName: readObjectName(newName, settings).name }];
  return node
    .table_clause()
    .flatMap((clause) => readDroppedConstraint(clause, table) ?? readTableClause(clause, table));
};

const readTableClause = (node: Table_clauseContext, table: InTable): readonly DdlCommand[] => {
  const addition = node.add_clause();
  if (addition) return readAddition(addition, table);
  const dropped = node.drop_column_clause();
  const column = dropped?.column_name();
  const columns = column ? [readColumnName(column)] : readColumnNames(dropped?.paren_column_list());
  return [
    ...columns.map((columnName): DdlCommand => ({ type: 'removeColumn', ...table, columnName })),
    ...(node.modify_column_clauses()?.modify_col_properties() ?? []).flatMap((change) => readChange(change, table)),
  ];
};

/** Dumps and the schemas of Oracle's own samples add all their keys in this way. */
const readAddition = (node: Add_clauseContext, table: InTable): readonly DdlCommand[] => {
  const settings = { currentSchema: table.schemaName };
  const elements = readTableElements(node.relational_property(), settings, { readColumn });
  const { columns, constraints, foreignKeys } = elements;
  return [
    ...columns.map(({ row }): DdlCommand => ({ type: 'addColumn', ...table, data: row })),
    ...constraints.map((data): DdlCommand => ({ type: 'addTableConstraint', ...table, data })),
    ...foreignKeys.map((foreignKey) => relate(table, foreignKey)),
  ];
};

/** Only what is written changes: a column that gets another type keeps its default. */
const readChange = (node: Modify_col_propertiesContext, table: InTable): readonly DdlCommand[] => {
  const columnName = readColumnName(node.column_name());
  const datatype = node.datatype();
  const { properties, references, checks } = readColumnConstraints(node.inline_constraint(), {
    currentSchema: table.schemaName,
  });
  const data = {
    ...(datatype && convertRowTypesToQuorvelanSupported(readDatatype(datatype))),
    ...readDefault(node.default_clause()),
    ...properties,
  };
  return [
    { type: 'modifyColumn', ...table, columnName, data },
    ...checks.map((check): DdlCommand => ({
      type: 'addTableConstraint',
      ...table,
      data: { kind: 'chkConstr', data: check },
    })),
    ...references.map((reference) => relate(table, { ...reference, childFields: [columnName] })),
  ];
};
