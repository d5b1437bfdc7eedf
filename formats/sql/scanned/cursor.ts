import { readNumber } from '../../../common/readNumber.ts';
import type { Token } from './statement.ts';

/** Tokens in a row. */
interface UnreadTokens {
  readonly first: Token;
  last: Token;
}

/** A place among the tokens of a statement or of one of its groups. Methods that find nothing to read don't move it. */
export class Cursor {
  at = 0;
  readonly tokens: readonly Token[];
  /** What no reader knew, in the whole statement. */
  readonly unread: UnreadTokens[];
  readonly #script: string;

  constructor(script: string, tokens: readonly Token[], unread: UnreadTokens[] = []) {
    this.#script = script;
    this.tokens = tokens;
    this.unread = unread;
  }

  get isDone(): boolean {
    return this.at >= this.tokens.length;
  }

  /** The next token's word or sign. */
  get word(): string {
    return this.tokens[this.at]?.word ?? '';
  }

  peek(ahead = 0): Token | undefined {
    return this.tokens[this.at + ahead];
  }

  skip(): void {
    this.at += 1;
  }

  /** Moves past a token that no reader knows. The report names it. */
  passOver(): void {
    const token = this.peek();
    if (!token) return;
    const before = this.unread.at(-1);
    if (before && before.last === this.peek(-1)) before.last = token;
    else this.unread.push({ first: token, last: token });
    this.skip();
  }

  passOverRest(): void {
    while (!this.isDone) this.passOver();
  }

  /** Moves past these words, if all of them follow: "IF NOT EXISTS". */
  takes(phrase: string): boolean {
    if (!phrase.startsWith(this.word) || this.word === '') return false;
    const words = phrase.split(' ');
    if (!words.every((word, ahead) => this.peek(ahead)?.word === word)) return false;
    this.at += words.length;
    return true;
  }

  /** Moves past the first of these phrases that follows. */
  takesOne(phrases: readonly string[]): string | undefined {
    return phrases.find((phrase) => this.takes(phrase));
  }

  name(): string | undefined {
    const token = this.peek();
    if (!token || token.kind === 'sign' || token.kind === 'group') return undefined;
    this.skip();
    return token.value;
  }

  /** The parts of a dotted name. A part that is left out, as in `db..t`, is empty. */
  path(): readonly string[] {
    const first = this.name();
    const path = first === undefined ? [] : [first];
    while (path.length > 0 && this.takes('.')) path.push(this.name() ?? '');
    return path;
  }

  /** The value of an option, with or without "=": a text, a name, a number, or the content of brackets. */
  value(): string | undefined {
    this.takes('=');
    const sign = this.takesOne(['-', '+']) ?? '';
    const value = this.group()?.rest() ?? this.path().join('.');
    return value === '' ? undefined : sign + value;
  }

  number(): number | string | undefined {
    return readNumber(this.value() ?? '');
  }

  group(): Cursor | undefined {
    const items = this.peek()?.items;
    if (items) this.skip();
    return items && new Cursor(this.#script, items, this.unread);
  }

  /** The members of the group that follows. */
  list(): readonly Cursor[] {
    return this.group()?.members() ?? [];
  }

  /** Everything that is left, divided at commas. */
  members(): readonly Cursor[] {
    const members: Cursor[] = [];
    while (!this.isDone) {
      const from = this.at;
      while (!this.isDone && this.word !== ',') this.skip();
      if (this.at > from) members.push(new Cursor(this.#script, this.tokens.slice(from, this.at), this.unread));
      this.skip();
    }
    return members;
  }

  /** The arguments of a procedure in the order of its parameters, whether they are given by name or by place. */
  arguments(parameters: readonly string[]): readonly (string | undefined)[] {
    const values: (string | undefined)[] = [];
    for (const [place, member] of this.members().entries()) {
      const named = parameters.indexOf(member.word);
      if (named >= 0) member.skip();
      member.takes('=');
      values[named >= 0 ? named : place] = member.word === 'NULL' ? undefined : member.name();
    }
    return values;
  }

  /** The text of everything that is left. */
  rest(): string {
    return this.textUntil(() => false);
  }

  textUntil(isEnd: (cursor: Cursor) => boolean): string {
    const from = this.at;
    while (!this.isDone && !isEnd(this)) this.skip();
    return this.textSince(from);
  }

  textSince(from: number): string {
    const first = this.tokens[from];
    const last = this.tokens[Math.min(this.at, this.tokens.length) - 1];
    return first && last && this.at > from ? this.#script.slice(first.start, last.end) : '';
  }

  /** The same without comments, for readers that don't know those of the dialect. */
  codeSince(from: number): string {
    return this.#joinCode(this.tokens.slice(from, this.at));
  }

  #joinCode(tokens: readonly Token[]): string {
    return tokens
      .map((token, place) => {
        const { start, end, items, value } = token;
        const touches = place === 0 || tokens[place - 1]?.end === start;
        const code = items
          ? `${value}${this.#joinCode(items)}${this.#script[end - 1]}`
          : this.#script.slice(start, end);
        return touches ? code : ` ${code}`;
      })
      .join('');
  }

  /** Values joined by operators, without brackets around the whole. A lone text gives its value. */
  expression(): string {
    const from = this.at;
    this.takes('NEXT VALUE FOR');
    for (let needsMore = true; !this.isDone; this.skip()) {
      const { kind, word = '' } = this.peek() ?? {};
      const before = this.peek(-1);
      const isAttached =
        kind === 'group' || (kind === 'text' && before?.kind === 'word') || restsOfTypes.has(`${before?.word} ${word}`);
      if (!needsMore && !isAttached && (kind !== 'sign' || word === ',')) break;
      if (word === 'CASE') this.#goToEndOfCase();
      needsMore = kind === 'sign';
    }
    let tokens: readonly Token[] = this.tokens.slice(from, this.at);
    while (tokens.length === 1 && tokens[0]?.items) tokens = tokens[0].items;
    return tokens.length === 1 ? (tokens[0]?.value ?? '') : new Cursor(this.#script, tokens).rest();
  }

  #goToEndOfCase(): void {
    for (let open = 1; open > 0 && this.peek(1);) {
      this.skip();
      if (this.word === 'CASE') open += 1;
      if (this.word === 'END') open -= 1;
    }
  }
}

/** Words that continue the type of a cast: `'a'::character varying`. */
const restsOfTypes: ReadonlySet<string> = new Set([
  'CHARACTER VARYING',
  'DOUBLE PRECISION',
  'TIMESTAMP WITH',
  'TIMESTAMP WITHOUT',
  'WITH TIME',
  'WITHOUT TIME',
  'TIME ZONE',
]);
