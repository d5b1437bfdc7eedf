import { OracleParser as P } from '../../../../build/parsers/oracle/OracleParser.js';
import { functionsOfQuery } from '../../../statements/select/functionsOfQuery.ts';
import { createScanningError } from '../../ddlParsingError.ts';
import { endOfFlatComment, endOfMatch, endOfQuoted } from '../../lexemes.ts';
import { type Place, readTokens } from '../oracleAndDb2/tokenizer.ts';
import type { ScriptTokens } from '../tokens.ts';
import { Blocks } from './blocks.ts';
import { keywords, sqlPlusCommands, symbols } from './vocabulary.ts';

export const readOracleTokens = (script: string): ScriptTokens => {
  const readSchema = createSchemaReader();
  return readTokens(script, {
    P,
    symbols,
    clientCommands: sqlPlusCommands,
    word,
    typeOfSeveralWords,
    number,
    endOfComment: endOfFlatComment,
    endOfPrefixedText,
    getTypeOfWord,
    readOwnToken: (at, place) =>
      readSetting(at, place) ?? readSchema(at, place) ?? readJavaSource(at, place) ?? readFunctionsOfQuery(at, place),
    trackStatement: () => new Blocks(),
  });
};

/** `SET ROLE` and a few others are statements. All other settings are for the client, and take their whole line. */
const readSetting = (at: number, { script, first }: Place) => {
  const end = first === 0 ? endOfMatch(setting, script, at) : 0;
  return end ? { type: P.SQL_PLUS_LINE, end } : undefined;
};

const setting =
  /set[ \t]{1,99}(?!(?:role|transaction|constraints?)\s)\w+[ \t]+(?=[^\s;])(?:'[^'\r\n]*'|[ \t]-[ \t]*\r?\n|[^;\r\n])*/iy;

/** `CREATE SCHEMA AUTHORIZATION hr CREATE TABLE … GRANT …;` has several statements, and only the last one an end. */
const createSchemaReader = () => {
  let isInSchema = false;
  return (at: number, { script, first }: Place) => {
    const endOfHead = first === 0 ? endOfMatch(headOfSchema, script, at) : 0;
    if (endOfHead) isInSchema = true;
    else if (script[at] === ';') isInSchema = false;
    const isNext = isInSchema && first !== 0 && endOfMatch(nextInSchema, script, at) > 0;
    return endOfHead || isNext ? { type: P.SEMICOLON, end: endOfHead || at } : undefined;
  };
};

const headOfSchema = /create\s{1,99}schema\s{1,99}authorization\s{1,99}(?:"[^"]+"|[\w$#]+)/iy;
const nextInSchema = /(?:create|grant)\s/iy;

/** The text isn't SQL. Like a command of the client it is skipped, up to the slash that ends it. */
const readJavaSource = (at: number, { script, first }: Place) => {
  if (first !== 0 || !endOfMatch(javaSource, script, at)) return undefined;
  loneSolidus.lastIndex = at;
  return { type: P.SQL_PLUS_LINE, end: loneSolidus.exec(script)?.index ?? script.length };
};

const javaSource =
  /create\s{1,99}(?:or\s{1,99}replace\s{1,99})?(?:and\s{1,99}\w{7}\s{1,99})?(?:noforce\s{1,99})?java\s{1,99}source\s/iy;
const loneSolidus = /\n[ \t]*\/[ \t]*(?=\r?\n|\r?$)/g;

/** The semicolons in them don't end the view. */
const readFunctionsOfQuery = (at: number, place: Place) => {
  const canBegin = place.first === P.CREATE && place.before(1) === P.AS;
  const end = canBegin ? endOfMatch(functionsOfQuery, place.script, at) : 0;
  return end ? { type: P.CHAR_STRING, end } : undefined;
};

const endOfPrefixedText = (script: string, at: number): number => {
  const quote = endOfMatch(quotePrefix, script, at);
  if (!quote || !/q/i.test(script.charAt(quote - 1))) return quote && endOfQuoted(script, quote);
  const end = endOfMatch(freelyQuoted, script, at);
  if (!end) throw createScanningError(script, at, 'this quote is never closed');
  return end;
};

const getTypeOfWord = (name: string, end: number, place: Place): number => {
  // NATIONAL CHAR VARYING has no token of its own.
  const type =
    keywords.get(name) ?? (name.startsWith('national ') ? keywords.get(name.replace(/ varying$/, '')) : undefined);
  if (type === undefined) return P.REGULAR_ID;
  // Behind a table, LEFT could be its alias. As it is a key word only before JOIN, the parser need not look ahead.
  const follower = followersOfKeywords.get(type);
  return follower && !endOfMatch(follower, place.script, end) ? P.REGULAR_ID : type;
};

const join = /\s+(?:(?:inner|left|right|full|outer)\s+)*(?:join|apply)(?![\w$#])/iy;
const followersOfKeywords: ReadonlyMap<number, RegExp> = new Map([
  ...[P.CROSS, P.FULL, P.INNER, P.LEFT, P.NATURAL, P.OUTER, P.RIGHT].map((type): [number, RegExp] => [type, join]),
  [P.BULK, /\s+collect(?![\w$#])/iy],
]);

// &name stands for a text that SQL*Plus asks for: part of a name, mostly. $IF … $END chooses what is compiled.
const word = /(?:&&?\w+\.?|\${0,2}[a-z\u00a1-\ufefe][\w$#\u00a1-\ufefe]*)(?:&&?\w+\.?|[\w$#\u00a1-\ufefe])*/iy;
const typeOfSeveralWords = new RegExp(
  String.raw`(?:national\s+(?:char|character|varchar|varcharacter)(?:\s+varying)?|(?:char|character|nchar)\s+varying|` +
    String.raw`double\s+precision|long\s+(?:raw|varchar)|small\s+(?:datetime|money))(?![\w$#])`,
  'iy',
);
// The dots of 1..10 belong to no number, and the letter of 10M is a unit.
const number = /(?:\d+(?:\.(?!\.)\d*)?|\.\d+)(?:e[+-]?\d+)?(?:[fd](?![\w$#]))?/iy;
const quotePrefix = /(?:n?q|[nu])(?=')/iy;
const freelyQuoted = /n?q'(?:\[[^]*?\]|\{[^]*?\}|\([^]*?\)|<[^]*?>|([^\s[{(<])[^]*?\1)'/iy;
