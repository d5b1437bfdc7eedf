import { type CommonTokenStream, Token } from 'antlr4ng';
import { SQLSelectParser } from '../../../build/parsers/select/SQLSelectParser.js';

const S = SQLSelectParser;

interface Parentheses {
  readonly open: Token;
  /**
   * Whether the parentheses are unnecessary, because they enclose the start of the surrounding text, or a condition:
   * `((a OR b) OR c)`, `a OR (b OR c)`.
   */
  readonly isNeedless: boolean;
  isListOrQuery: boolean;
}

/** Hides parentheses from the parser that only order conditions. */
export const hideNeedlessParentheses = (tokens: CommonTokenStream): void => {
  tokens.fill();
  const openOnes: Parentheses[] = [];
  let previous: number = S.EOF;
  for (const token of tokens.getTokens()) {
    const innermost = openOnes.at(-1);
    if (token.type === S.OPEN_PAR_SYMBOL) {
      openOnes.push({ open: token, isNeedless: beforeConditions.has(previous), isListOrQuery: false });
    } else if (token.type === S.CLOSE_PAR_SYMBOL && innermost) {
      openOnes.pop();
      if (innermost.isNeedless && !innermost.isListOrQuery) hide(innermost.open, token);
    } else if (innermost && (token.type === S.COMMA_SYMBOL || beginsQuery.has(token.type))) {
      innermost.isListOrQuery = true;
    }
    if (token.channel === Token.DEFAULT_CHANNEL) previous = token.type;
  }
};

const beforeConditions = new Set([S.OPEN_PAR_SYMBOL, S.AND_SYMBOL, S.OR_SYMBOL, S.NOT_SYMBOL]);
const beginsQuery = new Set([S.SELECT_SYMBOL, S.WITH_SYMBOL, S.VALUES_SYMBOL, S.TABLE_SYMBOL]);

const hide = (...tokens: readonly Token[]): void => {
  for (const token of tokens) token.channel = Token.HIDDEN_CHANNEL;
};
