import type { ParserRuleContext } from 'antlr4ng';
import type { DdlRequest } from '../parsedDdl.ts';
import type { DdlCommand } from '../commands/commands.ts';
import { DdlParsingError } from '../ddlParsingError.ts';
import type { Skip } from '../commands/skippedStatements.ts';
import type { GetCommands } from '../loadParser.ts';
import { readBlock } from '../blocks.ts';
import { readCurrentSchema, readDrop, readRename } from './plainStatements.ts';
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
  const settings = { currentSchema: request.defaultSchemaName, appTarget: request.appTarget };

  const onStatement = (statement: Statement): readonly DdlCommand[] => {
    const found = readDrop(statement, settings) ?? readRename(statement, settings) ?? read(statement, settings);
    for (const command of found) commands.push(command);
    if (found.length > 0) return found;

    const schema = readCurrentSchema(statement);
    const { start, stop } = statement;
    if (schema) settings.currentSchema = schema;
    // There is no token between two semicolons in a row.
    else if (start && stop && start.tokenIndex <= stop.tokenIndex) {
      const inside = readInside(request.ddl.slice(start.start, stop.stop + 1));
      for (const command of inside) commands.push(command);
      if (inside.length === 0) skip?.(start.start);
    }
    return found;
  };
  const readInside = (statement: string): readonly DdlCommand[] => {
    const ddl = readBlock(statement);
    try {
      return ddl ? parse({ ...request, defaultSchemaName: settings.currentSchema, ddl }) : [];
    } catch (error) {
      if (error instanceof DdlParsingError) return [];
      throw error;
    }
  };

  let failure: DdlParsingError | undefined;
  const onUnread = (firstFailure: DdlParsingError, offset: number): void => {
    failure = firstFailure;
    skip?.(offset, 'statement');
  };
  /** If a left-out clause couldn't be reported, the statement is refused instead. */
  const readWithoutClauses = (statement: string, offset: number): boolean => {
    if (!skip) return false;
    const here = { ...request, hasOthers: false, defaultSchemaName: settings.currentSchema };
    const shortened = readWithoutUnreadClauses(statement, (ddl) => parse({ ...here, ddl }));
    for (const command of shortened?.commands ?? []) commands.push(command);
    for (const at of shortened?.leftOut ?? []) skip(offset + at, 'clause');
    return shortened !== undefined;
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
   */
  const finish = (): readonly DdlCommand[] => {
    const [unreadTable] = unreadTables;
    if (unreadTable && !isProven()) throw unreadTable;
    if (commands.length === 0 && failure && !request.hasOthers) throw failure;
    return commands;
  };
  return { settings, onStatement, onUnread, readWithoutClauses, leaveOutTable, finish };
};

/** So a large script for another database is refused before all of it is parsed. */
const mostUnreadAhead = 10;
