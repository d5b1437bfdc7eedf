/*
 * Turns the constraints that one ALTER TABLE drops or adds into commands on that table, where
 * foreign keys become relations and the rest table constraints.
 */
import type { Alter_tableContext } from '../../../../build/parsers/db2/Db2Parser.js';
import { type DdlCommand, relate } from '../../commands/commands.ts';
import { readForeignKey, readTableConstraint } from '../oracleAndDb2/constraints.ts';
import { readObjectName } from '../oracleAndDb2/names.ts';
import { readDroppedConstraint } from '../plainStatements.ts';
import type { ScriptSettings } from '../readNode.ts';

/** Dumps add all keys in this way. Other changes are not carried out. */
export const readAlterTable = (node: Alter_tableContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name: tableName } = readObjectName(node.tableview_name(), settings);
  const table = { schemaName, tableName };
  const additions = node.table_clause().flatMap((clause) => clause.add_clause() ?? []);
  // The grammar has two places for a constraint in an addition, and those among the properties
  // come first.
  const constraints = additions.flatMap((addition) => [
    ...addition.relational_property().flatMap((property) => property.out_of_line_constraint() ?? []),
    ...addition.out_of_line_constraint(),
  ]);
  const dropped = node.table_clause().flatMap((clause) => readDroppedConstraint(clause, table) ?? []);
  const added = constraints.flatMap((constraint): readonly DdlCommand[] => {
    // The schema passed on is that of the altered table, not the script's current one.
    const foreignKey = readForeignKey(constraint, { currentSchema: schemaName });
    if (foreignKey) return [relate(table, foreignKey)];
    const data = readTableConstraint(constraint);
    return data ? [{ type: 'addTableConstraint', ...table, data }] : [];
  });
  // Drops precede additions, even if the statement has them the other way round.
  return [...dropped, ...added];
};
