import type { ParserRuleContext } from 'antlr4ng';
import type { DdlRequest } from '../parsedDdl.ts';
import type { DdlCommand } from '../commands/commands.ts';
import { DdlParsingError } from '../ddlParsingError.ts';
import { describeSkipped, listSkipped, type Skip, type SkippedStatement } from '../commands/skippedStatements.ts';
import { createLineCounter } from '../lexemes.ts';
import type { GetCommands } from '../loadParser.ts';
import { readBlock } from '../blocks.ts';
import { type Connection, keepDatabasesApart } from './databases.ts';
import { readDrop, readRename, readSearchPath } from './plainStatements.ts';
import type { ScriptSettings } from './readNode.ts';
import { findNameOfTable } from './passedOver.ts';
import { readWithoutUnreadClauses } from './unreadClauses.ts';

interface Collecting<Statement> {
  readonly request: DdlRequest;
  readonly read: (statement: Statement, settings: ScriptSettings) => readonly DdlCommand[];
  /** Reads a script on its own. */
  readonly parse: GetCommands;
  readonly skip: Skip | undefined;
}

/** Takes the statements of a script as its parser finds them, and keeps track of the current schema. */
export const collectCommands = <Statement extends ParserRuleContext>({
  request,
  read,
  parse,
  skip,
}: Collecting<Statement>) => {
  const commands: DdlCommand[] = [];
  const settings = { currentSchema: request.defaultSchemaName, appTarget: request.appTarget, skip };
  let hasPath = false;
  const search = (schemaNames: readonly string[]): void => {
    settings.currentSchema = schemaNames[0] ?? request.defaultSchemaName;
    if (hasPath || schemaNames.length > 0) commands.push({ type: 'setSearchPath', schemaNames });
    hasPath = schemaNames.length > 0;
  };

  const connections: Connection[] = [];
  const connect = (database: string): void => {
    connections.push({ database, start: commands.length });
    search([]);
  };

  let hasSql = false;
  const onStatement = (statement: Statement): readonly DdlCommand[] => {
    hasSql = true;
    const found = readDrop(statement, settings) ?? readRename(statement, settings) ?? read(statement, settings);
    for (const command of found) commands.push(command);
    if (found.length > 0) return found;

    const path = readSearchPath(statement);
    const { start, stop } = statement;
    if (path) search(path);
    // There is no token between two semicolons in a row.
    else if (start && stop && start.tokenIndex <= stop.tokenIndex) {
      const statementText = request.ddl.slice(start.start, stop.stop + 1);
      if (!readInside(statementText, start.start)) skip?.(start.start);
    }
    return found;
  };
  /** Whether the statement is a block that changes tables. The grammar needn't understand the rest of it. */
  const readInside = (statement: string, offset: number): boolean => {
    const inside = listCommandsInside(statement, offset);
    for (const command of inside) commands.push(command);
    return inside.length > 0;
  };
  const listCommandsInside = (statement: string, offset: number): readonly DdlCommand[] => {
    const ddl = readBlock(statement);
    if (!ddl) return [];
    const here = { ...request, defaultSchemaName: settings.currentSchema, ddl };
    const skipped: SkippedStatement[] = [];
    try {
      const inside = parse(here, (offset, unread) => skipped.push({ offset, unread }));
      const warnings = describeSkipped(listSkipped(ddl, skipped));
      const place = { line: createLineCounter(request.ddl)(offset) };
      return [...inside, ...warnings.map((data) => ({ type: 'warn', data: { ...data, place } }) as const)];
    } catch (error) {
      if (error instanceof DdlParsingError) return [];
      throw error;
    }
  };

  let failure: DdlParsingError | undefined;
  const onUnread = (firstFailure: DdlParsingError, offset: number, isSql: boolean): void => {
    failure = firstFailure;
    hasSql ||= isSql;
    skip?.(offset, 'statement');
  };
  /** If a left-out clause couldn't be reported, the statement is refused instead. */
  const readWithoutClauses = (statement: string, offset: number): boolean => {
    if (!skip) return false;
    if (readInside(statement, offset)) return true;
    const here = { ...request, hasOthers: false, defaultSchemaName: settings.currentSchema };
    const shortened = readWithoutUnreadClauses(statement, (ddl) => parse({ ...here, ddl }));
    for (const command of shortened?.commands ?? []) commands.push(command);
    for (const { from, to } of shortened?.leftOut ?? []) skip(offset + from, 'clause', offset + to);
    return shortened !== undefined;
  };
  const readWithNextLine = (statement: string, nextLine: string, offset: number): boolean => {
    try {
      // Behind a comment, no statement begins. One that changes the model is whole by itself.
      const found = parse({ ...request, ddl: `${statement}/**/${nextLine}\n;` });
      if (found.length > 0) return false;
      skip?.(offset);
      return true;
    } catch (error) {
      if (error instanceof DdlParsingError) return false;
      throw error;
    }
  };
  const unreadTables: DdlParsingError[] = [];
  const isProven = (): boolean => commands.filter(({ type }) => type === 'addTable').length >= unreadTables.length;
  /**
   * A table that can't be read may be left out if there are others, which prove the dialect: the grammar may lack one
   * of its clauses.
   */
  const leaveOutTable = (unread: DdlParsingError, statement: string): boolean => {
    const name = findNameOfTable(statement);
    if (!skip || !name) return false;
    unreadTables.push(unread);
    const message = `Table ${name} is left out, since it can't be read: ${unread.antlrMessage}.`;
    commands.push({ type: 'warn', data: { message, place: { line: unread.line }, skipped: 'table' } });
    return unreadTables.length < mostUnreadAhead || isProven();
  };
  /**
   * The commands at the end of the script. If there are tables, statements that can't be read are just left out. If
   * there is nothing, they may be the reason, and the script fails.
   *
   * @param respell gives each schema one spelling
   */
  const finish = (respell = (found: readonly DdlCommand[]) => found): readonly DdlCommand[] => {
    const [unreadTable] = unreadTables;
    if (unreadTable && !isProven()) throw unreadTable;
    const isEmpty = commands.every(({ type }) => type === 'setSearchPath');
    if (isEmpty && failure && !(request.hasOthers && hasSql)) throw failure;
    return keepDatabasesApart(respell(commands), connections);
  };
  return {
    search,
    connect,
    canSkip: skip !== undefined,
    onStatement,
    onUnread,
    readWithNextLine,
    readWithoutClauses,
    leaveOutTable,
    finish,
  };
};

/** So a large script for another database is refused before all of it is parsed. */
const mostUnreadAhead = 10;
