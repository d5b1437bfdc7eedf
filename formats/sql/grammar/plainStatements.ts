import type { ParserRuleContext } from 'antlr4ng';
import type { DdlCommand, InTable } from '../commands/commands.ts';
import { getNameByNamePath, removeQuotes, splitNamePath } from './names.ts';
import type { ScriptSettings } from './readNode.ts';
import { getTokenTexts } from './tokens.ts';

// Statements that all grammars write alike. Their words are enough, so they are read without a tree.

/** `DROP TABLE IF EXISTS a, s.b CASCADE`, and the same for views, indexes and types. */
export const readDrop = (node: ParserRuleContext, settings: ScriptSettings): readonly DdlCommand[] | undefined => {
  if (!beginsWith(node, 'DROP')) return undefined;
  const words = readWords(node);
  const [, trigger, owner] = droppedTrigger.exec(words) ?? [];
  if (trigger && owner) {
    const { schemaName, name } = readPath(owner, settings);
    return [{ type: 'removeTrigger', schemaName, tableName: name, name: removeQuotes(trigger) }];
  }
  const [, kind = '', list] =
    /^DROP (?:MATERIALIZED |FOREIGN )?(TABLE|VIEW|INDEX|TYPE|DOMAIN) (?:CONCURRENTLY )?(?:IF EXISTS )?(.*)/is.exec(
      words,
    ) ?? [];
  return list?.match(/(?<=^| , )(?:"[^"]*"|[^ "])+/g)?.map((path) => {
    const { schemaName, name } = readPath(path, settings);
    if (/^(?:type|domain)$/i.test(kind)) return { type: 'removeUserDefinedType', schemaName, name };
    return /^index$/i.test(kind)
      ? { type: 'removeIndex', schemaName, name }
      : { type: 'removeTableOrView', schemaName, tableName: name };
  });
};

/**
 * Oracle's `RENAME a TO b`, Db2's `RENAME TABLE s.a TO b` and `RENAME INDEX`, and renames by ALTER of everything but
 * tables.
 */
export const readRename = (node: ParserRuleContext, settings: ScriptSettings): readonly DdlCommand[] | undefined => {
  if (!beginsWith(node, 'RENAME') && !beginsWith(node, 'ALTER')) return undefined;
  const { kind = '', path, constraint, newName } = renaming.exec(readWords(node))?.groups ?? {};
  // Each grammar has its own way to rename a table by ALTER.
  if (!path || !newName || (/^alter table/i.test(kind) && !constraint)) return undefined;
  const { schemaName, name } = readPath(path, settings);
  const table = { schemaName, tableName: name };
  const news = { newName: removeQuotes(newName) };
  if (constraint) return [{ type: 'renameConstraint', ...table, name: removeQuotes(constraint), ...news }];
  return /index/i.test(kind)
    ? [{ type: 'renameIndex', schemaName, name, ...news }]
    : [{ type: 'renameTable', ...table, ...news }];
};

const quotedOrPlain = String.raw`(?:"[^"]*"|[^" ])+`;
const droppedTrigger = new RegExp(
  String.raw`^DROP TRIGGER (?:IF EXISTS )?(${quotedOrPlain}) ON (${quotedOrPlain})`,
  'i',
);
const renaming = new RegExp(
  String.raw`^(?<kind>RENAME(?: TABLE| INDEX)?|ALTER (?:TABLE|INDEX)(?: IF EXISTS)?(?: ONLY)?) (?<path>${quotedOrPlain})` +
    String.raw`(?: RENAME(?: CONSTRAINT (?<constraint>${quotedOrPlain}))?)? TO (?<newName>${quotedOrPlain})`,
  'i',
);

const readWords = (node: ParserRuleContext): string => getTokenTexts(node).join(' ').replaceAll(' . ', '.');

const readPath = (path: string, { currentSchema }: ScriptSettings) => {
  const { parentName: schemaName, name } = getNameByNamePath(splitNamePath(path), currentSchema);
  return { schemaName, name };
};

/** A clause of ALTER TABLE that drops a constraint. */
export const readDroppedConstraint = (clause: ParserRuleContext, table: InTable): readonly DdlCommand[] | undefined => {
  if (!beginsWith(clause, 'DROP')) return undefined;
  const words = getTokenTexts(clause).join(' ');
  if (/^DROP PRIMARY KEY/i.test(words)) return [{ type: 'removePrimaryKey', ...table }];
  const [, columns] = /^DROP UNIQUE \( (.*?) \)/i.exec(words) ?? [];
  if (columns) return [{ type: 'removeUniqueKey', ...table, columns: columns.split(' , ').map(removeQuotes) }];
  const [, name] = /^DROP (?:CONSTRAINT|FOREIGN KEY|CHECK|UNIQUE) (?:IF EXISTS )?("[^"]*"|\S+)/i.exec(words) ?? [];
  return name ? [{ type: 'removeConstraint', ...table, name: removeQuotes(name) }] : undefined;
};

/**
 * The schemas in which names without one are looked for from here on: `SET search_path = sales, public`, `SET SCHEMA
 * sales`, `ALTER SESSION SET CURRENT_SCHEMA = sales`, `SELECT set_config('search_path', 'sales', false)`. Empty if the statement leads back to the default.
 */
export const readSearchPath = (node: ParserRuleContext): readonly string[] | undefined => {
  if (!['SET', 'ALTER', 'RESET', 'SELECT'].some((word) => beginsWith(node, word))) return undefined;
  const words = getTokenTexts(node).join(' ');
  if (/^RESET (?:search_path|ALL)\b/i.test(words)) return [];
  const [, list = calledSetting.exec(words)?.[1]] = setting.exec(words) ?? [];
  return list
    ?.split(/ ?, ?/)
    .filter((name) => name && !/^"?\$user"?$|^(?:default|(?:(?:current|session|system)_)?user|pg_catalog)$/i.test(name))
    .map(removeQuotes);
};

const setting = new RegExp(
  String.raw`^(?:ALTER SESSION )?SET (?:LOCAL |SESSION )?(?:search_path|current_schema|(?:CURRENT )?SCHEMA|CURRENT SQLID) ` +
    String.raw`(?:(?:=|TO) )?((?:"[^"]+"|'[^']*'|\$?\w+)(?: , (?:"[^"]+"|'[^']*'|\$?\w+))*)(?: ;)?$`,
  'i',
);

const calledSetting = /^SELECT (?:pg_catalog \. )?set_config \( 'search_path' , '([^']*)'/i;

const beginsWith = ({ start }: ParserRuleContext, word: string): boolean => start?.text?.toUpperCase() === word;
