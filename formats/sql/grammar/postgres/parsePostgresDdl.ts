import { Token } from 'antlr4ng';
import type { DdlCommand } from '../commands.ts';
import type { GetCommands } from '../loadGrammar.ts';
import { getCommandsOfStatement } from './statementCommands.ts';
import { PostgresStatementParser } from './statements.ts';
import { readPostgresTokens } from './tokens.ts';

export const parsePostgresDdl: GetCommands = ({ ddl, defaultSchemaName, appTarget }) => {
  const commands: DdlCommand[] = [];
  const settings = { currentSchema: defaultSchemaName, appTarget };
  const tokens = readPostgresTokens(ddl);
  const parser = new PostgresStatementParser(tokens, (statement) => {
    commands.push(...getCommandsOfStatement(statement, settings));
  });

  parser.stmtmulti();
  // The parser stops without a word before what can begin no statement: a misspelt CREATE, for example.
  const next = parser.getCurrentToken();
  if (next.type !== Token.EOF) parser.notifyErrorListeners(`no statement begins with '${next.text}'`, next, null);
  return commands;
};
