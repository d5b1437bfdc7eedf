import type { TextRules } from './dialect.ts';

export interface Token {
  /** A "name" is in any quotes but single ones. A "group" is everything in a pair of brackets. */
  readonly kind: 'word' | 'name' | 'text' | 'number' | 'sign' | 'group';
  /** Without its quotes. */
  readonly value: string;
  /** A word in capitals, or a sign. Empty for tokens that can't be a key word. */
  readonly word: string;
  readonly start: number;
  readonly end: number;
  readonly items?: readonly Token[];
}

export interface Statement {
  /** For a statement that adds rows, only the first tokens. */
  readonly tokens: readonly Token[];
  /** The sign that the script chose for the end of statements, if it isn't the semicolon. */
  readonly delimiter: string | undefined;
  /** The place of a bracket that is never closed. Its group runs to the end of the statement. */
  readonly openBracket: number | undefined;
  /** Of a routine: the end of what surely belongs to it. */
  readonly endOfRoutine?: number | undefined;
}

interface OpenGroup {
  readonly opening: Token;
  readonly outer: Token[];
}

/** Groups the tokens of a statement by their brackets, and tracks whether a semicolon would end it. */
export class StatementBuilder {
  keepsTokens = true;
  isRoutine = false;
  /** False for definitions of tables and indexes, until their AS. */
  mayHoldQuery = true;
  readonly #rules: TextRules;
  readonly #open: OpenGroup[] = [];
  #tokens: Token[] = [];
  #isHead = false;
  #isDefinition = false;
  /** Whether a query has to come. */
  #awaitsQuery = false;
  #previous: Token | undefined;
  #blocks = 0;
  /** The last word of a routine, unless it is a name behind a dot: `new.end`. */
  #keyWord = '';
  #isDeclaring = false;
  #nextStatement: number | undefined;

  constructor(rules: TextRules) {
    this.#rules = rules;
  }

  get isEmpty(): boolean {
    return this.#previous === undefined;
  }

  /** Whether the place is within a routine, where most semicolons end something inside. */
  get isInBlock(): boolean {
    return this.#hasOpenBlock || this.#rules.batchEnd !== undefined;
  }

