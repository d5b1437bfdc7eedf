/*
 * Reads a PostgreSQL script into commands: the tokens go to the statement parser, and the handlers
 * of collectCommands gather results while `stmtmulti` runs, so `finish` has to come last.
 */
import type { GetCommands } from '../../loadParser.ts';
import { collectCommands } from '../collectCommands.ts';
import { getCommandsOfStatement } from './statementCommands.ts';
import { PostgresStatementParser } from './statements.ts';
import { readPostgresTokens } from './tokens.ts';

export const parsePostgresDdl: GetCommands = (request, skip) => {
  const { finish, connect, ...handlers } = collectCommands({
    request,
    read: getCommandsOfStatement,
    parse: parsePostgresDdl,
    skip,
  });
  const onClientCommand = (command: string): void => {
    // `\c "shop" user` gives `shop`. `\c -` doesn't match, so `connect` isn't called.
    const { name } = connection.exec(command)?.groups ?? {};
    if (name) connect(name);
  };
  new PostgresStatementParser(readPostgresTokens(request.ddl), { ...handlers, onClientCommand }).stmtmulti();
  return finish();
};

/** `\connect shop`, `\c "shop" user`, `\connect -reuse-previous=on "dbname='shop'"`. A hyphen stands for the same database. */
const connection = /^\\c(?:onnect)?\s+(?:-reuse-previous=\S+\s+)?"?(?:dbname=)?'?(?!-)(?<name>[^\s'"]+)/;
