import type { DdlCommand } from '../commands.ts';
import type { GetCommands } from '../loadGrammar.ts';
import { getCommandsOfStatement } from './statementCommands.ts';
import { OracleStatementParser } from './statements.ts';
import { readOracleTokens } from './tokens.ts';

export const parseOracleDdl: GetCommands = ({ ddl, defaultSchemaName }) => {
  const commands: DdlCommand[] = [];
  const tokens = readOracleTokens(ddl);
  const parser = new OracleStatementParser(tokens, (statement) => {
    commands.push(...getCommandsOfStatement(statement, { currentSchema: defaultSchemaName }));
  });
  parser.sql_script();
  return commands;
};
