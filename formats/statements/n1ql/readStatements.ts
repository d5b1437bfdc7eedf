import { CharStream, CommonTokenStream, ListTokenSource, Token } from 'antlr4ng';
import { N1qlLexer } from '../../../build/parsers/n1ql/N1qlLexer.js';
import { type InputContext, N1qlParser } from '../../../build/parsers/n1ql/N1qlParser.js';
import { placeOf, reportErrorsOf } from '../parsing.ts';

/**
 * The statements of a N1QL script. Without a function that reports those which the grammar doesn't know, the first one
 * throws, so that nothing is lost.
 */
export const readStatements = (text: string, onUnread?: (error: unknown) => void): readonly InputContext[] => {
  const lexer = new N1qlLexer(CharStream.fromString(text));
  reportErrorsOf(lexer, fail);
  // The grammar only allows comments between statements, but people write them anywhere.
  const tokens = lexer.getAllTokens().filter(({ type }) => !commentTypes.includes(type));
  if (!onUnread) return parse(tokens);
  return splitAtEnds(tokens).flatMap((statement) => {
    try {
      return parse(statement);
    } catch (error) {
      onUnread(error);
      return [];
    }
  });
};

const splitAtEnds = (tokens: readonly Token[]): readonly Token[][] => {
  const statements: Token[][] = [[]];
  for (const token of tokens) {
    if (token.type === N1qlLexer.SEMI) statements.push([]);
    else statements.at(-1)?.push(token);
  }
  return statements;
};

const parse = (tokens: Token[]): readonly InputContext[] => {
  if (tokens.length === 0) return [];
  const stream = new CommonTokenStream(new ListTokenSource(tokens));
  const parser = new N1qlParser(stream);
  reportErrorsOf(parser, fail);
  const inputs = parser.statements().input();

  const next = stream.LT(1);
  if (next && next.type !== Token.EOF) refuse(next);
  inputs.forEach(refuseLeftovers);
  return inputs;
};

const commentTypes = [N1qlLexer.BLOCK_COMMENT, N1qlLexer.LINE_COMMENT];

const fail = (message: string): never => {
  throw new Error(message);
};

const refuse = (token: Token): never => fail(`${placeOf(token)} unexpected '${token.text}'`);

/**
 * Without this check, `CREATE INDEX i ON b(x) WHERE y > 1` would be read as an index without a filter, followed by
 * unused expressions.
 */
const refuseLeftovers = (input: InputContext, position: number, inputs: readonly InputContext[]) => {
  const previous = inputs[position - 1];
  const follows = previous?.stmt_body()?.stmt()?.ddl_stmt()?.index_stmt() && previous.SEMI().length === 0;
  if (follows && input.expr_input() && input.start) refuse(input.start);
};
