import type { ParserRuleContext } from 'antlr4ng';
import type { DdlCommand, InTable } from '../commands/commands.ts';
import { getNameByNamePath, removeQuotes, splitNamePath } from './names.ts';
import type { ScriptSettings } from './readNode.ts';
import { getTokenTexts } from './tokens.ts';

// Statements that all grammars write alike, and whose words say all: they are read without a tree.

/** `DROP TABLE IF EXISTS a, s.b CASCADE`, and the same for views. */
export const readDrop = (node: ParserRuleContext, settings: ScriptSettings): readonly DdlCommand[] | undefined => {
  if (!beginsWith(node, 'DROP')) return undefined;
  const [, list] =
    /^DROP (?:MATERIALIZED )?(?:TABLE|VIEW) (?:IF EXISTS )?(.*)/is.exec(getTokenTexts(node).join(' ')) ?? [];
  return list
    ?.replaceAll(' . ', '.')
    .match(/(?<=^| , )(?:"[^"]*"|[^ "])+/g)
    ?.map((path) => {
      const { parentName: schemaName, name: tableName } = getNameByNamePath(
        splitNamePath(path),
        settings.currentSchema,
      );
      return { type: 'removeTableOrView', schemaName, tableName };
    });
};

/** Oracle's `RENAME a TO b`, Db2's `RENAME TABLE s.a TO b`. */
export const readRename = (node: ParserRuleContext, settings: ScriptSettings): readonly DdlCommand[] | undefined => {
  if (!beginsWith(node, 'RENAME')) return undefined;
  const names = /^RENAME (?:TABLE )?((?:"[^"]*"|[^" ])+) TO ("[^"]*"|\S+)/i;
  const [, path, newName] = names.exec(getTokenTexts(node).join(' ').replaceAll(' . ', '.')) ?? [];
  if (!path || !newName) return undefined;
  const { parentName: schemaName, name: tableName } = getNameByNamePath(splitNamePath(path), settings.currentSchema);
  return [{ type: 'renameTable', schemaName, tableName, newName: removeQuotes(newName) }];
};

/** A clause of ALTER TABLE that drops a constraint. */
export const readDroppedConstraint = (clause: ParserRuleContext, table: InTable): readonly DdlCommand[] | undefined => {
  if (!beginsWith(clause, 'DROP')) return undefined;
  const words = getTokenTexts(clause).join(' ');
  if (/^DROP PRIMARY KEY/i.test(words)) return [{ type: 'removePrimaryKey', ...table }];
  const [, name] = /^DROP (?:CONSTRAINT|FOREIGN KEY|CHECK) (?:IF EXISTS )?("[^"]*"|\S+)/i.exec(words) ?? [];
  return name ? [{ type: 'removeConstraint', ...table, name: removeQuotes(name) }] : undefined;
};

/** `SET search_path = sales, public` and `ALTER SESSION SET CURRENT_SCHEMA = sales`. */
export const readCurrentSchema = (node: ParserRuleContext): string | undefined => {
  if (!beginsWith(node, 'SET') && !beginsWith(node, 'ALTER')) return undefined;
  const setting =
    /^(?:ALTER SESSION )?SET (?:search_path|current_schema) (?:=|TO) (?!DEFAULT$)("[^"$]+"|'[^',$]+'|\w+)/i;
  const [, name] = setting.exec(getTokenTexts(node).join(' ')) ?? [];
  return name && removeQuotes(name);
};

const beginsWith = ({ start }: ParserRuleContext, word: string): boolean => start?.text?.toUpperCase() === word;
