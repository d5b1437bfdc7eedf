import { Vocabulary } from 'antlr4ng';
import { Db2Parser as P } from '../../../build/parsers/db2/Db2Parser.js';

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
  ['¬=', P.NOT_EQUAL_OP],
]);

/** Tokens that are named like key words and yet stand for text of many forms. */
const kindsOfText = new Set<number>([
  P.APPROXIMATE_NUM_LIT,
  P.BINDVAR,
  P.BYTE_ABBREVIATION,
  P.CALLED_NAME,
  P.CHAR_STRING,
  P.DELIMITED_ID,
  P.LONE_SOLIDUS,
  P.PERCENT_ROWTYPE,
  P.PERCENT_TYPE,
  P.PROMPT_MESSAGE,
  P.REGULAR_ID,
  P.ROUTINE_DEFINITION,
  P.SPOOL,
  P.START_CMD,
  P.UNSIGNED_INTEGER,
]);

/** Words whose token has another name, mostly because the name was taken. */
const renamed: ReadonlyMap<number, string> = new Map([
  [P.A_LETTER, 'a'],
  [P.C_LETTER, 'c'],
  [P.HIDDEN_KEYWORD, 'hidden'],
  [P.NULL_, 'null'],
  [P.PERCENT_KEYWORD, 'percent'],
  [P.PERIOD_KEYWORD, 'period'],
  [P.SKIP_, 'skip'],
  [P.SPACE_KEYWORD, 'space'],
]);

const typesOfSeveralWords =
  /^(?:\w+_VARYING|\w+_LARGE_OBJECT|NATIONAL_\w+|DOUBLE_PRECISION|LONG_(?:RAW|VARCHAR)|SMALL_(?:DATETIME|MONEY))$/;
const typesOfSymbols = new Set(symbols.values());

/** The language's words in lower case. Types of several words have one blank between them: `double precision`. */
export const keywords: ReadonlyMap<string, number> = new Map(
  P.symbolicNames.flatMap((name, type): [string, number][] =>
    name && !kindsOfText.has(type) && !typesOfSymbols.has(type)
      ? [[renamed.get(type) ?? (typesOfSeveralWords.test(name) ? name.replaceAll('_', ' ') : name).toLowerCase(), type]]
      : [],
  ),
);

const written: (string | null)[] = P.symbolicNames.map(() => null);
for (const [text, type] of [...symbols, ...keywords]) written[type] ??= `'${text.toUpperCase()}'`;

/** What error messages call the tokens: as they are written in a script. */
export const vocabulary = new Vocabulary(written, P.symbolicNames);
