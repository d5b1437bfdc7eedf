import type { DdlCommand } from '../../commands/commands.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getOriginalText } from '../tokens.ts';
import { readKeyword, readName, readObjectName, readWords } from './names.ts';
import type { SharedNode } from './sharedNode.ts';

export const readView = (node: SharedNode<'Create_view'>, settings: ScriptSettings): readonly DdlCommand[] => {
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
  node: SharedNode<'Create_materialized_view'>,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const asSelect = getOriginalText(node.select_only_statement_end());
  const properties = [node.materialized_view_properties()].flat().map((property) => getOriginalText(property));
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
export const readForce = (node: SharedNode<'Create_view'> | SharedNode<'Create_duality_view'>): string =>
  [readKeyword(node.NO()), readKeyword(node.FORCE())].join(' ').trim();

/** `METADATA` is "metadata". */
export const readSharing = (node: SharedNode<'Sharing_clause'> | null): string =>
  readWords(node).replace('SHARING = ', '').toLowerCase();

const readAliases = (node: SharedNode<'View_options'> | null): readonly string[] =>
  node
    ?.view_alias_constraints()
    ?.view_alias_constraint()
    .flatMap((alias) => readName(alias.table_alias()) || []) ?? [];
