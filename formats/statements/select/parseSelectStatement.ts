import {
  BailErrorStrategy,
  CharStream,
  CommonTokenStream,
  ParseCancellationException,
  RecognitionException,
  Token,
} from 'antlr4ng';
import { SQLSelectLexer } from '../../../build/parsers/select/SQLSelectLexer.js';
import { type QueryContext, SQLSelectParser } from '../../../build/parsers/select/SQLSelectParser.js';
import { reportErrorsOf } from '../parsing.ts';
import { type Attempt, parseWithNames } from '../wordsAsNames.ts';
import { withoutFunctions } from './functionsOfQuery.ts';
import { hideNeedlessParentheses } from './nesting.ts';
import { readQuery } from './readQuery.ts';
import type { SelectStatementAst } from './selectStatement.ts';
import { TolerantSelectParser } from './tolerantParser.ts';

/**
 * Reads the tables and the select items of a SELECT statement in any dialect. A syntax error only loses the part that
 * contains it; it is passed to `onSyntaxError` ("line 2:7 …"), or written to the console.
 */
export const parseSelectStatement = (
  sqlText: string,
  onSyntaxError: (message: string) => void = logError,
): SelectStatementAst => {
  try {
    const { query, lexicalErrors, errors } = parseAnyway(withoutFunctions(sqlText));
    lexicalErrors.forEach(logError);
    errors.forEach(onSyntaxError);
    return readQuery(query);
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    onSyntaxError('line 1:0 this statement is nested too deeply');
    return { from: [], selectItems: [] };
  }
};

const logError = (message: string) => console.error(new Error(message));

interface Parse {
  readonly query: QueryContext;
  readonly lexicalErrors: readonly string[];
  readonly errors: readonly string[];
}

/** In some dialects '\' is a complete text, in others an open one. The dialect isn't known here. */
const parseAnyway = (text: string): Parse => {
  const parsed = parse(text);
  if (isSound(parsed) || !text.includes('\\')) return parsed;
  const withPlainBackslashes = parse(text.replaceAll('\\', '_'));
  return isSound(withPlainBackslashes) ? withPlainBackslashes : parsed;
};

const isSound = ({ lexicalErrors, errors }: Parse) => lexicalErrors.length === 0 && errors.length === 0;

const parse = (text: string): Parse => {
  const lexicalErrors: string[] = [];
  const lexer = new SQLSelectLexer(CharStream.fromString(text));
  reportErrorsOf(lexer, (message) => lexicalErrors.push(message));
  const tokens = new CommonTokenStream(lexer);
  nameFromsBehindDots(tokens);
  hideLastCommas(tokens);
  joinQueries(tokens);
  try {
    return { lexicalErrors, ...parseTokens(tokens) };
  } catch (error) {
    // The parser is recursive, and a long chain of conditions may have a pair of parentheses for each.
    if (!(error instanceof RangeError)) throw error;
    hideNeedlessParentheses(tokens);
    return { lexicalErrors, ...parseTokens(tokens) };
  }
};

/** `t.from` is a column, while `t. FROM t` lacks one. The grammar ignores blanks. */
const nameFromsBehindDots = (tokens: CommonTokenStream): void => {
  tokens.fill();
  let previous: Token | undefined;
  for (const token of tokens.getTokens()) {
    const touchesDot = previous?.type === SQLSelectLexer.DOT_SYMBOL && previous.stop + 1 === token.start;
    if (touchesDot && token.type === SQLSelectLexer.FROM_SYMBOL) token.type = SQLSelectLexer.IDENTIFIER;
    previous = token;
  }
};

/** `SELECT a, b, FROM t`: some databases allow a comma behind the last column. */
const hideLastCommas = (tokens: CommonTokenStream): void => {
  let previous: Token | undefined;
  for (const token of tokens.getTokens()) {
    if (token.channel !== Token.DEFAULT_CHANNEL) continue;
    const isLast = token.type === SQLSelectLexer.FROM_SYMBOL && previous?.type === SQLSelectLexer.COMMA_SYMBOL;
    if (isLast && previous) previous.channel = Token.HIDDEN_CHANNEL;
    previous = token;
  }
};

