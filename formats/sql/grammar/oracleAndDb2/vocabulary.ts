import type { Db2Parser } from '../../../../build/parsers/db2/Db2Parser.js';
import type { OracleParser } from '../../../../build/parsers/oracle/OracleParser.js';
import { createVocabulary } from '../vocabulary.ts';

interface Differences {
  readonly notEqual: '~=' | '¬=';
  /** The words that are never names. */
  readonly reserved: string;
}

/** The words and signs of one of the two languages. */
export const readVocabulary = (P: typeof OracleParser | typeof Db2Parser, { notEqual, reserved }: Differences) => {
  const symbols: ReadonlyMap<string, number> = new Map([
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
    [notEqual, P.NOT_EQUAL_OP],
  ]);

  const { keywords, vocabulary } = createVocabulary({ symbolicNames: P.symbolicNames, symbols, getWord });
  const startOfName = P._ATN.ruleToStartState[P.RULE_regular_id];
  const known = startOfName && P._ATN.nextTokens(startOfName);
  const neverNames = new Set(reserved.split(/\s+/));
  const isName = ([word, type]: readonly [string, number]) =>
    !known?.contains(type) && !neverNames.has(word) && !word.includes(' ');
  /** The words that the grammar keeps for itself, although the server takes them for names, too. */
  const names = { type: P.REGULAR_ID, words: new Set([...keywords].filter(isName).map(([, type]) => type)) };
  return { symbols, keywords, vocabulary, names };
};

/** Types of several words have one blank between them: `double precision`. */
const getWord = (name: string): string | undefined => {
  if (kindsOfText.has(name)) return undefined;
  return renamed.get(name) ?? (typesOfSeveralWords.test(name) ? name.replaceAll('_', ' ') : name);
};

/** Tokens that are named like key words but match many texts. */
const kindsOfText: ReadonlySet<string> = new Set([
  'APPROXIMATE_NUM_LIT',
  'BINDVAR',
  'BYTE_ABBREVIATION',
  'CALLED_NAME',
  'CHAR_STRING',
  'DELIMITED_ID',
  'LONE_SOLIDUS',
  'PERCENT_ROWTYPE',
  'PERCENT_TYPE',
  'PROMPT_MESSAGE',
  'REGULAR_ID',
  'ROUTINE_DEFINITION',
  'SPOOL',
  'SQL_PLUS_LINE',
  'START_CMD',
  'UNSIGNED_INTEGER',
]);

/** Words whose token has another name, mostly because the name was taken. */
const renamed: ReadonlyMap<string, string> = new Map([
  ['A_LETTER', 'a'],
  ['C_LETTER', 'c'],
  ['HIDDEN_KEYWORD', 'hidden'],
  ['NULL_', 'null'],
  ['PERCENT_KEYWORD', 'percent'],
  ['PERIOD_KEYWORD', 'period'],
  ['SKIP_', 'skip'],
  ['SPACE_KEYWORD', 'space'],
]);

const typesOfSeveralWords =
  /^(?:\w+_VARYING|\w+_LARGE_OBJECT|NATIONAL_\w+|DOUBLE_PRECISION|LONG_(?:RAW|VARCHAR)|SMALL_(?:DATETIME|MONEY))$/;
