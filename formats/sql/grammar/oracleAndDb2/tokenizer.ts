import type { Db2Parser } from '../../../../build/parsers/db2/Db2Parser.js';
import type { OracleParser } from '../../../../build/parsers/oracle/OracleParser.js';
import {
  beginsStatement,
  endOfMatch,
  endOfQuoted,
  findTemplates,
  isFirstOnLine,
  skipCharacter,
} from '../../lexemes.ts';
import { ScriptTokens, TokenList } from '../tokens.ts';

export const readTokens = (script: string, language: Language): ScriptTokens => new Tokenizer(script, language).read();

/** Everything in which the texts of the two languages differ. */
export interface Language {
  readonly P: typeof OracleParser | typeof Db2Parser;
  readonly symbols: ReadonlyMap<string, number>;
  /** Commands of the client that take their whole line, by their first word in lower case. */
  readonly clientCommands: ReadonlyMap<string, number>;
  readonly word: RegExp;
  readonly typeOfSeveralWords: RegExp;
  readonly number: RegExp;
  readonly endOfComment: (script: string, at: number) => number;
  /** Finds the end of a text with letters before its quote. */
  readonly endOfPrefixedText: (script: string, at: number) => number;
  /** The type of a word in its context. The word comes in lower case, with single blanks in it. */
  readonly getTypeOfWord: (word: string, end: number, place: Place) => number;
  /** Reads a token that only this language has, if one begins here. It is tried before all others. */
  readonly readOwnToken?: (at: number, place: Place) => { readonly type: number; readonly end: number } | undefined;
  readonly onComment?: (start: number, end: number) => void;
  readonly trackStatement: () => StatementTracker;
  /** Called with the start and the end of the body of each routine. */
  readonly onRoutine?: ((start: number, end: number) => void) | undefined;
}

/** What a language may ask about the current place. */
export interface Place {
  readonly script: string;
  readonly tracker: StatementTracker;
  /** The type of the statement's first token. 0 before it. */
  readonly first: number;
  /** The type of a token before this place: 1 is the last one. */
  readonly before: (count: number) => number;
  /** Whether the place is behind a bracket, a comma or a dot. */
  readonly isNameExpected: boolean;
}

/** Reads the tokens of one statement to find the body of a routine, in which semicolons don't end the statement. */
export interface StatementTracker {
  readonly isOpen: boolean;
  /** If a body ended before this token: how many tokens of the statement come before the body. */
  readonly add: (type: number) => number | undefined;
}

/** The type of a client's command whose line is a comment. */
export const remark = -1;

/**
 * Written by hand, since the meaning of a text depends on its place: a command of the client takes its line and begins
 * with a word that is a name elsewhere, and the body of a routine is one token. Each method reads one token from `at`
 * and returns its end, or 0 if none of its kind begins there.
 */
class Tokenizer implements Place {
  readonly script: string;
  tracker: StatementTracker;
  readonly #language: Language;
  readonly #tokens: TokenList;
  readonly #endOfTemplate: (at: number) => number;

  constructor(script: string, language: Language) {
    this.#endOfTemplate = findTemplates(script);
    this.#tokens = new TokenList(script);
    this.script = script;
    this.#language = language;
    this.tracker = language.trackStatement();
  }

  read(): ScriptTokens {
    let at = 0;
    while (at < this.script.length) at = this.#readAt(at);
    this.#joinBody(this.tracker.add(this.#language.P.SEMICOLON));
    return new ScriptTokens(this.script, this.#tokens);
  }

  get first(): number {
    return this.#tokens.typeAt(this.#tokens.firstOfStatement) ?? 0;
  }

  before(count: number): number {
    return this.#tokens.typeAt(this.#tokens.size - count) ?? 0;
  }

  get isNameExpected(): boolean {
    const { P } = this.#language;
    const previous = this.before(1);
    return previous === P.LEFT_PAREN || previous === P.COMMA || previous === P.PERIOD;
  }

  #readAt(at: number): number {
    const code = this.script.charCodeAt(at);
    if (code === 32) return at + 1;
    const own = this.#language.readOwnToken?.(at, this);
    if (own) return this.#add(own.type, at, own.end);
    if (code === 10) this.#endLine();
    if (code < 32 || code === 0xa0 || code === 0xfeff) return at + 1;

    return this.#readClientLine(at) || this.#readWord(at) || this.#readNumber(at) || this.#readSign(at);
  }

