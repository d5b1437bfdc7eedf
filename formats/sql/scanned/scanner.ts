/*
 * Walks once over a script, drops blanks and comments, and passes the remaining pieces as tokens
 * to a StatementBuilder. At each place the readers are tried in a fixed order, and the first that
 * reads something moves the scan on; the last one takes at least a single character. The builder
 * tells in turn whether a semicolon or a word may end its statement here, so tokens must reach it
 * in the order of the script. A finished statement goes to the callback at once, and a new builder
 * takes over, while the chosen delimiter stays in force.
 */
import { createScanningError } from '../ddlParsingError.ts';
import {
  beginsStatement,
  endOfComment,
  endOfFlatComment,
  endOfMatch,
  endOfQuoted,
  findTemplates,
  isFirstOnLine,
} from '../lexemes.ts';
import { controlCharacters } from '../textLiterals.ts';
import type { TextRules } from './dialect.ts';
import { type Statement, StatementBuilder, type Token } from './statement.ts';

/** Divides a script into statements and these into tokens, in one pass. Nothing ends inside of a quote or a comment. */
export const scanStatements = (script: string, rules: TextRules, onStatement: (statement: Statement) => void): void =>
  new Scanner(script, rules, onStatement).scan();

/** Each method reads from `at`, and returns where it stopped, or 0 if what it reads doesn't begin there. */
class Scanner {
  readonly #script: string;
  readonly #rules: TextRules;
  readonly #onStatement: (statement: Statement) => void;
  readonly #endOfTemplate: (at: number) => number;
  #statement: StatementBuilder;
  /**
   * Undefined while the semicolon is in use. It outlives the statements, until another delimiter
   * line changes it.
   */
  #delimiter: string | undefined;
  #isInVersionComment = false;

  constructor(script: string, rules: TextRules, onStatement: (statement: Statement) => void) {
    this.#script = script;
    this.#rules = rules;
    this.#onStatement = onStatement;
    this.#endOfTemplate = findTemplates(script);
    this.#statement = new StatementBuilder(rules);
  }

  scan(): void {
    const script = this.#script;
    for (let at = 0; at < script.length;) {
      // Delimiters are tried first, since `$$` or `//` could otherwise be taken for a quote, a
      // word or a comment.
      const code = script.charCodeAt(at);
      if (code <= 32 || code === 0xa0 || code === 0xfeff) at += 1;
      else at = this.#readDelimiter(at) || this.#readComment(at) || this.#readQuoted(at) || this.#readPlain(at);
    }
    // The last statement needs no semicolon.
    this.#endStatement();
  }

