/*
 * Turns a PostgreSQL script into tokens with the parser's type numbers, in one pass from left to
 * right. A loop hands each position to a dispatcher, which picks a reader by the character there;
 * the reader adds its tokens, if any, and returns where to go on. What was read before lives in
 * the token list, which gives the previous type and the start of the statement, and in a count of
 * open brackets. Later choices depend on both, so tokens have to be added in the order of the
 * script.
 */
import { PostgresParser as P } from '../../../../build/parsers/postgresql/PostgresParser.js';
import { beginsStatement, endOfComment, endOfMatch, endOfQuoted, findTemplates, skipCharacter } from '../../lexemes.ts';
import { ScriptTokens, TokenList } from '../tokens.ts';
import { endOfOperator, endOfString, isOperatorCharacter } from './lexemes.ts';
import { keywords, symbols } from './vocabulary.ts';

export const readPostgresTokens = (script: string): ScriptTokens => new Tokenizer(script).read();

/**
 * Written by hand, since PostgreSQL reads characters by what came before: tags of dollar quotes, rows of data behind
 * COPY, operators beside comments. Each method reads one token from `at` and returns its end.
 */
class Tokenizer {
  readonly #script: string;
  readonly #tokens: TokenList;
  readonly #endOfTemplate: (at: number) => number;
  /**
   * Set back to 0 at the end of a statement, so a `[` left open there doesn't change how colons
   * are read in the next one.
   */
  #openBrackets = 0;

  constructor(script: string) {
    this.#endOfTemplate = findTemplates(script);
    this.#script = script;
    this.#tokens = new TokenList(script);
  }

  read(): ScriptTokens {
    let at = 0;
    // A reader has to return a position behind `at`, or this loop would never end.
    while (at < this.#script.length) at = this.#readAt(at);
    return new ScriptTokens(this.#script, this.#tokens);
  }

  #readAt(at: number): number {
    const code = this.#script.charCodeAt(at);
    if (code <= 32) return at + 1;
    const endOfTemplate = this.#endOfTemplate(at);
    // Asked before the words, since the pattern for words stops at `{`: without this,
    // `x_${c}_${d}e` would fall apart instead of being one identifier.
    if (endOfTemplate) return this.#add(P.Identifier, at, endOfTemplate);
    if (code >= 97 && code <= 122) return this.#readWord(at);
    if (code === 39) return this.#readQuoted({ type: P.StringConstant, at, end: endOfString(this.#script, at) });
    if (code >= 48 && code <= 57) return this.#readNumber(at);
    // Codes from 128 on count as letters. Both halves of a surrogate pair are among them, so `𝒳`
    // is read as one word.
    if ((code >= 65 && code <= 90) || code === 95 || code >= 128) return this.#readWord(at);
    if (isOperatorCharacter(code)) return this.#readOperatorOrComment(at);
    switch (this.#script.charAt(at)) {
      case '"':
        return this.#readQuoted({ type: P.QuotedIdentifier, at, end: endOfQuoted(this.#script, at) });
      case '$':
        return this.#readDollar(at);
      case '\\':
        return this.#readCommandToPsql(at);
      case ':':
        return this.#readColon(at);
      case '.':
        // `.5` is a number, but the dot in `a.b` is a symbol. In `10..1` the first dot is followed
        // by another dot, so it goes to the symbols too.
        return /\d/.test(this.#script.charAt(at + 1)) ? this.#readNumber(at) : this.#readSymbol(at);
      default:
        return this.#readSymbol(at);
    }
  }

  #add(type: number, start: number, end: number): number {
    this.#tokens.add(type, start, end);
    return end;
  }

  /**
   * Comments add no tokens, so this looks past them, and it isn't limited to the current
   * statement.
   */
  get #previousType(): number | undefined {
    return this.#tokens.typeAt(this.#tokens.size - 1);
  }

