import {
  Token,
  type CharStream,
  type Interval,
  type ParserRuleContext,
  type TokenSource,
  type TokenStream,
} from 'antlr4ng';

/** The types, starts and ends of a script's tokens. They are numbers in typed arrays, since a dump has millions. */
export class TokenList {
  #types: Uint16Array;
  #starts: Uint32Array;
  #ends: Uint32Array;
  readonly #statements: number[] = [0];
  size = 0;

  /** A server sends thousands of short scripts, one for each table, so the first size depends on the script. */
  constructor(script: string) {
    const room = Math.min(firstSize, script.length + 1);
    [this.#types, this.#starts, this.#ends] = [new Uint16Array(room), new Uint32Array(room), new Uint32Array(room)];
  }

  /** The end is the offset behind the last character. */
  add(type: number, start: number, end: number): void {
    if (this.size === this.#types.length) this.#grow();
    this.#types[this.size] = type;
    this.#starts[this.size] = start;
    this.#ends[this.size] = end;
    this.size += 1;
  }

  /** Marks the next token as the first one of a statement. */
  beginStatement(): void {
    if (this.firstOfStatement < this.size) this.#statements.push(this.size);
  }

  /** The first token of the current statement. */
  get firstOfStatement(): number {
    return this.#statements.at(-1) ?? 0;
  }

  /** The end of the statement that contains this token. */
  endOfStatement(index: number): number {
    let from = 0;
    let to = this.#statements.length;
    while (from < to) {
      const middle = (from + to) >> 1;
      if ((this.#statements[middle] ?? 0) <= index) from = middle + 1;
      else to = middle;
    }
    return this.#statements[from] ?? this.size;
  }

  typeAt(index: number): number | undefined {
    return index < this.size ? this.#types[index] : undefined;
  }

  changeType(index: number, type: number): void {
    this.#types[index] = type;
  }

  startAt(index: number): number | undefined {
    return index < this.size ? this.#starts[index] : undefined;
  }

  endAt(index: number): number | undefined {
    return index < this.size ? this.#ends[index] : undefined;
  }

  #grow(): void {
    const types = new Uint16Array(this.size * 2);
    const starts = new Uint32Array(this.size * 2);
    const ends = new Uint32Array(this.size * 2);
    types.set(this.#types);
    starts.set(this.#starts);
    ends.set(this.#ends);
    [this.#types, this.#starts, this.#ends] = [types, starts, ends];
  }
}

/** Enough for a script of a megabyte. The system only assigns the memory that is written to. */
const firstSize = 2 ** 18;

/**
 * The tokens of a script, for a generated parser. Offsets are those of the JavaScript string. Most tokens are only
 * counted, so a token becomes an object when the parser takes it. It knows its place in its statement, not in the
 * script, so that statements of the same shape can share one tree (see `moveStatement`).
 */
export class ScriptTokens implements TokenStream {
  readonly script: string;
  readonly #list: TokenList;
  #statement: Statement = { first: 0, taken: [] };
  index = 0;

  constructor(script: string, list: TokenList) {
    this.script = script;
    this.#list = list;
  }

  /** Begins a new statement, to which the next tokens belong. */
  beginStatement(): Statement {
    this.#statement = { first: this.index, taken: [] };
    return this.#statement;
  }

  typeAt(index: number): number {
    return this.#list.typeAt(index) ?? Token.EOF;
  }

  /** Gives a token of the current statement another meaning. */
  changeType(index: number, type: number): void {
    this.#list.changeType(index, type);
    const place = index - this.#statement.first;
    this.#statement.taken[place] = new ScriptToken(this, this.#statement, place);
  }

  startAt(index: number): number {
    return this.#list.startAt(index) ?? this.script.length;
  }

  /** The runtime expects the offset of the last character itself. */
  stopAt(index: number): number {
    return (this.#list.endAt(index) ?? this.script.length) - 1;
  }

  endOfStatement(index: number): number {
    return this.#list.endOfStatement(index);
  }

  get size(): number {
    return this.#list.size;
  }

  LA(offset: number): number {
    return this.typeAt(offset > 0 ? this.index + offset - 1 : this.index + offset);
  }

  LT(offset: number): Token | null {
    const index = offset > 0 ? this.index + offset - 1 : this.index + offset;
    return index < 0 ? null : this.get(index);
  }

  get(index: number): Token {
    const place = index - this.#statement.first;
    return (this.#statement.taken[place] ??= new ScriptToken(this, this.#statement, place));
  }

  consume(): void {
    this.index += 1;
  }

  seek(index: number): void {
    this.index = index;
  }

  mark(): number {
    return 0;
  }

  release(): void {}

  getSourceName(): string {
    return 'script';
  }

  getText(): string {
    return this.script;
  }

  getTextFromInterval({ start, stop }: Interval): string {
    return this.script.slice(this.startAt(start), this.stopAt(stop) + 1);
  }

  getTextFromContext({ start, stop }: ParserRuleContext): string {
    return this.getTextFromRange(start, stop);
  }

  getTextFromRange(start: Token | null, stop: Token | null): string {
    return start && stop ? this.script.slice(start.start, stop.stop + 1) : '';
  }

  // The parser uses a source only to make up missing tokens, which never happens: the first error ends the parse.
  get tokenSource(): TokenSource {
    throw new Error('The tokens of a script have no source');
  }

  setLine(): void {}

  setColumn(): void {}
}

/** A statement that is being parsed: the index of its first token, and those that the parser took. */
export interface Statement {
  first: number;
  readonly taken: Token[];
}

/** Moves the tokens of a statement, and so its whole tree, to a later statement of the same shape. */
export const moveStatement = (statement: Statement, first: number): void => {
  statement.first = first;
};

/** The text of a node as it stands in the script, with its blanks and comments. */
export const getOriginalText = (node: ParserRuleContext | null | undefined): string => {
  const { start, stop } = node ?? {};
  // An empty clause begins behind its end.
  return start && stop && start.tokenIndex <= stop.tokenIndex ? scriptOf(start).slice(start.start, stop.stop + 1) : '';
};

/**
 * The texts of a node's tokens. They are read from the script, since walking down the tree fails on lists of thousands
 * of items.
 */
export const getTokenTexts = (node: ParserRuleContext | null | undefined): readonly string[] => {
  const { start, stop } = node ?? {};
  return start instanceof ScriptToken && stop ? start.textsUpTo(stop) : [];
};

/** The node's tokens without anything between them: a name, or one word. */
export const getNodeText = (node: ParserRuleContext | null | undefined): string => getTokenTexts(node).join('');

/** The same for values of several words: blanks stay where words and texts would run together. */
export const getValueText = (node: ParserRuleContext | null | undefined): string => {
  const { start, stop } = node ?? {};
  return start instanceof ScriptToken && stop ? start.valueUpTo(stop) : '';
};

const runTogether = /^(?:[\w$\u0080-\uffff)'"\]][\w$\u0080-\uffff]|[\w$\u0080-\uffff)]['"]|[-+*/<>=~!@#%^&|`?]{2})$/;

const scriptOf = (token: Token): string => (token instanceof ScriptToken ? token.script : '');

class ScriptToken implements Token {
  readonly #tokens: ScriptTokens;
  readonly #statement: Statement;
  readonly #place: number;
  readonly type: number;
  readonly channel = Token.DEFAULT_CHANNEL;
  readonly tokenSource = null;
  readonly inputStream: CharStream | null = null;

  constructor(tokens: ScriptTokens, statement: Statement, place: number) {
    this.#tokens = tokens;
    this.#statement = statement;
    this.#place = place;
    this.type = tokens.typeAt(statement.first + place);
  }

  get script(): string {
    return this.#tokens.script;
  }

  textsUpTo({ tokenIndex: last }: Token): readonly string[] {
    const texts: string[] = [];
    for (let index = this.tokenIndex; index <= last; index += 1) {
      texts.push(this.script.slice(this.#tokens.startAt(index), this.#tokens.stopAt(index) + 1));
    }
    return texts;
  }

  valueUpTo({ tokenIndex: last }: Token): string {
    let value = '';
    for (let index = this.tokenIndex; index <= last; index += 1) {
      const start = this.#tokens.startAt(index);
      const text = this.script.slice(start, this.#tokens.stopAt(index) + 1);
      const isApart = index > this.tokenIndex && start > this.#tokens.stopAt(index - 1) + 1;
      value += isApart && runTogether.test(value.slice(-1) + text.charAt(0)) ? ` ${text}` : text;
    }
    return value;
  }

  get tokenIndex(): number {
    return this.#statement.first + this.#place;
  }

  get start(): number {
    return this.#tokens.startAt(this.tokenIndex);
  }

  get stop(): number {
    return this.#tokens.stopAt(this.tokenIndex);
  }

  get text(): string {
    return this.type === Token.EOF ? '<EOF>' : this.#tokens.script.slice(this.start, this.stop + 1);
  }

  get line(): number {
    return this.#tokens.script.slice(0, this.start).split('\n').length;
  }

  get column(): number {
    return this.start - (this.#tokens.script.lastIndexOf('\n', this.start - 1) + 1);
  }
}