  #readSign(at: number): number {
    const { P } = this.#language;
    switch (this.script.charAt(at)) {
      case "'":
        return this.#readQuoted(P.CHAR_STRING, at);
      case '"':
        return this.#readQuoted(P.DELIMITED_ID, at);
      case ':':
        return this.#readVariable(at) || this.#readSymbol(at);
      case '%':
        return this.#readTypeOfAnother(at) || this.#readSymbol(at);
      case '/':
        return this.#readComment(at) || this.#readLoneSolidus(at) || this.#readSymbol(at);
      case '-':
        return this.#readComment(at) || this.#readSymbol(at);
      default:
        return this.#readSymbol(at);
    }
  }

  #add(type: number, start: number, end: number): number {
    const { P } = this.#language;
    // Behind a dot stands a name: `new.end`.
    this.#joinBody(this.tracker.add(this.before(1) === P.PERIOD ? P.REGULAR_ID : type));
    this.#tokens.add(type, start, end);
    if (type === P.LONE_SOLIDUS || (type === P.SEMICOLON && !this.tracker.isOpen)) this.#beginStatement();
    return end;
  }

  /** Makes a single token of a routine's body, which the grammar doesn't read. */
  #joinBody(tokensBefore: number | undefined): void {
    if (tokensBefore === undefined) return;
    const first = this.#tokens.firstOfStatement + tokensBefore;
    const start = this.#tokens.startAt(first);
    const end = this.#tokens.endAt(this.#tokens.size - 1);
    if (start === undefined || end === undefined) return;
    this.#tokens.size = first;
    this.#tokens.add(this.#language.P.ROUTINE_DEFINITION, start, end);
    this.#language.onRoutine?.(start, end);
  }

  #beginStatement(): void {
    this.#tokens.beginStatement();
    this.tracker = this.#language.trackStatement();
  }

  /** SET and some others may end with their line, without a semicolon. */
  #endLine(): void {
    const { P } = this.#language;
    const { first } = this;
    if (first === P.SET || first === P.SHOW || first === P.EXIT || first === P.SQL_PLUS_LINE) this.#beginStatement();
  }

  #readClientLine(at: number): number {
    if (this.first !== 0 || !isFirstOnLine(this.script, at)) return 0;
    const command = this.script.slice(at, endOfMatch(firstWord, this.script, at)).toLowerCase();
    const type = this.#language.clientCommands.get(command);
    if (type === undefined) return 0;
    const end = endOfMatch(type === remark ? restOfLine : restOfCommand, this.script, at);
    if (type !== remark) this.#tokens.add(type, at, end);
    this.#beginStatement();
    return end;
  }

  #readComment(at: number): number {
    const end = this.#language.endOfComment(this.script, at);
    if (end) this.#language.onComment?.(at, end);
    return end;
  }

  #readWord(at: number): number {
    const { P, word, typeOfSeveralWords, endOfPrefixedText, getTypeOfWord } = this.#language;
    const endOfWord = this.#endOfTemplate(at) || endOfMatch(word, this.script, at);
    if (!endOfWord) return 0;
    const endOfText = endOfWord - at <= longestPrefix ? endOfPrefixedText(this.script, at) : 0;
    if (endOfText) return this.#add(P.CHAR_STRING, at, endOfText);

    // A column may be called "long".
    const endOfType = this.isNameExpected ? 0 : endOfMatch(typeOfSeveralWords, this.script, at);
    const end = endOfType || endOfWord;
    const written = this.script.slice(at, end).toLowerCase();
    const lacksEnd = beginnings.has(written) && this.first !== 0 && !this.tracker.isOpen && !this.#isEvent;
    if (lacksEnd && beginsStatement(this.script, at)) this.#add(P.SEMICOLON, at, at);
    return this.#add(getTypeOfWord(endOfType ? written.replaceAll(/\s+/g, ' ') : written, end, this), at, end);
  }

  /** A trigger has a list of these: `AFTER CREATE OR ALTER ON SCHEMA`. */
  get #isEvent(): boolean {
    const { P } = this.#language;
    return [P.AFTER, P.BEFORE, P.OR].includes(this.before(1));
  }

  #readNumber(at: number): number {
    const { P, number } = this.#language;
    const end = endOfMatch(number, this.script, at);
    if (!end) return 0;
    return this.#add(/^\d+$/.test(this.script.slice(at, end)) ? P.UNSIGNED_INTEGER : P.APPROXIMATE_NUM_LIT, at, end);
  }

  #readQuoted(type: number, at: number): number {
    const end = endOfQuoted(this.script, at);
    return end ? this.#add(type, at, end) : skipCharacter(this.script, at);
  }

  /** `:name` is a variable, but in `'key':name` the colon stands between a key and its value. */
  #readVariable(at: number): number {
    const { P } = this.#language;
    const endsOfKeys: readonly number[] = [P.CHAR_STRING, P.DELIMITED_ID, P.REGULAR_ID, P.RIGHT_PAREN];
    const end = endsOfKeys.includes(this.before(1)) ? 0 : endOfMatch(variable, this.script, at);
    return end && this.#add(P.BINDVAR, at, end);
  }

  #readTypeOfAnother(at: number): number {
    const { P } = this.#language;
    const end = endOfMatch(typeOfAnother, this.script, at);
    return end && this.#add(/row/i.test(this.script.slice(at, end)) ? P.PERCENT_ROWTYPE : P.PERCENT_TYPE, at, end);
  }

  /** A slash alone on its line tells the client to run everything before it. So does the one in `END; /`. */
  #readLoneSolidus(at: number): number {
    const isAlone = isFirstOnLine(this.script, at) && endOfMatch(blankRestOfLine, this.script, at + 1) > 0;
    // A second slash runs the same again. Many in a row would make the parser slow, since it compares each with all
    // that follow.
    if (this.before(1) === this.#language.P.LONE_SOLIDUS) return at + 1;
    return isAlone || this.first === 0 ? this.#add(this.#language.P.LONE_SOLIDUS, at, at + 1) : 0;
  }

  #readSymbol(at: number): number {
    const { symbols } = this.#language;
    const length = symbols.has(this.script.slice(at, at + 2)) ? 2 : 1;
    const type = symbols.get(this.script.slice(at, at + length));
    return type === undefined
      ? skipCharacter(this.script, at)
      : this.#add(type, at, Math.min(at + length, this.script.length));
  }
}

export const blankRestOfLine = /[ \t]*(?=\r?\n|\r?$)/y;

const longestPrefix = 2;
const beginnings: ReadonlySet<string> = new Set(['create', 'alter', 'drop', 'comment']);
const firstWord = /@@?|!|[a-z]+(?![\w$#])/iy;
const restOfLine = /[^\r\n]*/y;
/** A hyphen at the end of a line joins the next one. */
const restOfCommand = /(?:[^\r\n]*[^-\r\n][ \t]-[ \t]*\r?\n)*[^\r\n]*/y;
const variable = /:(?:\w+|"[^"]+")/y;
const typeOfAnother = /%\s*(?:row)?type(?![\w$#])/iy;
