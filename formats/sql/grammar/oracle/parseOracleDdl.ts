/*
 * Parses a script for what its handlers collect: they gather commands while `sql_script` runs, so
 * `finish` has to come last. The tree that `sql_script` returns isn't used.
 */
import type { GetCommands } from '../../loadParser.ts';
import { collectCommands } from '../collectCommands.ts';
import { getCommandsOfStatement } from './statementCommands.ts';
import { OracleStatementParser } from './statements.ts';
import { readOracleTokens } from './tokens.ts';

export const parseOracleDdl: GetCommands = (request, skip) => {
  const { finish, ...handlers } = collectCommands({
    request,
    read: getCommandsOfStatement,
    parse: parseOracleDdl,
    skip,
  });
  new OracleStatementParser(readOracleTokens(request.ddl), handlers).sql_script();
  return finish();
};