  #endStatement(isEnded = false): void {
    const statement = this.#statement.finish(this.#delimiter, isEnded);
    if (statement) this.#onStatement(statement);
    this.#statement = new StatementBuilder(this.#rules);
  }

  #readDelimiter(at: number): number {
    const script = this.#script;
    const isCustom = this.#delimiter !== undefined && script.startsWith(this.#delimiter, at);
    // With `BEGIN SELECT 1; END;` in a procedure and no chosen delimiter, the first semicolon is
    // inside a block and becomes a token, and the second ends the statement. Under a chosen
    // delimiter no semicolon ends a routine, but it still ends other statements.
    const isInRoutine = this.#statement.isRoutine && (this.#delimiter !== undefined || this.#statement.isInBlock);
    if (!isCustom && (script[at] !== ';' || isInRoutine)) return this.#readLine(at);
    this.#endStatement(isCustom);
    return at + (isCustom ? (this.#delimiter?.length ?? 1) : 1);
  }

  /** Skips lines that aren't SQL. */
  #readLine(at: number): number {
    const script = this.#script;
    const { batchEnd, clientLine, delimiter } = this.#rules;
    const end = batchEnd ? endOfMatch(batchEnd, script, at) : 0;
    // Checked before the test for an empty statement, because the end of a batch also ends a
    // routine whose blocks are still open.
    if (end && isFirstOnLine(script, at)) {
      this.#endStatement();
      return end;
    }
    // Lines for the client are looked for only between statements. Inside of one, the same words
    // are SQL.
    if (!this.#statement.isEmpty) return 0;
    if (!delimiter) return clientLine ? endOfMatch(clientLine, script, at) : 0;

    delimiter.lastIndex = at;
    const [line, chosen] = delimiter.exec(script) ?? [];
    // Choosing the semicolon again clears the field, so that the rules for semicolons in routines
    // apply as before.
    if (line) this.#delimiter = chosen === ';' ? undefined : chosen;
    return line ? at + line.length : 0;
  }

  #readComment(at: number): number {
    const script = this.#script;
    const character = script[at];
    const { lineComment, hasDoubleMinus, hasNestedComments, hasVersionComments } = this.#rules;
    // The opening mark was skipped alone, so its closing mark turns up here by itself and has to
    // be dropped before it is read as two signs.
    if (character === '*' && this.#isInVersionComment && script[at + 1] === '/') {
      this.#isInVersionComment = false;
      return at + 2;
    }
    // A quick way out for most characters. A dialect whose line comment begins with another one
    // would need it added here.
    if (character !== '-' && character !== '/' && character !== '#') return 0;
    // In `5--3` the second minus is a sign of the number, so the four characters from the 5 on are
    // tested. Both minuses then become tokens.
    if (hasDoubleMinus && doubleMinus.test(script.slice(Math.max(at - 1, 0), at + 3))) return 0;
    // The slashes of file://, which needs no quotes, don't begin a comment.
    if (script.startsWith('--', at) || (lineComment && script.startsWith(lineComment, at) && script[at - 1] !== ':')) {
      return endOfMatch(restOfLine, script, at);
    }
    if (!script.startsWith('/*', at)) return 0;

    const endOfVersion = hasVersionComments ? endOfMatch(version, script, at) : 0;
    if (endOfVersion) this.#isInVersionComment = true;
    return endOfVersion || (hasNestedComments ? endOfComment : endOfFlatComment)(script, at);
  }

  #readQuoted(at: number): number {
    const script = this.#script;
    const { escapingQuotes = '', hasBracketNames, hasContinuedLines, hasDollarQuotes } = this.#rules;
    // N'…' is a plain text, too, and so is E'…', whose backslashes escape.
    const open = script[at + 1] === "'" && /[ne]/i.test(script.charAt(at)) ? at + 1 : at;
    const quote = script.charAt(open);
    if (quote === "'" || quote === '"' || quote === '`') {
      const backslashEscapes = escapingQuotes.includes(quote);
      const end = this.#closed(at, endOfQuoted(script, open, { backslashEscapes }));
      // The builder drops the tokens of added rows, so their texts aren't cut out either.
      const inside = this.#statement.keepsTokens ? script.slice(open + 1, end - 1) : '';
      const joined = hasContinuedLines && quote === "'" ? inside.replace(/\\\r?\n/g, '') : inside;
      const value = unquote(joined, quote, backslashEscapes);
      return this.#add({ kind: quote === "'" ? 'text' : 'name', value, word: '', start: at, end });
    }
    if (quote === '[' && hasBracketNames) {
      let end = this.#closed(at, this.#endOf(']', at));
      // A doubled bracket stands for one inside the name. In `[a]]b]` the first search ends at 3,
      // where another bracket follows, so the next begins at 4 and ends at 6. The value is `a]b`.
      while (script[end] === ']') end = this.#closed(at, this.#endOf(']', end + 1));
      const value = script.slice(at + 1, end - 1).replaceAll(']]', ']');
      return this.#add({ kind: 'name', value, word: '', start: at, end });
    }
    const inside = quote === '$' && hasDollarQuotes ? endOfMatch(dollarQuote, script, at) : 0;
    if (!inside) return 0;
    const end = this.#closed(at, this.#endOf(script.slice(at, inside), inside));
    // The closing tag is as long as the opening one, which is `inside - at`. For `$f$ab$f$` that
    // is 3, and the value runs from 3 to 5.
    return this.#add({ kind: 'text', value: script.slice(inside, end - (inside - at)), word: '', start: at, end });
  }

  #readPlain(at: number): number {
    const script = this.#script;
    // Numbers come before words, but `2fast` fails as a number because a letter follows the digit,
    // and is then read as a word.
    const endOfNumber = endOfMatch(number, script, at);
    if (endOfNumber)
      return this.#add({ kind: 'number', value: script.slice(at, endOfNumber), word: '', start: at, end: endOfNumber });
    const endOfPath = this.#rules.hasStagePaths ? endOfMatch(stagePath, script, at) : 0;
    const endOfWord = endOfPath || this.#endOfTemplate(at) || endOfMatch(word, script, at);
    if (!endOfWord)
      return this.#add({ kind: 'sign', value: script.charAt(at), word: script.charAt(at), start: at, end: at + 1 });

    // The old statement has to be finished before this word is added, or the word would land in
    // it. Within a routine `mayEnd` is false, so the builder merely notes the place.
    if (this.#beginsNextStatement(at)) this.#endStatement();
    else if (script[at - 1] === '\n' && beginsStatement(script, at)) this.#statement.meetStatement(at);
    // END$$ are a word and a delimiter.
    const written = script.slice(at, endOfWord);
    // Only the part before the delimiter is taken, and the scan stops in front of it, so that
    // #readDelimiter meets it next.
    const value = this.#delimiter ? (written.split(this.#delimiter, 1)[0] ?? written) : written;
    return this.#add({ kind: 'word', value, word: value.toUpperCase(), start: at, end: at + value.length });
  }

  #beginsNextStatement(at: number): boolean {
    const { nextStatement, nextStatementOrClause } = this.#rules;
    if (!this.#statement.mayEnd) return false;
    if (beginsStatement(this.#script, at)) return true;
    if (!nextStatement) return false;
    if (endOfMatch(nextStatement, this.#script, at)) return true;
    if (!nextStatementOrClause) return false;
    const { mayHoldQuery, expectsQuery } = this.#statement;
    // In `CREATE VIEW v AS SELECT 1 SELECT 2` the AS makes a query expected, so the first SELECT
    // belongs to the view. That SELECT settles the expectation, and the second one begins a new
    // statement.
    if (mayHoldQuery) return !expectsQuery && endOfMatch(query, this.#script, at) > 0;
    return endOfMatch(nextStatementOrClause, this.#script, at) > 0;
  }

  #add(token: Token): number {
    this.#statement.add(token);
    return token.end;
  }

  #endOf(mark: string, from: number): number {
    const found = this.#script.indexOf(mark, from);
    return found < 0 ? 0 : found + mark.length;
  }

  /**
   * Reports the place where the quote opens, since the search for its end has run through the rest
   * of the script.
   */
  #closed(at: number, end: number): number {
    if (!end) throw createScanningError(this.#script, at, 'this quote is never closed');
    return end;
  }
}

const unquote = (text: string, quote: string, backslashEscapes: boolean): string => {
  if (!backslashEscapes || !text.includes('\\'))
    return text.includes(quote) ? text.replaceAll(quote + quote, quote) : text;
  // One pass undoes both kinds of escapes, so that a result isn't read again: two backslashes and
  // an n give a backslash and an n, not a line break. Other sequences, such as `\d`, keep their
  // backslash.
  return text.replaceAll(/\\[\\'"nrt]|\\u[\da-fA-F]{4}|''|""/g, (found) => {
    if (found[0] !== '\\') return found[0] === quote ? quote : found;
    if (found[1] === 'u') return String.fromCharCode(Number.parseInt(found.slice(2), 16));
    return controlCharacters.get(found.slice(1)) ?? found.slice(1);
  });
};

const doubleMinus = /^[\w)]--[\d(.]/;
/**
 * This pattern and those below are sticky: they match at the given place or not at all, and never
 * search ahead.
 */
const query = /select(?![\w$#@])/iy;
const restOfLine = /[^\n]*/y;
const version = /\/\*M?!\d{0,6}(?=[\sa-z])/iy;
const stagePath = /@[^\s;,()'"]+/y;
const dollarQuote = /\$(?:[a-z_]\w{0,60})?\$/iy;
// A name may begin with digits.
const number = /\d{1,400}(?:\.\d{1,400})?(?:e[+-]?\d{1,4})?(?![\w\u0080-\uffff])/iy;
/**
 * Leaves out the no-break space and the byte order mark, which the scan skips as blanks.
 */
const word = /[\w$#@\u00a1-\ufefe]+/y;
