import type { DdlCommand } from '../commands.ts';
import type { GetCommands } from '../loadGrammar.ts';
import { getCommandsOfStatement } from './statementCommands.ts';
import { Db2StatementParser } from './statements.ts';
import { readDb2Tokens } from './tokens.ts';

export const parseDb2Ddl: GetCommands = ({ ddl, defaultSchemaName }) => {
  const commands: DdlCommand[] = [];
  let currentSchema = defaultSchemaName;
  const parser = new Db2StatementParser(readDb2Tokens(ddl), {
    onStatement: (statement) => {
      const read = getCommandsOfStatement(statement, { currentSchema });
      commands.push(...read);
      // What follows belongs to the new schema.
      for (const command of read) if (command.type === 'addSchema') currentSchema = command.data.name;
    },
    onCurrentSchema: (name) => {
      currentSchema = name;
    },
  });
  parser.sql_script();
  return commands;
};
