/*
 * Turns parsed ALTER statements into the commands that change a model: the subcommands of ALTER
 * TABLE, renames, and moves to another schema. For ALTER TABLE the table's name is resolved once,
 * and each subcommand is then read against it and may give no command, one or several. Column
 * definitions, constraints, types and identities are read by the neighbouring modules, and the
 * results are wrapped in commands here. A statement without a counterpart among the commands gives
 * an empty list instead of an error.
 */
import type {
  AlterobjectschemastmtContext,
  Alter_column_commandContext,
  Alter_table_commandContext,
  Alter_table_stmtContext,
  Rename_stmtContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import { relate, type DdlCommand, type InTable, type TableConstraint } from '../../commands/commands.ts';
import { readDefault, removeQuotes } from '../names.ts';
import { readDroppedConstraint } from '../plainStatements.ts';
import { readActionNodes, type ScriptSettings } from '../readNode.ts';
import { getNodeText, getOriginalText, getValueText } from '../tokens.ts';
import { readColumn } from './columns.ts';
import { readForeignKey, readTableConstraint } from './constraints.ts';
import { readName, readObjectName, readTableName } from './names.ts';
import { readIdentity } from './sequences.ts';
import { describePartition } from './tables.ts';
import { convertRowTypesToQuorvelanSupported, readType } from './types.ts';

export const readAlterTable = (node: Alter_table_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const relation = node.relation_expr();
  if (!relation) return [];
  const { schemaName, name } = readTableName(relation, settings);
  const partition = node.partition_cmd();
  // Attaching changes the child, not the table that the statement names: `ALTER TABLE p ATTACH
  // PARTITION c FOR VALUES IN (1)` updates c, and p goes into its data along with the bounds as
  // they were written.
  if (partition?.ATTACH()) {
    const child = readObjectName(partition.qualified_name(), settings);
    const data = describePartition({ schemaName, name }, getOriginalText(partition.partitionboundspec()));
    return [{ type: 'updateTable', schemaName: child.schemaName, tableName: child.name, data }];
  }
  const commands = node.alter_table_commands()?.alter_table_command() ?? [];
  const altered = { table: { schemaName, tableName: name }, settings };
  return readActionNodes(commands, (command) => readTableCommand(command, altered), settings);
};

/**
 * What a subcommand needs besides its own node. It is the same for the whole statement.
 */
interface Altered {
  readonly table: InTable;
  readonly settings: ScriptSettings;
}

/** Dumps add all keys in this way, and the defaults that come from sequences. */
const readTableCommand = (node: Alter_table_commandContext, altered: Altered): readonly DdlCommand[] => {
  const { table, settings } = altered;
  const dropped = readDroppedConstraint(node, table);
  // Even an empty list ends the reading here; only undefined passes the node on to the other
  // forms.
  if (dropped) return dropped;
  const constraint = node.table_constraint();
  if (constraint) {
    // Foreign keys must be tried first: they become relationships, and readTableConstraint gives
    // undefined for them, so they would be lost.
    const foreignKey = readForeignKey(constraint, settings);
    if (foreignKey) return [relate(table, foreignKey)];
    const data = readTableConstraint(constraint);
    return data ? [constrain(table, data)] : [];
  }
  const definition = node.columnDef();
  if (definition) {
    const { row, references, checks } = readColumn(definition, settings);
    // The column comes first, because the checks and relationships after it refer to it. A
    // reference written on a column doesn't list its child fields, so `ADD b int REFERENCES p (x)`
    // gets childFields ['b'] here.
    return [
      { type: 'addColumn', ...table, data: row },
      ...checks.map((data) => constrain(table, { kind: 'chkConstr', data })),
      ...references.map((reference) => relate(table, { ...reference, childFields: [row.name] })),
    ];
  }
  const columnName = readName(node.colid());
  if (!columnName) return [];
  // This is the DROP of the subcommand itself, as in `DROP COLUMN c`. The one in `ALTER c DROP NOT
  // NULL` belongs to the nested node that readColumnCommand reads.
  if (node.DROP()) return [{ type: 'removeColumn', ...table, columnName }];
  const change = node.alter_column_command();
  const data = change && readColumnCommand(change, settings);
  return data ? [{ type: 'modifyColumn', ...table, columnName, data }] : [];
};

const constrain = (table: InTable, data: TableConstraint): DdlCommand => ({
  type: 'addTableConstraint',
  ...table,
  data,
});

const readColumnCommand = (node: Alter_column_commandContext, { appTarget }: ScriptSettings) => {
  const change = node.alter_column_default();
  // Dropping a default gives an object whose default is undefined. The object is still truthy, so
  // the caller makes a modifyColumn command from it.
  if (change) return { default: change.DROP() ? undefined : readDefault(getValueText(change.a_expr())) };
  const type = node.typename();
  if (type) return convertRowTypesToQuorvelanSupported({ row: readType(type), appTarget });
  const identity = node.ADD_P() && node.optparenthesizedseqoptlist();
  if (identity) return { identity: readIdentity(identity) };
  // `SET NOT NULL` gives required true, and `DROP NOT NULL` gives false. Other changes of a column
  // give undefined, and so no command.
  return node.NULL_P() ? { required: node.SET() !== null } : undefined;
};

/** Renames of schemas, tables, their columns, views and types. Other objects keep their names. */
export const readRename = (node: Rename_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const object = node.qualified_name() ?? node.any_name();
  const kind = node.object_type_name();
  // A schema is named by the plain names, not by a qualified one, so this has to come before the
  // test for a missing object. Both names are in the list: `ALTER SCHEMA a RENAME TO "B"` gives a
  // and B.
  if (kind && getNodeText(kind).toUpperCase() === 'SCHEMA') {
    const [name = '', newName = ''] = node.name().map((each) => removeQuotes(getNodeText(each)));
    return [{ type: 'renameSchema', name, newName }];
  }
  // Without the test for CONSTRAINT, `ALTER TABLE t RENAME CONSTRAINT a TO b` would pass for a
  // rename of the table to a.
  if (!object || node.CONSTRAINT()) return [];
  const { schemaName, name } = readObjectName(object, settings);
  // When the object itself is renamed, the first name is the new one. For a column the first is
  // the old name and the second the new one.
  const [first = '', second = ''] = node.name().map((each) => removeQuotes(getNodeText(each)));
  if ((node.TYPE_P() && !node.ATTRIBUTE()) || node.DOMAIN_P()) {
    return [{ type: 'renameUserDefinedType', schemaName, name, newName: first }];
  }
  // Columns have to be handled before tables and views, as those branches take the first name for
  // the new name of the object: `ALTER VIEW v RENAME COLUMN a TO b` would otherwise rename the
  // view to a.
  if (node.opt_column()) {
    return node.TABLE()
      ? [{ type: 'renameColumn', schemaName, tableName: name, columnName: first, newName: second }]
      : [];
  }
  if (node.TABLE()) return [{ type: 'renameTable', schemaName, tableName: name, newName: first }];
  if (node.VIEW()) return [{ type: 'renameView', schemaName, viewName: name, newName: first }];
  return [];
};

/** `ALTER TABLE t SET SCHEMA s`. */
export const readMove = (node: AlterobjectschemastmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const relation = node.TABLE() && node.relation_expr();
  const newSchemaName = readName(node.name(0));
  if (!relation || !newSchemaName) return [];
  const { schemaName, name: tableName } = readTableName(relation, settings);
  // A move is a rename that keeps the table's name and sets newSchemaName.
  return [{ type: 'renameTable', schemaName, tableName, newName: tableName, newSchemaName }];
};
