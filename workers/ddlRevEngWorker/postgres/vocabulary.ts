import { Vocabulary } from 'antlr4ng';
import { PostgresParser as P } from '../../../build/parsers/postgresql/PostgresParser.js';

/** The token that a run of punctuation makes. */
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

/** Tokens that are named like key words and yet stand for text of many forms. */
const kindsOfText = new Set<number>([P.PARAM, P.FCONST, P.PLSQLVARIABLENAME, P.PLSQLIDENTIFIER]);
const typesOfSymbols = new Set(symbols.values());

/** The language's words in lower case. The grammar names each in capitals, with _P where the name was taken. */
export const keywords: ReadonlyMap<string, number> = new Map(
  P.symbolicNames.flatMap((name, type): [string, number][] =>
    name && /^[A-Z\d_]+$/.test(name) && !kindsOfText.has(type) && !typesOfSymbols.has(type)
      ? [[name.replace(/_P$/, '').toLowerCase(), type]]
      : [],
  ),
);

const written: (string | null)[] = P.symbolicNames.map(() => null);
for (const [text, type] of [...symbols, ...keywords]) written[type] ??= `'${text.toUpperCase()}'`;

/** What error messages call the tokens: as they are written in a script. */
export const vocabulary = new Vocabulary(written, P.symbolicNames);