/** INTERSECT, EXCEPT and MINUS join queries like UNION. In all other places they are names: `* EXCEPT (a)`. */
const joinQueries = (tokens: CommonTokenStream): void => {
  const all = tokens.getTokens();
  for (const [place, token] of all.entries()) {
    if (!joiningWords.has(token.type) || !/^(?:INTERSECT|EXCEPT|MINUS)$/i.test(token.text ?? '')) continue;
    const next = all.slice(place + 1, place + 10).find(({ type }) => !beforeQuery.has(type));
    if (next?.type === SQLSelectLexer.SELECT_SYMBOL) token.type = SQLSelectLexer.UNION_SYMBOL;
  }
};

const joiningWords = new Set([SQLSelectLexer.IDENTIFIER, SQLSelectLexer.EXCEPT_SYMBOL]);
const beforeQuery = new Set([
  SQLSelectLexer.ALL_SYMBOL,
  SQLSelectLexer.DISTINCT_SYMBOL,
  SQLSelectLexer.OPEN_PAR_SYMBOL,
]);

const parseTokens = (tokens: CommonTokenStream): Pick<Parse, 'query' | 'errors'> => {
  const types = new Map<Token, number>();
  const { tree: query } = parseWithNames({
    parse: (mode) => tryToParse(tokens, mode),
    typeAt: (token) => tokens.getTokens()[token]?.type ?? Token.EOF,
    changeType: (place, type) => {
      const token = tokens.get(place);
      if (!types.has(token)) types.set(token, token.type);
      token.type = type;
    },
    ends,
    names,
  });
  if (query) return { query, errors: [] };

  // Beside what is unknown, `t LEFT JOIN u` shouldn't become a table with the alias "left".
  for (const [token, type] of types) token.type = type;
  const errors: string[] = [];
  tokens.seek(0);
  const parser = new TolerantSelectParser(tokens);
  reportErrorsOf(parser, (message) => errors.push(message));
  return { query: parser.query(), errors };
};

const tryToParse = (tokens: CommonTokenStream, mode: number): Attempt<QueryContext> => {
  tokens.seek(0);
  const parser = new SQLSelectParser(tokens);
  parser.removeErrorListeners();
  parser.errorHandler = new BailErrorStrategy();
  parser.interpreter.predictionMode = mode;
  try {
    return { tree: parser.query(), stuckAt: tokens.index };
  } catch (error) {
    if (!(error instanceof ParseCancellationException)) throw error;
    const { cause } = error;
    return { stuckAt: (cause instanceof RecognitionException && cause.offendingToken?.tokenIndex) || 0 };
  }
};

const ends = new Set([Token.EOF, SQLSelectLexer.SEMICOLON_SYMBOL]);
/** Words that Oracle, SQL Server or Db2 don't reserve. */
const names = {
  type: SQLSelectLexer.IDENTIFIER,
  words: new Set([
    SQLSelectLexer.CASE_SYMBOL,
    SQLSelectLexer.CROSS_SYMBOL,
    SQLSelectLexer.DIV_SYMBOL,
    SQLSelectLexer.END_SYMBOL,
    SQLSelectLexer.FETCH_SYMBOL,
    SQLSelectLexer.FILTER_SYMBOL,
    SQLSelectLexer.FULL_SYMBOL,
    SQLSelectLexer.INNER_SYMBOL,
    SQLSelectLexer.INTERVAL_SYMBOL,
    SQLSelectLexer.JOIN_SYMBOL,
    SQLSelectLexer.LEFT_SYMBOL,
    SQLSelectLexer.LIMIT_SYMBOL,
    SQLSelectLexer.NATURAL_SYMBOL,
    SQLSelectLexer.RIGHT_SYMBOL,
    SQLSelectLexer.USING_SYMBOL,
    SQLSelectLexer.WHEN_SYMBOL,
    SQLSelectLexer.WINDOW_SYMBOL,
    SQLSelectLexer.WITHIN_SYMBOL,
  ]),
};
