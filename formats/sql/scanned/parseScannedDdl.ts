/*
 * Turns a script into commands for the model, one statement after the other. The scanner cuts the
 * script, a `Cursor` walks over the tokens of each statement, and `readStatement` returns its
 * commands, while whatever stays unread goes to `skip`. One `Reading` carries the current schema,
 * database and known texts from statement to statement, so their order matters. Scripts inside of
 * texts come back into `readScript` with the same state.
 */
import type { DdlCommand } from '../commands/commands.ts';
import type { Skip } from '../commands/skippedStatements.ts';
import { createScanningError, DdlParsingError } from '../ddlParsingError.ts';
import { findDialect } from '../dialectNames.ts';
import { createLineCounter } from '../lexemes.ts';
import type { GetCommands } from '../loadParser.ts';
import { Cursor } from './cursor.ts';
import { dialectTable } from './dialects/dialectTable.ts';
import type { Reading } from './reading.ts';
import { scanStatements } from './scanner.ts';
import type { Token } from './statement.ts';
import { readStatement } from './statementReaders.ts';

/**
 * Creates a parser that reads scripts by the dialect table. Unlike a grammar, it passes over everything that it doesn't
 * know, and names it.
 */
export const createScannedParser = (typeOfDb: string): GetCommands => {
  // The lookup happens when the parser is created, so an unknown type fails there and not at the
  // first script.
  const dialect = dialectTable.get(typeOfDb);
  if (!dialect) throw new Error(`DDL type "${typeOfDb}" is not supported`);

  return ({ ddl, defaultSchemaName = findDialect(typeOfDb)?.defaultSchemaName }, skip) => {
    const script = dialect.text.unwrap?.(ddl) ?? ddl;
    // Each call starts with a fresh state, so nothing that the first reading learned leaks into
    // the second except these schemas. As they are already in `databases`, `locate` no longer
    // assigns them to the first database that uses them.
    const read = (schemasOutside: ReadonlySet<string>) => {
      const reading: Reading = {
        dialect,
        defaultSchemaName,
        currentSchema: defaultSchemaName,
        currentDatabase: undefined,
        delimiter: undefined,
        databases: new Map([...schemasOutside].map((name) => [name, ''])),
        tablesOutside: new Set(),
        schemasOutside: new Set(),
        texts: new Map(),
        skippedParts: [],
        readQuotedScript: (quoted) => readQuotedScript(quoted, reading),
      };
      // Reports are held back because the first reading may be thrown away. Passed on at once,
      // they would arrive twice.
      const skipped: Parameters<Skip>[] = [];
      const commands = readScript(script, reading, (...each) => skipped.push(each));
      return { commands, skipped, reading };
    };
    const first = read(new Set());
    // Only now it is known that the script means two schemas of one name.
    const { schemasOutside } = first.reading;
    const { commands, skipped } = schemasOutside.size > 0 ? read(schemasOutside) : first;
    for (const each of skipped) skip?.(...each);
    return commands;
  };
};

const readScript = (script: string, reading: Reading, skip?: Skip): readonly DdlCommand[] => {
  const commands: DdlCommand[] = [];
  const getLine = createLineCounter(script);
  let unknownToken: Token | undefined;

  scanStatements(script, reading.dialect.text, ({ tokens, delimiter, openBracket, endOfRoutine }) => {
    const [first] = tokens;
    if (!first) return;
    // Only the first unknown beginning is kept, for the error at the end. The statement is still
    // read.
    if (!verbs.test(first.word)) unknownToken ??= first;
    reading.delimiter = delimiter;
    if (endOfRoutine !== undefined) skip?.(first.start, 'routine', endOfRoutine);
    const cursor = new Cursor(script, tokens);
    const read = readStatement(cursor, reading);
    for (const command of read) commands.push(command);
    // A statement without commands is reported as a whole. Otherwise just its unread parts are,
    // and a part that begins with a verb counts as a statement, not as a clause.
    if (read.length === 0) skip?.(first.start);
    else {
      for (const { first, last } of cursor.unread) {
        if (verbs.test(first.word)) skip?.(first.start);
        else skip?.(first.start, 'clause', last.end);
      }
    }
    // `splice(0)` also empties the shared list, so these parts aren't reported again with the next
    // statement.
    for (const part of reading.skippedParts.splice(0)) skip?.(...part);
    if (openBracket === undefined) return;
    const message = 'A bracket is never closed: all up to the end of its statement was taken to stand inside.';
    commands.push({ type: 'warn', data: { message, place: { line: getLine(openBracket) } } });
  });

  // `every` is true for an empty list, too. A script with only `GRANT` gives no commands and no
  // error, while one with only `hello` throws.
  if (unknownToken && commands.every(({ type }) => type === 'warn')) {
    throw createScanningError(
      script,
      unknownToken.start,
      `no statement begins with '${unknownToken.value.slice(0, 40)}'`,
    );
  }
  return commands;
};

/**
 * Reads a script inside of a text. If that fails, the text may be a fragment which the script completes when it runs.
 * Its lines aren't those of the file.
 */
const readQuotedScript = (script: string, reading: Reading): readonly DdlCommand[] => {
  try {
    const commands = readScript(script, reading);
    // A warning here means a bracket that stays open, so the text is taken for a fragment and none
    // of its commands count.
    return commands.some(({ type }) => type === 'warn') ? [] : commands;
  } catch (error) {
    if (error instanceof DdlParsingError) return [];
    throw error;
  }
};

/** A file that defines nothing, and has other statements than these, isn't a script. */
const verbs = new RegExp(
  `^(?:${[
    'CREATE|ALTER|DROP|RENAME|COMMENT|INSERT|REPLACE|UPDATE|DELETE|MERGE|TRUNCATE|COPY|LOAD|UNLOAD|BULK|PUT|SELECT|WITH',
    'SHOW|ANALYZE|OPTIMIZE|VACUUM|MSCK|COLLECT|DBCC|SET|USE|GRANT|REVOKE|DENY|BEGIN|START|COMMIT|ROLLBACK|LOCK|UNLOCK',
    'FLUSH|CALL|EXEC|EXECUTE|PRINT|RAISERROR|IF|WHILE|END|DECLARE',
  ].join('|')})$`,
);
