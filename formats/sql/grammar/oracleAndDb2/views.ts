/*
 * Turns CREATE VIEW and CREATE MATERIALIZED VIEW into commands that add a view, with the query
 * kept as its original text. For a plain view, options at the end of that text are cut off unless
 * the target is Oracle or Db2. A check option then becomes properties of the view, while others
 * may become warnings, which come before the view in the result. The query of a materialized view
 * is never split.
 */
import type { DdlCommand } from '../../commands/commands.ts';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { ScriptSettings } from '../readNode.ts';
import { findDialect } from '../../dialectNames.ts';
import { getOriginalText } from '../tokens.ts';
import { readKeyword, readName, readObjectName, readWords } from './names.ts';
import type { SharedNode } from './sharedNode.ts';

export const readView = (node: SharedNode<'Create_view'>, settings: ScriptSettings): readonly DdlCommand[] => {
  const query = getOriginalText(node.select_only_statement_end());
  // Models for these databases have no other place for the options.
  const keepsOptions = /^(?:oracle|db2)$/.test(findDialect(settings.appTarget ?? '')?.key ?? '');
  const { asSelect, check, lost } = keepsOptions ? { asSelect: query, check: {}, lost: [] } : splitOptions(query);
  const name = readObjectName(node.tableview_name(), settings);
  return [
    ...lost.map((option): DdlCommand => ({
      type: 'warn',
      data: { message: `The option ${option} of view "${name.name}" is left out.`, skipped: 'option' },
    })),
    {
      type: 'addView',
      data: {
        ...name,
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
          ...check,
          sharing: readSharing(node.sharing_clause()),
        },
      },
    },
  ];
};

/** Options stand behind the query, whose end the grammar doesn't know. */
const splitOptions = (query: string) => {
  let asSelect = query;
  let check: DdlProperties = {};
  const lost: string[] = [];
  // Each match reaches to the end of the text, so options come off from the last to the first, and
  // the loop ends because the text gets shorter each time. `SELECT a FROM t WITH READ ONLY` leaves
  // `SELECT a FROM t` and puts `WITH READ ONLY` in `lost`.
  for (let found = optionBehindQuery.exec(query); found; found = optionBehindQuery.exec(asSelect)) {
    const { scope, kind = '' } = found.groups ?? {};
    asSelect = asSelect.slice(0, found.index);
    // `WITH LOCAL CHECK OPTION` gives the scope LOCAL; without a scope, that field is absent.
    // `WITH NO ROW MOVEMENT` is cut off without a warning.
    if (/^check/i.test(kind)) {
      check = { withCheckOption: true, ...(scope && { checkTestingScope: scope.toUpperCase() }) };
    } else if (!/^no/i.test(kind)) lost.push(`WITH ${kind.toUpperCase()}`);
  }
  return { asSelect, check, lost };
};

/**
 * The `$` keeps a WITH in the middle of the query from matching. A constraint's name is matched so
 * that it goes away with its option. A `g` flag would break the loop above, since `exec` would go
 * on behind the last match instead of at the start of the shortened text.
 */
const optionBehindQuery =
  /\s+with\s+(?:(?<scope>local|cascaded)\s+)?(?<kind>check\s+option|read\s+only|(?:no\s+)?row\s+movement)(?:\s+constraint\s+(?:"[^"]*"|[\w$#]+))?\s*$/i;

export const readMaterializedView = (
  node: SharedNode<'Create_materialized_view'>,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const asSelect = getOriginalText(node.select_only_statement_end());
  // There may be one node or a list of them, and `flat` makes a list of either.
  const properties = [node.materialized_view_properties()].flat().map((property) => getOriginalText(property));
  return [
    {
      type: 'addView',
      data: {
        ...readObjectName(node.tableview_name(), settings),
        asSelect,
        aliases: node.mv_column().flatMap((column) => readName(column.mv_column_alias()) || []),
        viewContent: { rows: [] },
        data: { selectStatement: asSelect, mviewProperties: properties.join(' '), materialized: true },
      },
    },
  ];
};

/** `force`, `no force`, or nothing. */
export const readForce = (node: SharedNode<'Create_view'> | SharedNode<'Create_duality_view'>): string =>
  [readKeyword(node.NO()), readKeyword(node.FORCE())].join(' ').trim();

/** `METADATA` is "metadata". */
export const readSharing = (node: SharedNode<'Sharing_clause'> | null): string =>
  readWords(node).replace('SHARING = ', '').toLowerCase();

/**
 * Entries without an alias are left out, and a view without such a list gets an empty one.
 */
const readAliases = (node: SharedNode<'View_options'> | null): readonly string[] =>
  node
    ?.view_alias_constraints()
    ?.view_alias_constraint()
    .flatMap((alias) => readName(alias.table_alias()) || []) ?? [];
