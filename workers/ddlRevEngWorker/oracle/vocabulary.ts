import { Vocabulary } from 'antlr4ng';
import { OracleParser as P } from '../../../build/parsers/oracle/OracleParser.js';

/** The tokens that a run of punctuation makes. */
export const symbols: ReadonlyMap<string, number> = new Map([
  [';', P.SEMICOLON],
  [',', P.COMMA],
  ['.', P.PERIOD],
  ['..', P.DOUBLE_PERIOD],
  [':', P.COLON],
  [':=', P.ASSIGN_OP],
  ['(', P.LEFT_PAREN],
  [')', P.RIGHT_PAREN],
  ['[', P.LEFT_BRACKET],
  [']', P.RIGHT_BRACKET],
  ['{', P.LEFT_CURLY_BRACKET],
  ['}', P.RIGHT_CURLY_BRACKET],
  ['+', P.PLUS_SIGN],
  ['-', P.MINUS_SIGN],
  ['*', P.ASTERISK],
  ['**', P.DOUBLE_ASTERISK],
  ['/', P.SOLIDUS],
  ['|', P.BAR],
  ['%', P.PERCENT],
  ['@', P.AT_SIGN],
  ['_', P.INTRODUCER],
  ['=', P.EQUALS_OP],
  ['<', P.LESS_THAN_OP],
  ['>', P.GREATER_THAN_OP],
  ['<>', P.NOT_EQUAL_OP],
  ['!=', P.NOT_EQUAL_OP],
  ['^=', P.NOT_EQUAL_OP],
  ['~=', P.NOT_EQUAL_OP],
]);

/** Tokens that are named like key words and yet stand for text of many forms. */
const kindsOfText = new Set<number>([
  P.APPROXIMATE_NUM_LIT,
  P.BINDVAR,
  P.CHAR_STRING,
  P.DELIMITED_ID,
  P.LONE_SOLIDUS,
  P.PERCENT_ROWTYPE,
  P.PERCENT_TYPE,
  P.PROMPT_MESSAGE,
  P.REGULAR_ID,
  P.ROUTINE_DEFINITION,
  P.SPOOL,
  P.SQL_PLUS_LINE,
  P.START_CMD,
  P.UNSIGNED_INTEGER,
]);

/** Words whose token has another name, mostly because the name was taken. */
const renamed: ReadonlyMap<number, string> = new Map([
  [P.A_LETTER, 'a'],
  [P.C_LETTER, 'c'],
  [P.NULL_, 'null'],
  [P.PERCENT_KEYWORD, 'percent'],
  [P.SKIP_, 'skip'],
  [P.SPACE_KEYWORD, 'space'],
]);

const typesOfSeveralWords =
  /^(?:(?:CHAR|CHARACTER|NCHAR)_VARYING|NATIONAL_\w+|DOUBLE_PRECISION|LONG_(?:RAW|VARCHAR)|SMALL_(?:DATETIME|MONEY))$/;
const typesOfSymbols = new Set(symbols.values());

/** The language's words in lower case. Types of several words have one blank between them: `double precision`. */
export const keywords: ReadonlyMap<string, number> = new Map(
  P.symbolicNames.flatMap((name, type): [string, number][] =>
    name && !kindsOfText.has(type) && !typesOfSymbols.has(type)
      ? [[renamed.get(type) ?? (typesOfSeveralWords.test(name) ? name.replaceAll('_', ' ') : name).toLowerCase(), type]]
      : [],
  ),
);

/** A line that begins with this command is a comment. */
export const remark = -1;

/** Commands that take the rest of their line, with the number of letters that are enough to call them. */
const commandsWithLine: readonly (readonly [string, number, number])[] = [
  ['remark', 3, remark],
  ['prompt', 3, P.PROMPT_MESSAGE],
  ['spool', 3, P.SPOOL],
  ['start', 3, P.START_CMD],
  ['@', 1, P.START_CMD],
  ['@@', 2, P.START_CMD],
  ['accept', 3, P.SQL_PLUS_LINE],
  ['clear', 2, P.SQL_PLUS_LINE],
  ['column', 3, P.SQL_PLUS_LINE],
  ['connect', 4, P.SQL_PLUS_LINE],
  ['define', 3, P.SQL_PLUS_LINE],
  ['describe', 4, P.SQL_PLUS_LINE],
  ['disconnect', 4, P.SQL_PLUS_LINE],
  ['execute', 4, P.SQL_PLUS_LINE],
  ['host', 2, P.SQL_PLUS_LINE],
  ['pause', 3, P.SQL_PLUS_LINE],
  ['print', 3, P.SQL_PLUS_LINE],
  ['undefine', 5, P.SQL_PLUS_LINE],
  ['variable', 3, P.SQL_PLUS_LINE],
];

/** The commands of SQL*Plus that take a whole line, also as they are shortened. */
export const sqlPlusCommands: ReadonlyMap<string, number> = new Map(
  commandsWithLine.flatMap(([name, enough, type]) =>
    Array.from({ length: name.length - enough + 1 }, (_, more) => name.slice(0, enough + more)).map(
      (form): [string, number] => [form, type],
    ),
  ),
);

const written: (string | null)[] = P.symbolicNames.map(() => null);
for (const [text, type] of [...symbols, ...keywords]) written[type] ??= `'${text.toUpperCase()}'`;

/** What error messages call the tokens: as they are written in a script. */
export const vocabulary = new Vocabulary(written, P.symbolicNames);
