import { Token } from 'antlr4ng';
import type { GetCommands } from '../../loadParser.ts';
import { collectCommands } from '../collectCommands.ts';
import { getCommandsOfStatement } from './statementCommands.ts';
import { PostgresStatementParser } from './statements.ts';
import { readPostgresTokens } from './tokens.ts';

export const parsePostgresDdl: GetCommands = (request, skip) => {
  const { finish, ...handlers } = collectCommands({
    request,
    read: getCommandsOfStatement,
    parse: parsePostgresDdl,
    skip,
  });
  const tokens = readPostgresTokens(request.ddl);
  // The script has only comments.
  if (tokens.size === 0) return [];
  const parser = new PostgresStatementParser(tokens, handlers);

  parser.stmtmulti();
  // The parser stops without an error before a word that begins no statement, such as a misspelt CREATE.
  const next = parser.getCurrentToken();
  if (next.type !== Token.EOF) parser.notifyErrorListeners(`no statement begins with '${next.text}'`, next, null);
  return finish();
};
