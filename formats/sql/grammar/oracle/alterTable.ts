import type {
  Alter_tableContext,
  Modify_col_propertiesContext,
  Table_clauseContext,
} from '../../../../build/parsers/oracle/OracleParser.js';
import { type DdlCommand, type InTable, relate } from '../../commands/commands.ts';
import { readTableClause } from '../oracleAndDb2/alterTable.ts';
import { readColumnConstraints } from '../oracleAndDb2/constraints.ts';
import { readColumnName, readObjectName } from '../oracleAndDb2/names.ts';
import { readActionNodes, type ScriptSettings } from '../readNode.ts';
import { readColumn, readDefault } from './columns.ts';
import { convertRowTypesToQuorvelanSupported, readDatatype } from './types.ts';

export const readAlterTable = (node: Alter_tableContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name: tableName } = readObjectName(node.tableview_name(), settings);
  const table = { schemaName, tableName };
  const newName = node.alter_table_properties()?.tableview_name();
  if (newName) return [{ type: 'renameTable', ...table, newName: readObjectName(newName, settings).name }];
  const readClause = (clause: Table_clauseContext) => [
    ...readTableClause(clause, table, { readColumn }),
    ...(clause.modify_column_clauses()?.modify_col_properties() ?? []).flatMap((change) => readChange(change, table)),
  ];
  return readActionNodes(node.table_clause(), readClause, settings);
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
