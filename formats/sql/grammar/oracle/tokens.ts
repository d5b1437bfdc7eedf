import { OracleParser as P } from '../../../../build/parsers/oracle/OracleParser.js';
import { endOfMatch, endOfQuoted, isFirstOnLine, skipCharacter } from '../../lexemes.ts';
import { ScriptTokens, TokenList } from '../tokens.ts';
import { Blocks } from './blocks.ts';
import { keywords, remark, sqlPlusCommands, symbols } from './vocabulary.ts';

export const readOracleTokens = (script: string): ScriptTokens => new Tokenizer(script).read();

/**
 * Written by hand, since what a line is depends on where it stands: commands of SQL*Plus have no end but their line's,
 * and begin with words that are names elsewhere. Each method reads one token from `at` and returns where it ends.
 */
class Tokenizer {
  readonly #script: string;
  readonly #tokens = new TokenList();
  #firstOfStatement = 0;
  #blocks = new Blocks();

  constructor(script: string) {
    this.#script = script;
  }

  read(): ScriptTokens {
    let at = 0;
    while (at < this.#script.length) at = this.#readAt(at);
    return new ScriptTokens(this.#script, this.#tokens);
  }

  #readAt(at: number): number {
    const code = this.#script.charCodeAt(at);
    if (code === 10) this.#endLine();
    if (code <= 32 || code === 0xa0 || code === 0xfeff) return at + 1;
    const isFirst = this.#tokens.size === this.#firstOfStatement;
    const endOfLine = isFirst && isFirstOnLine(this.#script, at) ? this.#readSqlPlusLine(at) : 0;
    if (endOfLine) return endOfLine;
    if ((code >= 97 && code <= 122) || (code >= 65 && code <= 90) || code === 38 || code >= 128) {
      return this.#readWord(at);
    }
    if (code >= 48 && code <= 57) return this.#readNumber(at);
    switch (this.#script.charAt(at)) {
      case "'":
        return this.#readQuoted({ type: P.CHAR_STRING, at, end: endOfQuoted(this.#script, at) });
      case '"':
        return this.#readQuoted({ type: P.DELIMITED_ID, at, end: endOfQuoted(this.#script, at) });
      case '.':
        return /\d/.test(this.#script.charAt(at + 1)) ? this.#readNumber(at) : this.#readSymbol(at);
      case ':':
        return this.#readColon(at);
      case '%':
        return this.#readPercent(at);
      case '/':
        return endOfMatch(comment, this.#script, at) || this.#readSolidus(at);
      case '-':
        return endOfMatch(comment, this.#script, at) || this.#readSymbol(at);
      default:
        return this.#readSymbol(at);
    }
  }

  #add(type: number, start: number, end: number): number {
    this.#tokens.add(type, start, end);
    this.#blocks.add(type);
    return end;
  }

  get #previous(): number {
    return this.#tokens.typeAt(this.#tokens.size - 1) ?? 0;
  }

  #endStatement(): void {
    this.#firstOfStatement = this.#tokens.size;
    this.#blocks = new Blocks();
  }

  /** SET and its like end with their line, without a semicolon. */
  #endLine(): void {
    if (endsWithLine.has(this.#tokens.typeAt(this.#firstOfStatement) ?? 0)) this.#endStatement();
  }

  #readSqlPlusLine(at: number): number {
    const command = this.#script.slice(at, endOfMatch(firstWord, this.#script, at)).toLowerCase();
    const type = sqlPlusCommands.get(command);
    if (type === undefined) return 0;
    const end = endOfMatch(restOfLine, this.#script, at);
    if (type !== remark) this.#add(type, at, end);
    this.#endStatement();
    return end;
  }

  #readWord(at: number): number {
    const quoteStart = endOfMatch(quotePrefix, this.#script, at);
    if (quoteStart) {
      const end = endOfMatch(freelyQuoted, this.#script, at) || endOfQuoted(this.#script, quoteStart);
      return this.#readQuoted({ type: P.CHAR_STRING, at, end });
    }
    // A column may be called "long".
    const endOfType = beforeNames.has(this.#previous) ? 0 : endOfMatch(typeOfSeveralWords, this.#script, at);
    if (endOfType) {
      const words = this.#script.slice(at, endOfType).toLowerCase().split(/\s+/);
      // NATIONAL CHAR VARYING has no token of its own.
      const type = keywords.get(words.join(' ')) ?? keywords.get(words.slice(0, 2).join(' ')) ?? P.REGULAR_ID;
      return this.#add(type, at, endOfType);
    }
    const end = endOfMatch(word, this.#script, at);
    if (!end) return skipCharacter(this.#script, at);
    const type = keywords.get(this.#script.slice(at, end).toLowerCase()) ?? P.REGULAR_ID;
    return this.#add(this.#isName(type, end) ? P.REGULAR_ID : type, at, end);
  }

  /**
   * - Behind a table, LEFT could be its alias. As it is a key word only before JOIN, the parser need not look ahead.
   * - Columns may be called like words that only PL/SQL keeps for itself: "end", "function".
   */
  #isName(type: number, end: number): boolean {
    const follower = followersOfKeywords.get(type);
    if (follower) return !endOfMatch(follower, this.#script, end);
    if (!beforeNames.has(this.#previous)) return false;
    const isUnitKind = this.#tokens.typeAt(this.#tokens.size - 2) === P.BY;
    return type === P.JOIN || (wordsOfPlsql.has(type) && !this.#blocks.isPlsql && !isUnitKind);
  }

  #readNumber(at: number): number {
    const end = endOfMatch(number, this.#script, at);
    return this.#add(/^\d+$/.test(this.#script.slice(at, end)) ? P.UNSIGNED_INTEGER : P.APPROXIMATE_NUM_LIT, at, end);
  }

  #readQuoted({ type, at, end }: { readonly type: number; readonly at: number; readonly end: number }): number {
    return end ? this.#add(type, at, end) : skipCharacter(this.#script, at);
  }

  /** `:name` is a variable, but in `'key':name` the colon stands between a key and its value. */
  #readColon(at: number): number {
    const isVariable = !endsOfKeys.has(this.#previous);
    const end = isVariable ? endOfMatch(variable, this.#script, at) : 0;
    return end ? this.#add(P.BINDVAR, at, end) : this.#readSymbol(at);
  }

  #readPercent(at: number): number {
    const end = endOfMatch(typeOfAnother, this.#script, at);
    if (!end) return this.#readSymbol(at);
    return this.#add(/row/i.test(this.#script.slice(at, end)) ? P.PERCENT_ROWTYPE : P.PERCENT_TYPE, at, end);
  }

  /** Alone on its line, it tells SQL*Plus to run what stands before it, whatever that is. */
  #readSolidus(at: number): number {
    const end = isFirstOnLine(this.#script, at) ? endOfMatch(loneSolidus, this.#script, at) : 0;
    if (!end) return this.#readSymbol(at);
    this.#add(P.LONE_SOLIDUS, at, end);
    this.#joinDefinition();
    this.#endStatement();
    return end;
  }

  #readSymbol(at: number): number {
    const length = symbols.has(this.#script.slice(at, at + 2)) ? 2 : 1;
    const type = symbols.get(this.#script.slice(at, at + length));
    if (type === undefined) return skipCharacter(this.#script, at);
    this.#add(type, at, at + length);
    if (type === P.SEMICOLON && !this.#blocks.isOpen) {
      this.#joinDefinition();
      this.#endStatement();
    }
    return at + length;
  }

  /** Makes one token of a routine's definition, which ends before the last token: the grammar doesn't look inside. */
  #joinDefinition(): void {
    const first = this.#firstOfStatement + (this.#blocks.definitionStart ?? Infinity);
    const last = this.#tokens.size - 2;
    const start = this.#tokens.startAt(first);
    const end = this.#tokens.endAt(last);
    if (first > last || start === undefined || end === undefined) return;

    const [type, typeStart, typeEnd] = [this.#previous, this.#tokens.startAt(last + 1), this.#tokens.endAt(last + 1)];
    this.#tokens.size = first;
    this.#tokens.add(P.ROUTINE_DEFINITION, start, end);
    this.#tokens.add(type, typeStart ?? end, typeEnd ?? end);
  }
}

const endsWithLine = new Set<number>([P.SET, P.SHOW, P.WHENEVER, P.EXIT]);
const beforeNames = new Set<number>([P.LEFT_PAREN, P.COMMA, P.PERIOD]);
const wordsOfPlsql = new Set<number>([
  P.BEGIN,
  P.COMMIT,
  P.DECLARE,
  P.ELSIF,
  P.END,
  P.EXPLAIN,
  P.FETCH,
  P.FUNCTION,
  P.GOTO,
  P.IF,
  P.LOOP,
  P.MERGE,
  P.PROCEDURE,
  P.RETURN,
  P.RETURNING,
  P.ROLLBACK,
  P.SAVEPOINT,
  P.TRUNCATE,
  P.WHEN,
]);
const endsOfKeys = new Set<number>([P.CHAR_STRING, P.DELIMITED_ID, P.REGULAR_ID, P.RIGHT_PAREN]);

const join = /\s+(?:(?:inner|left|right|full|outer)\s+)*(?:join|apply)(?![\w$#])/iy;
const followersOfKeywords: ReadonlyMap<number, RegExp> = new Map([
  ...[P.CROSS, P.FULL, P.INNER, P.LEFT, P.NATURAL, P.OUTER, P.RIGHT].map((type): [number, RegExp] => [type, join]),
  [P.BULK, /\s+collect(?![\w$#])/iy],
]);

const firstWord = /@@?|[a-z]+(?![\w$#])/iy;
const restOfLine = /[^\r\n]*/y;
// &name stands for a text that SQL*Plus asks for: part of a name, mostly.
const word = /(?:&&?\w+\.?|[a-z\u00a1-\ufefe][\w$#\u00a1-\ufefe]*)(?:&&?\w+\.?|[\w$#\u00a1-\ufefe])*/iy;
const typeOfSeveralWords = new RegExp(
  String.raw`(?:national\s+(?:char|character|varchar|varcharacter)(?:\s+varying)?|(?:char|character|nchar)\s+varying|` +
    String.raw`double\s+precision|long\s+(?:raw|varchar)|small\s+(?:datetime|money))(?![\w$#])`,
  'iy',
);
// The dots of 1..10 belong to no number, and the letter of 10M is a unit.
const number = /(?:\d+(?:\.(?!\.)\d*)?|\.\d+)(?:e[+-]?\d+)?(?:[fd](?![\w$#]))?/iy;
const quotePrefix = /(?:n?q|[nu])(?=')/iy;
const freelyQuoted = /n?q'(?:\[[^]*?\]|\{[^]*?\}|\([^]*?\)|<[^]*?>|([^\s[{(<])[^]*?\1)'/iy;
const variable = /:(?:\w+|"[^"]+")/y;
const typeOfAnother = /%\s*(?:row)?type(?![\w$#])/iy;
const comment = /--[^\n]*|\/\*[^]*?\*\//y;
const loneSolidus = /\/[ \t]*(?=\r?(?:\n|$))/y;