  get #hasOpenBlock(): boolean {
    const blocks = this.#blocks - (this.#keyWord === 'END' ? 1 : 0);
    return blocks > 0 || this.#isDeclaring || this.#open.length > 0;
  }

  /** Whether the next word could begin another statement: not in `GRANT CREATE TABLE`. */
  get mayEnd(): boolean {
    return !this.isEmpty && !this.isRoutine && this.#open.length === 0 && !goesOn.has(this.#previous?.word ?? '');
  }

  /** Whether a SELECT here belongs to the statement: `INSERT INTO t SELECT …`, and behind a UNION. */
  get expectsQuery(): boolean {
    return this.#awaitsQuery || leadsToQuery.has(this.#previous?.word ?? '');
  }

  /** Another statement seems to begin here. Behind a routine without an end, it may be none of the routine's. */
  meetStatement(at: number): void {
    if (this.isRoutine && !this.#hasOpenBlock) this.#nextStatement ??= at;
  }

  add(token: Token): void {
    const previous = this.#previous;
    this.#previous = token;
    if (this.#awaitsQuery && this.#open.length === 0 && givesRows.has(token.word)) this.#awaitsQuery = false;
    if (!this.keepsTokens) return;
    if (!previous) {
      this.keepsTokens = !dataVerbs.has(token.word);
      this.#isHead = definingVerbs.has(token.word);
      this.#isDefinition = this.#isHead;
      this.#awaitsQuery = token.word === 'INSERT' || token.word === 'WITH';
      this.mayHoldQuery = !this.#isHead && token.word !== 'DROP';
    } else if (this.#isHead) this.#trackHead(token);
    else if (this.isRoutine) this.#trackBody(previous.word === '.' ? '' : token.word);

    if (token.word === 'AS' && this.#open.length === 0) {
      this.mayHoldQuery = true;
      this.#awaitsQuery ||= this.#isDefinition;
    }

    const isAngle = token.word === '<' && this.#rules.hasAngleTypes && angleTypes.has(previous?.word ?? '');
    if (token.word === '(' || isAngle) {
      this.#open.push({ opening: token, outer: this.#tokens });
      this.#tokens = [];
    } else if (token.word === ')' || (token.word === '>' && this.#open.at(-1)?.opening.word === '<')) {
      this.#close(token.end);
    } else this.#tokens.push(token);
  }

  /** @param isEnded whether the sign was met that the script has chosen for the end of its statements */
  finish(delimiter: string | undefined, isEnded: boolean): Statement | undefined {
    if (!this.#previous) return undefined;
    const openBracket = this.#open[0]?.opening.start;
    const { end } = this.#previous;
    const endOfRoutine = isEnded ? end : this.#findEndOfRoutine(end);
    while (this.#open.length > 0) this.#close(end);
    return { tokens: this.#tokens, delimiter, openBracket, ...(this.isRoutine && { endOfRoutine }) };
  }

  #findEndOfRoutine(end: number): number | undefined {
    const isWhole = this.#rules.batchEnd !== undefined || !this.#hasOpenBlock;
    return isWhole ? (this.#nextStatement ?? end) : undefined;
  }

  #close(end: number): void {
    const { opening, outer } = this.#open.pop() ?? {};
    if (!opening || !outer) return;
    outer.push({ kind: 'group', value: opening.value, word: '', start: opening.start, end, items: this.#tokens });
    this.#tokens = outer;
  }

  #trackHead({ word }: Token): void {
    this.isRoutine = routines.has(word);
    this.#isHead = !this.isRoutine && !otherObjects.has(word) && this.#tokens.length < longestHead;
  }

  /** An END counts when the word behind it is known: the beginning of what END IF ends wasn't counted. */
  #trackBody(word: string): void {
    const previous = this.#keyWord;
    this.#keyWord = word;
    if (previous === 'END' && !innerEnds.has(word)) this.#blocks -= 1;
    if (word === 'DECLARE' && previous === 'AS') this.#isDeclaring = true;
    if (word === 'BEGIN') this.#isDeclaring = false;
    if (word === 'BEGIN' || (word === 'CASE' && previous !== 'END')) this.#blocks += 1;
    if (previous === 'BEGIN' && notBlocks.has(word)) this.#blocks -= 1;
  }
}

const dataVerbs = new Set(['INSERT', 'COPY']);
const givesRows = new Set(['SELECT', 'VALUES']);
const leadsToQuery = new Set(['(', 'FOR', 'UNION', 'ALL', 'EXCEPT', 'INTERSECT']);
const definingVerbs = new Set(['CREATE', 'REPLACE', 'ALTER']);
const routines = new Set(['PROCEDURE', 'PROC', 'FUNCTION', 'TRIGGER', 'EVENT', 'MACRO', 'TASK']);
const otherObjects = new Set([
  'TABLE',
  'VIEW',
  'INDEX',
  'SCHEMA',
  'DATABASE',
  'TYPE',
  'INTO',
  'PARTITION',
  'ROLE',
  'USER',
]);
/** CREATE OR REPLACE DEFINER = a @ b AGGREGATE FUNCTION. */
const longestHead = 10;
/** `BEGIN(period)` is a function. */
const notBlocks = new Set(['TRANSACTION', 'TRAN', ';', '(']);
/** What an END ends that isn't a block. */
const innerEnds = new Set(['IF', 'LOOP', 'WHILE', 'REPEAT', 'FOR', 'TRANSACTION', '(']);
const goesOn = new Set(['EXPLAIN', 'GRANT', 'DENY', 'REVOKE', 'OR', 'WITH', 'BULK', ',', '.']);
const angleTypes = new Set(['ARRAY', 'MAP', 'STRUCT', 'UNIONTYPE']);
