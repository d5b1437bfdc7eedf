import type { GetCommands } from '../../loadParser.ts';
import { collectCommands } from '../collectCommands.ts';
import { getCommandsOfStatement } from './statementCommands.ts';
import { OracleStatementParser } from './statements.ts';
import { readOracleTokens } from './tokens.ts';

export const parseOracleDdl: GetCommands = (request, skip) => {
  const { commands, onStatement } = collectCommands({ request, read: getCommandsOfStatement, skip });
  new OracleStatementParser(readOracleTokens(request.ddl), onStatement).sql_script();
  return commands;
};
