import { OracleParser as P } from '../../../../build/parsers/oracle/OracleParser.js';
import type { StatementTracker } from '../oracleAndDb2/tokenizer.ts';

/**
 * The open parts of a PL/SQL statement: declarations up to their BEGIN, the others up to their END. The members of a
 * package may end with a BEGIN that shares the package's END. A CASE with a semicolon in it is a block.
 */
type Open = 'declarations' | 'package' | 'compound trigger' | 'block' | 'case';

/** Reads the tokens of a statement to find its end: in PL/SQL, most semicolons end something inside. */
export class Blocks implements StatementTracker {
  /** How many tokens stand before the definition of the function or procedure that the statement creates. */
  #definitionStart: number | undefined;
  readonly #open: Open[] = [];
  #first = 0;
  #previous = 0;
  #count = 0;
  #unit = 0;
  #isHeadOfRoutine = false;
  #openParentheses = 0;

  get isOpen(): boolean {
    return this.#open.length > 0;
  }

  add(type: number): number | undefined {
    if (this.#count === 0) this.#first = type;
    this.#count += 1;
    if (this.#unit === 0 && this.#beginsUnit(type)) this.#unit = type;
    if (this.#unit !== 0) this.#follow(type);
    this.#previous = type;
    return type === P.LONE_SOLIDUS || (type === P.SEMICOLON && !this.isOpen) ? this.#definitionStart : undefined;
  }

  #beginsUnit(type: number): boolean {
    if (this.#first !== P.CREATE) return this.#count === 1 && (type === P.BEGIN || type === P.DECLARE);
    // CREATE OR REPLACE EDITIONABLE TYPE BODY is the longest beginning. Tables may be called "function".
    if (this.#count > 6) return false;
    return (
      (createdUnits.has(type) && beforeUnits.has(this.#previous)) || (type === P.BODY && this.#previous === P.TYPE)
    );
  }

  #follow(type: number): void {
    const innermost = this.#open.at(-1);
    // END IF ends something inside of a block. But in `1..CASE … END LOOP`, the END is that of the CASE.
    if (this.#previous === P.END && (innermost === 'case' || (type !== P.IF && type !== P.LOOP))) this.#open.pop();
    if (type === P.LEFT_PAREN) this.#openParentheses += 1;
    else if (type === P.RIGHT_PAREN) this.#openParentheses -= 1;
    else if (type === P.CASE && this.#previous !== P.END) this.#open.push('case');
    else if (type === P.SEMICOLON) {
      this.#isHeadOfRoutine = false;
      if (this.#open.at(-1) === 'case') this.#open.splice(-1, 1, 'block');
    } else if (this.#openParentheses === 0) this.#trackWord(type);
  }

  #trackWord(type: number): void {
    const innermost = this.#open.at(-1);
    // A routine without its IS is broken, but its body still isn't a statement of the script.
    if (type === P.BEGIN && this.#isHeadOfRoutine && !this.isOpen) this.#definitionStart = this.#count - 1;

    if (type === P.FUNCTION || type === P.PROCEDURE) this.#isHeadOfRoutine = true;
    else if (type === P.IS || type === P.AS) this.#beginDefinition();
    else if (this.#isCallSpecification(type)) this.#leaveDefinition();
    else if (type === P.DECLARE && innermost !== 'declarations') this.#open.push('declarations');
    else if (type === P.BEGIN && innermost === 'declarations') this.#open.splice(-1, 1, 'block');
    else if (type === P.BEGIN && innermost !== 'package') this.#open.push('block');
    else if (type === P.TRIGGER && this.#previous === P.COMPOUND) this.#open.push('compound trigger');
  }

  #beginDefinition(): void {
    if (this.#isHeadOfRoutine) {
      if (!this.isOpen) this.#definitionStart = this.#count;
      this.#isHeadOfRoutine = false;
      this.#open.push('declarations');
    } else if (!this.isOpen && (this.#unit === P.PACKAGE || this.#unit === P.BODY)) {
      this.#open.push('package');
    }
  }

  /** `IS LANGUAGE JAVA NAME '…'` replaces a whole definition. */
  #isCallSpecification(type: number): boolean {
    if (this.#open.at(-1) !== 'declarations') return false;
    if (type === P.EXTERNAL) return this.#previous === P.IS || this.#previous === P.AS;
    return this.#previous === P.LANGUAGE && (type === P.JAVA || type === P.C_LETTER);
  }

  #leaveDefinition(): void {
    this.#open.pop();
    if (!this.isOpen) this.#definitionStart = undefined;
  }
}

const beforeUnits = new Set<number>([P.CREATE, P.REPLACE, P.EDITIONABLE, P.NONEDITIONABLE]);
const createdUnits = new Set<number>([P.FUNCTION, P.PROCEDURE, P.PACKAGE, P.TRIGGER]);