  #readWord(at: number): number {
    const next = this.#script.charAt(at + 1);
    // The position of the opening quote, or 0 for a plain word. In `U&'x'` at 0 it is 2, since the
    // pattern only looks ahead at the quote.
    const prefix = next === "'" || next === '&' ? endOfMatch(quotePrefix, this.#script, at) : 0;
    if (prefix) {
      const letter = this.#script.charAt(at).toUpperCase();
      if (this.#script.charAt(prefix) === '"') {
        return this.#readQuoted({ type: P.UnicodeQuotedIdentifier, at, end: endOfQuoted(this.#script, prefix) });
      }
      // Backslashes escape only behind E: `E'\''` is one whole string.
      const end = endOfString(this.#script, prefix, { backslashEscapes: letter === 'E' });
      return this.#readQuoted({ type: typesOfPrefixes[letter] ?? P.StringConstant, at, end });
    }
    const end = endOfMatch(word, this.#script, at);
    const text = this.#script.slice(at, end);
    const type = keywords.get(text) ?? keywords.get(text.toLowerCase()) ?? P.Identifier;
    // A statement without `;` gets an empty one, with equal start and end, right before the word
    // that begins the next. It has to be added before the word itself, so that the word becomes
    // the first token of the new statement.
    if (beginnings.has(type) && this.#lacksEnd(at)) this.#endStatement(this.#add(P.SEMI, at, at));
    return this.#add(type, at, end);
  }

  /** CREATE SCHEMA may contain tables, which have no end of their own. */
  #lacksEnd(at: number): boolean {
    // Right behind a `;` the statement has no tokens yet, so `first` equals the size and no second
    // end is added.
    const first = this.#tokens.firstOfStatement;
    const isInSchema = this.#tokens.typeAt(first + 1) === P.SCHEMA;
    return first < this.#tokens.size && !isInSchema && beginsStatement(this.#script, at);
  }

  #readNumber(at: number): number {
    const end = endOfMatch(number, this.#script, at);
    // `0x1F` and `1_000` are whole; `10.`, `1.5` and `1e5` aren't.
    const isWhole = wholeNumber.test(this.#script.slice(at, end));
    const isVisibility = this.#previousType === P.VISIBILITY;
    return this.#add(isWhole ? P.Integral : isVisibility ? P.FCONST : P.Numeric, at, end);
  }

  #readQuoted({ type, at, end }: { readonly type: number; readonly at: number; readonly end: number }): number {
    // An `end` of 0 stands for a literal that has no end. It adds no token, and reading goes on
    // behind the skipped character.
    return end ? this.#add(type, at, end) : skipCharacter(this.#script, at);
  }

  #readOperatorOrComment(at: number): number {
    const commentEnd = endOfComment(this.#script, at);
    if (commentEnd) return commentEnd;
    const end = endOfOperator(this.#script, at);
    return this.#add(symbols.get(this.#script.slice(at, end)) ?? P.Operator, at, end);
  }

  /** `$1`, or `$tag$ text $tag$`. */
  #readDollar(at: number): number {
    // A tag can't begin with a digit, so `$1` is never the start of a quoted text.
    const parameterEnd = endOfMatch(parameter, this.#script, at);
    if (parameterEnd) return this.#add(P.PARAM, at, parameterEnd);
    const textStart = endOfMatch(dollarTag, this.#script, at);
    // Without a tag `textStart` is 0 and this slice is empty, which leads to the skip below.
    const tag = this.#script.slice(at, textStart);
    // Only the very same tag closes the text: in `$f$ $$ $f$` the `$$` is part of it.
    const textEnd = tag ? this.#script.indexOf(tag, textStart) : -1;
    if (textEnd < 0) return skipCharacter(this.#script, at);

    this.#add(P.BeginDollarStringConstant, at, textStart);
    // `$$$$` has no text, and yields just the two tags.
    if (textEnd > textStart) this.#add(P.DollarText, textStart, textEnd);
    return this.#add(P.EndDollarStringConstant, textEnd, textEnd + tag.length);
  }

  /** Up to the end of the line, or to `\\`. */
  #readCommandToPsql(at: number): number {
    const end = endOfMatch(commandToPsql, this.#script, at);
    if (!end) return skipCharacter(this.#script, at);
    this.#add(P.MetaCommand, at, end);
    // A command to psql needs no `;`. If the statement stayed open, a CREATE on the next line
    // could be given an empty `;` as if something before it lacked its end.
    this.#tokens.beginStatement();
    return this.#script.startsWith('\\\\', end) ? this.#add(P.EndMetaCommand, end, end + 2) : end;
  }

  /** A variable of psql, or a colon by itself: in `a[i:j]`, j isn't a variable. */
  #readColon(at: number): number {
    const previous = this.#previousType;
    // Inside brackets a variable can only follow `[` or a comma. In `a[i:j]` an identifier comes
    // before the colon, which is therefore a symbol.
    const canBeVariable = !this.#openBrackets || previous === P.OPEN_BRACKET || previous === P.COMMA;
    const end = canBeVariable ? endOfMatch(variable, this.#script, at) : 0;
    if (!end) return this.#readSymbol(at);
    return this.#add(this.#script.charAt(at + 1) === '"' ? P.PLSQLIDENTIFIER : P.PLSQLVARIABLENAME, at, end);
  }

  #readSymbol(at: number): number {
    const length = symbols.has(this.#script.slice(at, at + 2)) ? 2 : 1;
    const type = symbols.get(this.#script.slice(at, at + length));
    if (type === undefined) return skipCharacter(this.#script, at);
    this.#add(type, at, at + length);
    if (type === P.OPEN_BRACKET) this.#openBrackets += 1;
    if (type === P.CLOSE_BRACKET) this.#openBrackets -= 1;
    return type === P.SEMI ? this.#endStatement(at + 1) : at + length;
  }

  /** The rows behind `COPY … FROM STDIN;` are data: up to the line that holds only `\.`. */
  #endStatement(at: number): number {
    // Worked out before the next statement begins, because both checks start from the first token
    // of the current one.
    const readsRows =
      this.#tokens.typeAt(this.#tokens.firstOfStatement) === P.COPY && this.#statementHolds(P.FROM, P.STDIN);
    this.#tokens.beginStatement();
    this.#openBrackets = 0;
    if (!readsRows) return at;

    // The pattern is shared and global, so its search starts wherever `lastIndex` was left; it has
    // to be set for each search. If no closing line is found, reading goes on right behind the
    // `;`.
    endOfRows.lastIndex = at;
    return endOfRows.test(this.#script) ? endOfRows.lastIndex : at;
  }

  #statementHolds(first: number, second: number): boolean {
    for (let index = this.#tokens.firstOfStatement; index < this.#tokens.size; index += 1) {
      if (this.#tokens.typeAt(index) === first && this.#tokens.typeAt(index + 1) === second) return true;
    }
    return false;
  }
}

/**
 * The words before which a missing `;` may be filled in.
 */
const beginnings = new Set<number>([P.CREATE, P.ALTER, P.DROP, P.COMMENT]);

/**
 * The sticky flag `y` makes a pattern match exactly at its `lastIndex`, never further on. The
 * readers rely on this, as they ask what stands at one position.
 */
const word = /[A-Za-z_\u0080-\uffff][\w$\u0080-\uffff]*/y;
// The dots of 10..1 don't belong to a number.
const number = /0[xX][\da-fA-F_]+|0[oObB][0-7_]+|(?:\d[\d_]*(?:\.(?!\.)[\d_]*)?|\.\d[\d_]*)(?:[eE][+-]?\d+)?/y;
const wholeNumber = /^(?:0[xXoObB].*|[\d_]+)$/;
const quotePrefix = /(?:[EeBbXxNn](?=')|[Uu]&(?=['"]))/y;
const parameter = /\$\d+/y;
const dollarTag = /\$(?:[A-Za-z_\u0080-\uffff][\w\u0080-\uffff]*)?\$/y;
const commandToPsql = /\\(?!\\)(?:[^\\\r\n]|\\(?!\\))*/y;
const variable = /:(?:\w+|'\w+'|"\w+")/y;
/**
 * The line break before `\.` is part of the match, the one behind it isn't. As the search starts
 * right behind the `;`, a COPY without rows is matched too.
 */
const endOfRows = /\n\\\.(?=\r?\n|$)/g;

/**
 * Keys are in upper case, like the letter used for the lookup. N has no entry and falls back to an
 * ordinary string.
 */
const typesOfPrefixes: Readonly<Record<string, number>> = {
  E: P.EscapeStringConstant,
  B: P.BinaryStringConstant,
  X: P.HexadecimalStringConstant,
  U: P.UnicodeEscapeStringConstant,
};
