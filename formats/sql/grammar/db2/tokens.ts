import { Db2Parser as P } from '../../../../build/parsers/db2/Db2Parser.js';
import { endOfComment, endOfMatch, endOfQuoted, isFirstOnLine, skipCharacter } from '../../lexemes.ts';
import { ScriptTokens, TokenList } from '../tokens.ts';
import { Bodies } from './bodies.ts';
import { keywords, symbols } from './vocabulary.ts';

export const readDb2Tokens = (script: string): ScriptTokens => new Tokenizer(script).read();

/**
 * Written by hand, since what a text is depends on where it stands: a command of the client takes its line, and the
 * body of a routine is one token. Each method reads one token from `at` and returns where it ends.
 */
class Tokenizer {
  readonly #script: string;
  readonly #tokens = new TokenList();
  #firstOfStatement = 0;
  #bodies = new Bodies();
  #terminator = '@';

  constructor(script: string) {
    this.#script = script;
  }

  read(): ScriptTokens {
    let at = 0;
    while (at < this.#script.length) at = this.#readAt(at);
    this.#follow(P.SEMICOLON);
    return new ScriptTokens(this.#script, this.#tokens);
  }

  #readAt(at: number): number {
    const code = this.#script.charCodeAt(at);
    if (code === 10) this.#endLine();
    if (code <= 32) return at + 1;
    const character = this.#script.charAt(at);
    if (character === '-' || character === '/') {
      const end = endOfComment(this.#script, at);
      if (end) return this.#readComment(at, end);
    }
    if (character === this.#terminator && endOfMatch(restOfLine, this.#script, at + 1)) return this.#endStatement(at);
    if (this.#isFirstOfStatement && isFirstOnLine(this.#script, at)) {
      const end = this.#readClientLine(at);
      if (end) return end;
    }
    if (wordStart.test(character)) return this.#readWord(at);
    if (endOfMatch(number, this.#script, at)) return this.#readNumber(at);
    switch (character) {
      case "'":
        return this.#readQuoted(P.CHAR_STRING, { at, quote: at });
      case '"':
        return this.#readQuoted(P.DELIMITED_ID, { at, quote: at });
      case '?':
        return this.#add(P.BINDVAR, at, at + 1);
      case ':':
        return this.#readColon(at);
      case '%':
        return this.#readPercent(at);
      case '/':
        return this.#readSolidus(at);
      default:
        return this.#readSymbol(at);
    }
  }

  #add(type: number, start: number, end: number): number {
    this.#follow(type);
    this.#tokens.add(type, start, end);
    if (type === P.SEMICOLON && !this.#bodies.isOpen) this.#beginStatement();
    return end;
  }

  /** Makes one token of the body that ended before this token. The grammar doesn't look inside. */
  #follow(type: number): void {
    if (!this.#bodies.add(type)) return;
    const first = this.#firstOfStatement + (this.#bodies.start ?? 0);
    const start = this.#tokens.startAt(first);
    const end = this.#tokens.endAt(this.#tokens.size - 1);
    // BEGIN END is no body.
    if (start === undefined || end === undefined || this.#tokens.size - first <= 2) return;
    this.#tokens.size = first;
    this.#tokens.add(P.ROUTINE_DEFINITION, start, end);
  }

  get #isFirstOfStatement(): boolean {
    return this.#tokens.size === this.#firstOfStatement;
  }

  get #previous(): number {
    return this.#tokens.typeAt(this.#tokens.size - 1) ?? 0;
  }

  #beginStatement(): void {
    this.#firstOfStatement = this.#tokens.size;
    this.#bodies = new Bodies();
  }

  /** SET and its like may end with their line, without a semicolon. */
  #endLine(): void {
    if (endsWithLine.has(this.#tokens.typeAt(this.#firstOfStatement) ?? 0)) this.#beginStatement();
  }

  #endStatement(at: number): number {
    return this.#add(P.SEMICOLON, at, at + 1);
  }

  /** `--#SET TERMINATOR !` lets statements end otherwise. */
  #readComment(at: number, end: number): number {
    const [, terminator] = /^--#set\s+terminator\s+(\S)/i.exec(this.#script.slice(at, Math.min(end, at + 80))) ?? [];
    if (terminator) this.#terminator = terminator;
    return end;
  }

  #readClientLine(at: number): number {
    const command = this.#script.slice(at, endOfMatch(firstWord, this.#script, at)).toLowerCase();
    const type = clientCommands.get(command);
    if (type === undefined) return 0;
    const end = endOfMatch(line, this.#script, at);
    if (type !== remark) this.#tokens.add(type, at, end);
    this.#beginStatement();
    return end;
  }

  #readWord(at: number): number {
    const quote = endOfMatch(quotePrefix, this.#script, at);
    if (quote) return this.#readQuoted(P.CHAR_STRING, { at, quote });
    if (this.#isSize && endOfMatch(unitOfSize, this.#script, at)) {
      return this.#add(P.BYTE_ABBREVIATION, at, endOfMatch(unitOfSize, this.#script, at));
    }
    // A column may be called "long".
    const endOfType = beforeNames.has(this.#previous) ? 0 : endOfMatch(typeOfSeveralWords, this.#script, at);
    const end = endOfType || endOfMatch(word, this.#script, at);
    const name = this.#script.slice(at, end).toLowerCase().replaceAll(/\s+/g, ' ');
    const type = keywords.get(synonyms.get(name) ?? name) ?? P.REGULAR_ID;
    const isCall = type === P.REGULAR_ID && this.#isFirstOfStatement && endOfMatch(restOfCall, this.#script, end) > 0;
    return this.#add(isCall ? P.CALLED_NAME : type, at, end);
  }

  /** Behind `(10` stands a unit. Elsewhere, k, m and g are names. */
  get #isSize(): boolean {
    return this.#previous === P.UNSIGNED_INTEGER && this.#tokens.typeAt(this.#tokens.size - 2) === P.LEFT_PAREN;
  }

  #readNumber(at: number): number {
    const end = endOfMatch(number, this.#script, at);
    return this.#add(/^\d+$/.test(this.#script.slice(at, end)) ? P.UNSIGNED_INTEGER : P.APPROXIMATE_NUM_LIT, at, end);
  }

  #readQuoted(type: number, { at, quote }: { readonly at: number; readonly quote: number }): number {
    const end = endOfQuoted(this.#script, quote);
    return end ? this.#add(type, at, end) : skipCharacter(this.#script, at);
  }

  /** `:name` is a variable, but in `'key':name` the colon stands between a key and its value. */
  #readColon(at: number): number {
    const end = endsOfKeys.has(this.#previous) ? 0 : endOfMatch(variable, this.#script, at);
    return end ? this.#add(P.BINDVAR, at, end) : this.#readSymbol(at);
  }

  #readPercent(at: number): number {
    const end = endOfMatch(typeOfAnother, this.#script, at);
    if (!end) return this.#readSymbol(at);
    return this.#add(/row/i.test(this.#script.slice(at, end)) ? P.PERCENT_ROWTYPE : P.PERCENT_TYPE, at, end);
  }

  /** Alone on its line, it ends what stands before it, whatever that is. */
  #readSolidus(at: number): number {
    if (!isFirstOnLine(this.#script, at) || !endOfMatch(restOfLine, this.#script, at + 1)) return this.#readSymbol(at);
    this.#add(P.LONE_SOLIDUS, at, at + 1);
    this.#beginStatement();
    return at + 1;
  }

  #readSymbol(at: number): number {
    const length = symbols.has(this.#script.slice(at, at + 2)) ? 2 : 1;
    const type = symbols.get(this.#script.slice(at, at + length));
    return type === undefined ? skipCharacter(this.#script, at) : this.#add(type, at, at + length);
  }
}

const remark = -1;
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
]);

const endsWithLine = new Set<number>([P.SET, P.SHOW, P.WHENEVER, P.EXIT]);
const beforeNames = new Set<number>([P.LEFT_PAREN, P.COMMA, P.PERIOD]);
const endsOfKeys = new Set<number>([P.CHAR_STRING, P.DELIMITED_ID, P.REGULAR_ID, P.RIGHT_PAREN]);
/** Of types whose names have several words, only one way of writing has a token. */
const synonyms: ReadonlyMap<string, string> = new Map([
  ['char large object', 'character large object'],
  ['national char varying', 'national char'],
  ['national character varying', 'national character'],
  ['nchar large object', 'national character large object'],
  ['long vargraphic', 'long varchar'],
]);

const firstWord = /@@?|!|[a-z]+(?![\w$#])/iy;
const line = /[^\r\n]*/y;
const restOfLine = /[ \t]*(?=\r?\n|\r?$)/y;
// Any letter, but not the sign in ¬=.
const wordStart = /[a-z#$\u0080-\u00ab\u00ad-\uffff]/i;
const word = /[\w#$\u0080-\u00ab\u00ad-\uffff]+/y;
const typeOfSeveralWords = new RegExp(
  String.raw`(?:(?:binary|character|char|nchar|national\s+character)\s+large\s+object|` +
    String.raw`national\s+(?:char|character|varchar)(?:\s+varying)?|(?:binary|char|character|nchar)\s+varying|` +
    String.raw`double\s+precision|long\s+(?:raw|varchar|vargraphic)|small\s+(?:datetime|money))(?![\w$#])`,
  'iy',
);
const restOfCall = /\s*(?:[;(./]|$)/y;
const unitOfSize = /[kmg](?![\w$#])/iy;
// The dots of 1..10 belong to no number, and the letter of 10M is a unit.
const number = /(?:\d+(?:\.(?!\.)\d*)?|\.\d+)(?:e[+-]?\d+)?/iy;
const quotePrefix = /(?:bx|g|gx|n|u&|ux|x)(?=')/iy;
const variable = /:(?:\w+|"[^"]+")/y;
const typeOfAnother = /%\s*(?:row)?type(?![\w$#])/iy;
