import { PostgresParser as P } from '../../../../build/parsers/postgresql/PostgresParser.js';
import { createVocabulary } from '../vocabulary.ts';

/** The tokens of signs. */
export const symbols: ReadonlyMap<string, number> = new Map([
  [';', P.SEMI],
  [',', P.COMMA],
  ['.', P.DOT],
  ['..', P.DOT_DOT],
  [':', P.COLON],
  ['::', P.TYPECAST],
  [':=', P.COLON_EQUALS],
  ['(', P.OPEN_PAREN],
  [')', P.CLOSE_PAREN],
  ['[', P.OPEN_BRACKET],
  [']', P.CLOSE_BRACKET],
  ['{{', P.OPEN_DOUBLE_CURLY_SYMBOL],
  ['}}', P.CLOSE_DOUBLE_CURLY_SYMBOL],
  ['+', P.PLUS],
  ['-', P.MINUS],
  ['*', P.STAR],
  ['/', P.SLASH],
  ['%', P.PERCENT],
  ['^', P.CARET],
  ['=', P.EQUAL],
  ['<', P.LT],
  ['>', P.GT],
  ['<=', P.LESS_EQUALS],
  ['>=', P.GREATER_EQUALS],
  ['<>', P.NOT_EQUALS],
  ['!=', P.NOT_EQUALS],
  ['=>', P.EQUALS_GREATER],
  ['<<', P.LESS_LESS],
  ['>>', P.GREATER_GREATER],
]);

/** Tokens that are named like key words but match many texts. */
const kindsOfText: ReadonlySet<string> = new Set(['PARAM', 'FCONST', 'PLSQLVARIABLENAME', 'PLSQLIDENTIFIER']);

export const { keywords, vocabulary } = createVocabulary({
  symbolicNames: P.symbolicNames,
  symbols,
  // The grammar names each word in capitals, with _P where the name was taken.
  getWord: (name) => (/^[A-Z\d_]+$/.test(name) && !kindsOfText.has(name) ? name.replace(/_P$/, '') : undefined),
});
