/*
 * Turns parsed CREATE VIEW and CREATE MATERIALIZED VIEW statements of Oracle into addView
 * commands, one for each statement. Both kinds have the same outer fields and differ in the nested
 * data, where materialized marks the second kind. No columns are derived from the query:
 * viewContent has no rows, and the query is kept as text.
 */
import type {
  Create_duality_viewContext,
  Create_materialized_viewContext,
  Create_viewContext,
  Sharing_clauseContext,
  View_optionsContext,
} from '../../../build/parsers/oracle/OracleParser.js';
import type { DdlCommand } from '../commands.ts';
import { getOriginalText } from '../tokens.ts';
import { readKeyword, readName, readObjectName, readWords, type ScriptSettings } from './names.ts';

export const readView = (node: Create_viewContext, settings: ScriptSettings): readonly DdlCommand[] => {
  // Read once and used twice, as asSelect and as selectStatement, so that both hold the same text.
  const asSelect = getOriginalText(node.select_only_statement_end());
  return [
    {
      type: 'addView',
      data: {
        ...readObjectName(node.tableview_name(), settings),
        asSelect,
        aliases: readAliases(node.view_options()),
        viewContent: { rows: [] },
        data: {
          ifNotExist: node.if_not_exists() !== null,
          or_replace: node.REPLACE() !== null,
          force: readForce(node),
          editionable: readKeyword(node.EDITIONABLE(), node.NONEDITIONABLE()),
          editioning: readKeyword(node.EDITIONING()),
          viewProperties: getOriginalText(node.view_properties()),
          selectStatement: asSelect,
          sharing: readSharing(node.sharing_clause()),
        },
      },
    },
  ];
};

export const readMaterializedView = (
  node: Create_materialized_viewContext,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const asSelect = getOriginalText(node.select_only_statement_end());
  // The properties stay in the order of the script and are joined by blanks below. Without any,
  // mviewProperties is an empty string.
  const properties = node.materialized_view_properties().map((property) => getOriginalText(property));
  return [
    {
      type: 'addView',
      data: {
        ...readObjectName(node.tableview_name(), settings),
        asSelect,
        aliases: [],
        viewContent: { rows: [] },
        data: { selectStatement: asSelect, mviewProperties: properties.join(' '), materialized: true },
      },
    },
  ];
};

/** `force`, `no force`, or nothing. */
export const readForce = (node: Create_viewContext | Create_duality_viewContext): string =>
  [readKeyword(node.NO()), readKeyword(node.FORCE())].join(' ').trim();

/** `METADATA` is "metadata". */
export const readSharing = (node: Sharing_clauseContext | null): string =>
  readWords(node).replace('SHARING = ', '').toLowerCase();

/**
 * Without view options or a list of aliases, the result is an empty list. An entry for which
 * readName finds no name is left out too, so positions here needn't match those in the script.
 */
const readAliases = (node: View_optionsContext | null): readonly string[] =>
  node
    ?.view_alias_constraints()
    ?.view_alias_constraint()
    .flatMap((alias) => readName(alias.table_alias()) || []) ?? [];
