import { Db2Parser as P } from '../../../../build/parsers/db2/Db2Parser.js';
import { endOfComment, endOfMatch, endOfQuoted } from '../../lexemes.ts';
import { blankRestOfLine, type Language, type Place, readTokens, remark } from '../oracleAndDb2/tokenizer.ts';
import type { ScriptTokens } from '../tokens.ts';
import { Bodies } from './bodies.ts';
import { keywords, symbols } from './vocabulary.ts';

export const readDb2Tokens = (script: string, onRoutine?: Language['onRoutine']): ScriptTokens => {
  let terminator = '@';
  return readTokens(script, {
    P,
    symbols,
    clientCommands,
    word,
    typeOfSeveralWords,
    number,
    endOfComment,
    endOfPrefixedText,
    getTypeOfWord,
    readOwnToken: (at, place) => {
      if (script[at] === '?') return { type: P.BINDVAR, end: at + 1 };
      if (script[at] === '/' && joinsName(at, place)) return { type: P.PERIOD, end: at + 1 };
      const endOfSetting = place.first === 0 ? endOfMatch(serverSetting, script, at) : 0;
      if (endOfSetting) return { type: P.START_CMD, end: endOfSetting };
      const isTerminator =
        script[at] === terminator &&
        (endOfMatch(blankRestOfLine, script, at + 1) > 0 || endOfMatch(commentBehind, script, at + 1) > 0);
      if (place.first === P.CONNECT && endOfMatch(definition, script, at)) return { type: P.SEMICOLON, end: at };
      return isTerminator || endsConnect(at, place) ? { type: P.SEMICOLON, end: at + 1 } : undefined;
    },
    // `--#SET TERMINATOR !` chooses another sign for the end of statements.
    onComment: (start, end) => {
      terminator =
        /^--#set\s+terminator\s+(\S)/i.exec(script.slice(start, Math.min(end, start + 80)))?.[1] ?? terminator;
    },
    trackStatement: () => new Bodies(),
    onRoutine,
  });
};

const commentBehind = /[ \t]*(?=--)/y;

/** On IBM i, `LIBRARY/TABLE` may stand for `LIBRARY.TABLE`. */
const joinsName = (at: number, place: Place): boolean =>
  beforeObjects.has(place.before(2)) && /^[\w"$#@]\/[\w"$#@]$/.test(place.script.slice(at - 1, at + 2));

const beforeObjects = new Set<number>([
  P.COLUMN,
  P.FOR,
  P.FROM,
  P.INDEX,
  P.INTO,
  P.JOIN,
  P.LIKE,
  P.ON,
  P.REFERENCES,
  P.TABLE,
  P.VIEW,
]);

/** CONNECT takes any text behind it. Without a semicolon, that would include the next statement. */
const endsConnect = (at: number, place: Place): boolean =>
  place.script[at] === '\n' && place.first === P.CONNECT && !endOfMatch(restOfConnect, place.script, at);

const endOfPrefixedText = (script: string, at: number): number => {
  const quote = endOfMatch(quotePrefix, script, at);
  return quote && endOfQuoted(script, quote);
};

const getTypeOfWord = (name: string, end: number, place: Place): number => {
  // Behind `(10` comes a unit. Elsewhere, k, m and g are names.
  if (place.before(1) === P.UNSIGNED_INTEGER && place.before(2) === P.LEFT_PAREN && /^[kmg]$/.test(name)) {
    return P.BYTE_ABBREVIATION;
  }
  const type = keywords.get(synonyms.get(name) ?? name) ?? P.REGULAR_ID;
  // Also a column that is called like a constraint.
  const isColumn = place.first === P.CREATE && place.isNameExpected && endOfMatch(typeBehind, place.script, end) > 0;
  if (isColumn) return P.REGULAR_ID;
  const isCall = type === P.REGULAR_ID && place.first === 0 && endOfMatch(restOfCall, place.script, end) > 0;
  return isCall ? P.CALLED_NAME : type;
};

const typeBehind =
  /\s+(?:(?:small|big)?int|integer|n?char|n?varchar|(?:var)?graphic|(?:var)?binary|dec|decimal|numeric|decfloat|float|double|real|date|time|timestamp|[bcn]lob|boolean|xml)\b/iy;

const clientCommands: ReadonlyMap<string, number> = new Map([
  ['rem', remark],
  ['remark', remark],
  ['prompt', P.PROMPT_MESSAGE],
  ['echo', P.PROMPT_MESSAGE],
  ['spool', P.SPOOL],
  ['start', P.START_CMD],
  ['@', P.START_CMD],
  ['@@', P.START_CMD],
  ['!', P.START_CMD],
  ['describe', P.START_CMD],
  ['disconnect', P.START_CMD],
  ['list', P.START_CMD],
  ['whenever', P.START_CMD],
]);

/** Where the name of a type has several words, only one spelling has a token. */
const synonyms: ReadonlyMap<string, string> = new Map([
  ['char large object', 'character large object'],
  ['national char varying', 'national char'],
  ['national character varying', 'national character'],
  ['nchar large object', 'national character large object'],
  ['long vargraphic', 'long varchar'],
]);

// Any letter, but not the sign in ¬=, nor an @ that ends a statement.
const word = /(?:[a-z#$\u0080-\u00ab\u00ad-\uffff]|@(?=\w))(?:[\w#$\u0080-\u00ab\u00ad-\uffff]|@(?=\w))*/iy;
const typeOfSeveralWords = new RegExp(
  String.raw`(?:(?:binary|character|char|nchar|national\s+character)\s+large\s+object|` +
    String.raw`national\s+(?:char|character|varchar)(?:\s+varying)?|(?:binary|char|character|nchar)\s+varying|` +
    String.raw`double\s+precision|long\s+(?:raw|varchar|vargraphic)|small\s+(?:datetime|money))(?![\w$#])`,
  'iy',
);
/** Exports that imitate a server begin with these. */
const serverSetting = /update[ \t]{1,20}(?:dbm|db)[ \t]{1,20}cfg\s[^;\n]*/iy;
const restOfCall = /\s*(?:[;(./]|$)/y;
const definition = /(?:create|alter)\s/iy;
const restOfConnect = /\s{1,200}(?:;|(?:to|user|using|in|new|confirm|change)\s)/iy;
// The dots of 1..10 don't belong to a number, and the letter of 10M is a unit.
const number = /(?:\d+(?:\.(?!\.)\d*)?|\.\d+)(?:e[+-]?\d+)?/iy;
const quotePrefix = /(?:bx|g|gx|n|u&|ux|x)(?=')/iy;
