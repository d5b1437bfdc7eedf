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
  new PostgresStatementParser(readPostgresTokens(request.ddl), handlers).stmtmulti();
  return finish();
};
