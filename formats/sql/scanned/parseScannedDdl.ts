import type { DdlCommand } from '../commands/commands.ts';
import { createScanningError } from '../ddlParsingError.ts';
import { findDialect } from '../dialectNames.ts';
import { createLineCounter } from '../lexemes.ts';
import type { GetCommands } from '../loadParser.ts';
import { Cursor } from './cursor.ts';
import { dialectTable } from './dialects/dialectTable.ts';
import type { Reading } from './reading.ts';
import { scanStatements } from './scanner.ts';
import type { Token } from './statement.ts';
import { readStatement } from './statementReaders.ts';

/** Reads a script by the dialect table. Unlike a grammar, it passes over all that it doesn't know. */
export const parseScannedDdl: GetCommands = ({ ddl, typeOfDb, ...request }, skip) => {
  const dialect = dialectTable.get(typeOfDb);
  if (!dialect) throw new Error(`DDL type "${typeOfDb}" is not supported`);
  const defaultSchemaName = request.defaultSchemaName ?? findDialect(typeOfDb)?.defaultSchemaName;
  const reading: Reading = {
    dialect,
    defaultSchemaName,
    currentSchema: defaultSchemaName,
    currentDatabase: undefined,
    delimiter: undefined,
    databases: new Map(),
  };
  const commands: DdlCommand[] = [];
  const getLine = createLineCounter(ddl);
  let stranger: Token | undefined;

  scanStatements(ddl, dialect.text, ({ tokens, delimiter, openBracket }) => {
    const [first] = tokens;
    if (!first) return;
    if (!verbs.test(first.word)) stranger ??= first;
    reading.delimiter = delimiter;
    const read = readStatement(new Cursor(ddl, tokens), reading);
    for (const command of read) commands.push(command);
    if (read.length === 0) skip?.(first.start);
    if (openBracket === undefined) return;
    const message = 'A bracket is never closed: all up to the end of its statement was taken to stand inside.';
    commands.push({ type: 'warn', data: { message, place: { line: getLine(openBracket) } } });
  });

  if (stranger && commands.every(({ type }) => type === 'warn')) {
    throw createScanningError(ddl, stranger.start, `no statement begins with '${stranger.value.slice(0, 40)}'`);
  }
  return commands;
};

/** A file that defines nothing, and has other statements than these, is no script. */
const verbs =
  /^(?:CREATE|ALTER|DROP|INSERT|UPDATE|DELETE|MERGE|COPY|LOAD|SELECT|WITH|SET|USE|GRANT|REVOKE|COMMENT|BEGIN|START|COMMIT|LOCK|UNLOCK|TRUNCATE|CALL|EXEC|EXECUTE|PRINT|IF|DECLARE)$/;
