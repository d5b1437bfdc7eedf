/*
 * Provides the words that the tokenizer and the parser know. The lookups for SQL come from the
 * generated parser. The commands of SQL*Plus are listed with their shortest form, and each longer
 * form gets an entry of its own: `remark` with 3 gives `rem`, `rema`, `remar` and `remark`. SET is
 * not among them, as the tokenizer tells its statements from its settings by a pattern.
 */
import { OracleParser as P } from '../../../../build/parsers/oracle/OracleParser.js';
import { remark } from '../oracleAndDb2/tokenizer.ts';
import { readVocabulary } from '../oracleAndDb2/vocabulary.ts';

/**
 * All four results must come from the same `P`, because they are used together: the tokenizer
 * assigns types by `keywords` and `symbols`, the statement reader gets `names`, and the parser
 * shows `vocabulary` as its own. With numbers from another parser, tokens would be taken for
 * different ones.
 */
export const { keywords, names, symbols, vocabulary } = readVocabulary(P, {
  notEqual: '~=',
  // Oracle's own list, and two words with which a constraint begins.
  reserved: `all alter and any as asc audit between by check comment connect create current default delete desc distinct
    drop else exclusive exists for from grant group having identified in index insert intersect into is like lock minus
    modify noaudit nocompress not nowait null of offline on online option or order pctfree prior public rename revoke
    row rows select set share start synonym table then to trigger union unique update values view whenever where with
    constraint references`,
});

/** Commands that take the rest of their line, with the number of letters to which they may be shortened. */
const commandsWithLine: readonly (readonly [string, number, number])[] = [
  ['remark', 3, remark],
  ['prompt', 3, P.PROMPT_MESSAGE],
  ['spool', 3, P.SPOOL],
  ['start', 3, P.START_CMD],
  ['@', 1, P.START_CMD],
  ['@@', 2, P.START_CMD],
  ['accept', 3, P.SQL_PLUS_LINE],
  ['!', 1, P.SQL_PLUS_LINE],
  ['break', 3, P.SQL_PLUS_LINE],
  ['btitle', 3, P.SQL_PLUS_LINE],
  ['clear', 2, P.SQL_PLUS_LINE],
  ['column', 3, P.SQL_PLUS_LINE],
  ['compute', 4, P.SQL_PLUS_LINE],
  ['connect', 4, P.SQL_PLUS_LINE],
  ['define', 3, P.SQL_PLUS_LINE],
  ['describe', 4, P.SQL_PLUS_LINE],
  ['disconnect', 4, P.SQL_PLUS_LINE],
  ['execute', 4, P.SQL_PLUS_LINE],
  ['exit', 4, P.SQL_PLUS_LINE],
  ['host', 2, P.SQL_PLUS_LINE],
  ['password', 5, P.SQL_PLUS_LINE],
  ['pause', 3, P.SQL_PLUS_LINE],
  ['print', 3, P.SQL_PLUS_LINE],
  ['quit', 4, P.SQL_PLUS_LINE],
  ['repfooter', 4, P.SQL_PLUS_LINE],
  ['repheader', 4, P.SQL_PLUS_LINE],
  ['show', 3, P.SQL_PLUS_LINE],
  ['shutdown', 8, P.SQL_PLUS_LINE],
  ['startup', 7, P.SQL_PLUS_LINE],
  ['timing', 4, P.SQL_PLUS_LINE],
  ['ttitle', 3, P.SQL_PLUS_LINE],
  ['undefine', 5, P.SQL_PLUS_LINE],
  ['variable', 3, P.SQL_PLUS_LINE],
  ['whenever', 8, P.SQL_PLUS_LINE],
];

/** The commands of SQL*Plus that take a whole line, also as they are shortened. */
export const sqlPlusCommands: ReadonlyMap<string, number> = new Map(
  commandsWithLine.flatMap(([name, enough, type]) =>
    Array.from({ length: name.length - enough + 1 }, (_, more) => name.slice(0, enough + more)).map(
      (form): [string, number] => [form, type],
    ),
  ),
);
