/*
 * Turns CREATE VIEW and CREATE MATERIALIZED VIEW into the same kind of command, `addView`. The
 * query is taken over as text and not interpreted here. Name, query and column aliases stand on
 * the outer level in both cases, while the clauses peculiar to each form go into the inner `data`,
 * where `materialized` marks the second form.
 */
import type {
  Create_view_stmtContext,
  CreatematviewstmtContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getOriginalText } from '../tokens.ts';
import { readParameters, readWords } from './clauses.ts';
import { readColumnNames, readObjectName } from './names.ts';
import { readAccessMethod, readTablespace } from './tables.ts';

export const readView = (node: Create_view_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const asSelect = getOriginalText(node.select_stmt());
  // The node is used without a null check, so the clause's presence is told by its CHECK keyword.
  // `WITH LOCAL CHECK OPTION` gives the scope LOCAL; without LOCAL or CASCADED the scope stays
  // undefined.
  const check = node.opt_check_option();
  return [
    {
      type: 'addView',
      data: {
        ...readObjectName(node.qualified_name(), settings),
        asSelect,
        aliases: readColumnNames(node.opt_column_list()),
        data: {
          orReplace: node.opt_or_replace().OR() !== null,
          temporary: Boolean(node.TEMP() ?? node.TEMPORARY()),
          recursive: node.RECURSIVE() !== null,
          viewOptions: readParameters(node.opt_reloptions().reloptions()),
          selectStatement: asSelect,
          withCheckOption: check.CHECK() !== null,
          checkTestingScope: (check.CASCADED() ?? check.LOCAL())?.getText().toUpperCase(),
        },
      },
    },
  ];
};

export const readMaterializedView = (
  node: CreatematviewstmtContext,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const asSelect = getOriginalText(node.select_stmt());
  // Name, column list, options and tablespace hang on this inner node; the query, IF NOT EXISTS
  // and WITH DATA on the statement itself.
  const target = node.create_mv_target();
  return [
    {
      type: 'addView',
      data: {
        ...readObjectName(target.qualified_name(), settings),
        asSelect,
        aliases: readColumnNames(target.opt_column_list()),
        data: {
          materialized: true,
          view_tablespace_name: readTablespace(target.opt_tablespace()),
          storage_parameter: readParameters(target.opt_reloptions().reloptions()),
          ifNotExist: node.IF_P() !== null,
          usingMethod: readAccessMethod(target.table_access_method_clause()),
          selectStatement: asSelect,
          withDataOption: readWords(node.opt_with_data()),
        },
      },
    },
  ];
};
