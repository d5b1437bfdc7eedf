/*
 * Turns a Db2 script into commands: the text becomes tokens, the parser hands over each statement
 * as it is read, and finish returns what was collected once the whole script is through.
 */
import type { GetCommands } from '../../loadParser.ts';
import { collectCommands } from '../collectCommands.ts';
import { withOneSpellingOfSchemas } from './schemas.ts';
import { getOriginalText } from '../tokens.ts';
import { getCommandsOfStatement } from './statementCommands.ts';
import { Db2StatementParser } from './statements.ts';
import { readDb2Tokens } from './tokens.ts';

export const parseDb2Ddl: GetCommands = (request, skip) => {
  // onStatement is taken out of the handlers, because spreading them below would otherwise replace
  // the wrapper around it.
  const { search, connect, onStatement, finish, ...handlers } = collectCommands({
    request,
    read: getCommandsOfStatement,
    parse: parseDb2Ddl,
    skip,
  });
  const tokens = readDb2Tokens(request.ddl, (start, end) => skip?.(start, 'routine', end));
  const parser = new Db2StatementParser(tokens, {
    onStatement: (statement) => {
      const [, database] = connection.exec(getOriginalText(statement)) ?? [];
      if (database) connect(database);
      // The statements inside belong to the new schema.
      for (const command of onStatement(statement)) if (command.type === 'addSchema') search([command.data.name]);
    },
    ...handlers,
  });
  parser.sql_script();
  // Spellings are unified over the complete list, where the first spelling of a schema wins.
  return finish(withOneSpellingOfSchemas);
};

const connection = /^connect\s+to\s+([^\s;]+)/i;
