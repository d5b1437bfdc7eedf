import { Db2Parser as P } from '../../../../build/parsers/db2/Db2Parser.js';
import type { StatementTracker } from '../oracleAndDb2/tokenizer.ts';

/**
 * The open parts of a routine: declarations up to their BEGIN, and blocks up to their END. The members of a package may
 * end with a BEGIN that shares the package's END.
 */
type Open = 'declarations' | 'package' | 'block';

/** Reads the tokens of a statement to find the body of a routine in it, which may contain semicolons. */
export class Bodies implements StatementTracker {
  /** How many tokens of the statement stand before the body. */
  #start: number | undefined;
  readonly #open: Open[] = [];
  #count = 0;
  #first = 0;
  #previous = 0;
  #hasBody = false;
  #isHead = false;
  #isPackage = false;
  #isInModule = false;
  #openParentheses = 0;

  get isOpen(): boolean {
    return this.#open.length > 0;
  }

  /** Only the token behind an END tells what ended: END IF and others end something inside. */
  add(type: number): number | undefined {
    const isEnd = this.isOpen && this.#previous === P.END && !innerEnds.has(type);
    if (isEnd) this.#open.pop();
    if (this.#count === 0) this.#first = type;
    if (!this.#hasBody) this.#begin(type);
    else if (this.isOpen || this.#start === undefined) this.#follow(type);
    this.#count += 1;
    this.#previous = type;
    // BEGIN END is no body, and the grammar reads packages.
    const hasBody = this.#start !== undefined && this.#count - this.#start > 3;
    return isEnd && !this.isOpen && hasBody ? this.#start : undefined;
  }

  /** CREATE OR REPLACE EDITIONABLE FUNCTION is the longest beginning, except for `ALTER MODULE m ADD FUNCTION`. */
  #begin(type: number): void {
    if (this.#count === 1 && this.#previous === P.BEGIN && type !== P.SEMICOLON) {
      this.#hasBody = true;
      this.#openBody('block', 0);
    } else if (this.#count === 2 && this.#first === P.DECLARE && type !== P.TEMPORARY && type !== P.CURSOR) {
      this.#hasBody = true;
      this.#openBody('declarations', 0);
    } else if (this.#count === 1 && this.#first === P.ALTER && type === P.MODULE) {
      this.#isInModule = true;
    } else if (routines.has(type) && (this.#isInModule || (this.#count <= 4 && routineStarts.has(this.#previous)))) {
      this.#hasBody = true;
      this.#isHead = type === P.FUNCTION || type === P.PROCEDURE;
      this.#isPackage = type === P.PACKAGE;
    }
  }

  #follow(type: number): void {
    if (endsOfHead.has(type)) this.#isHead = false;
    if (type === P.LEFT_PAREN) this.#openParentheses += 1;
    else if (type === P.RIGHT_PAREN) this.#openParentheses -= 1;
    else if (type === P.CASE && this.isOpen && this.#previous !== P.END) this.#open.push('block');
    else if (type === P.BEGIN) this.#beginBlock();
    else if (this.#openParentheses === 0) this.#trackHead(type);
  }

  #beginBlock(): void {
    if (this.#open.at(-1) === 'declarations') this.#open.splice(-1, 1, 'block');
    else if (this.#open.at(-1) !== 'package') this.#openBody('block', this.#count);
  }

  /** Only PL/SQL has declarations before the BEGIN, behind the IS or AS of the head. */
  #trackHead(type: number): void {
    const isDeclaring = this.#open.at(-1) === 'declarations';
    const isCall = this.#previous === P.IS || this.#previous === P.AS;
    if (this.isOpen && (type === P.FUNCTION || type === P.PROCEDURE)) this.#isHead = true;
    else if (isDeclaring && isCall && (type === P.LANGUAGE || type === P.EXTERNAL)) this.#leaveDeclarations();
    else if (this.#isHead && (type === P.IS || type === P.AS)) {
      this.#isHead = false;
      this.#openBody('declarations', this.#count + 1);
    } else if (this.#isPackage && !this.isOpen && (type === P.IS || type === P.AS)) this.#open.push('package');
  }

  #openBody(kind: Open, start: number): void {
    if (!this.isOpen) this.#start = start;
    this.#open.push(kind);
  }

  /** `AS LANGUAGE JAVA NAME '…'` stands for a body. */
  #leaveDeclarations(): void {
    this.#open.pop();
    if (!this.isOpen) this.#start = undefined;
  }
}

const routines = new Set<number>([P.FUNCTION, P.PROCEDURE, P.TRIGGER, P.PACKAGE]);
/** In SQL, an IS or AS behind these belongs to a condition or a column. */
const endsOfHead = new Set<number>([
  P.BEGIN,
  P.DELETE,
  P.INSERT,
  P.LANGUAGE,
  P.MERGE,
  P.RETURNS,
  P.SELECT,
  P.SEMICOLON,
  P.UPDATE,
]);
const routineStarts = new Set<number>([P.CREATE, P.REPLACE, P.EDITIONABLE, P.NONEDITIONABLE]);
const innerEnds = new Set<number>([P.FOR, P.IF, P.LOOP, P.REPEAT, P.WHILE]);
