/*
 * Turns statements that create or alter a view into commands. Reading a new view goes strictly
 * forward: name, options and columns up to AS, then the query, then the clauses behind it. An
 * ALTER with a new query takes the same path, while a new name or comment becomes a small command
 * of its own.
 */
import type { DdlCommand } from '../commands/commands.ts';
import { readAllClauses, readClause } from './clauses.ts';
import type { Cursor } from './cursor.ts';
import {
  getCaseSensitivity,
  isInDatabase,
  markQuotedSchema,
  placeSchema,
  readExistence,
  readObjectName,
  type StatementReader,
  toStandardSql,
} from './reading.ts';
import { beginsQuery } from './tables.ts';

export const readCreateView: StatementReader = (cursor, reading, modifiers) => {
  const { dialect } = reading;
  const existence = readExistence(cursor);
  const hasDatabase = isInDatabase(cursor, reading);
  const name = readObjectName(cursor, reading);
  const marked = markQuotedSchema(cursor, name.schemaName, reading);
  const data = { ...modifiers, ...existence, ...getCaseSensitivity(cursor, reading) };
  let columns: readonly Cursor[] = [];
  // Consumes AS as well, so the query starts right behind the loop. Clauses go first, and only
  // then may brackets be the list of columns, once.
  while (!cursor.isDone && !cursor.takes('AS')) {
    const said = readClause(cursor, dialect.view);
    if (said) Object.assign(data, said);
    else if (columns.length === 0 && cursor.peek()?.items) columns = cursor.list();
    else if (!cursor.takes(',')) cursor.passOver();
  }

  const from = cursor.at;
  // The query may come behind a clause about locks.
  if (cursor.word.startsWith('LOCK')) cursor.textUntil(beginsQuery);
  // Two beginnings are kept: `asSelect` starts here, behind a clause about locks, whereas
  // `selectStatement` starts at `from` and includes it.
  const query = cursor.at;
  // A WITH inside of the query, as before a common table expression, doesn't end it unless one of
  // the endings follows.
  cursor.textUntil(({ word }) => word === 'WITH' && endings.has(cursor.peek(1)?.word ?? ''));
  const asSelect = cursor.codeSince(query);
  if (!name.name || !asSelect) return [];
  const text = cursor.textSince(from);
  // `text` had to be cut out before this, because reading the remaining clauses moves the cursor.
  Object.assign(data, { selectStatement: toStandardSql(text, reading) }, readAllClauses(cursor, dialect.view));

  // Must run before `described`, whose call of name() moves each column's cursor past the token
  // that shows the quotes.
  const quotedAliases = dialect.quotesKeepCase
    ? columns.flatMap((column) => (column.peek()?.kind === 'name' ? (column.peek()?.value ?? []) : []))
    : undefined;
  const described = columns.map(
    (column) => [column.name() ?? '', readAllClauses(column, dialect.column)['description']] as const,
  );
  // Keys are in lower case, so of two aliases that differ only in case, the later description
  // stays.
  const columnDescriptions = Object.fromEntries(described.map(([alias, text]) => [alias.toLowerCase(), text]));
  return [
    ...marked,
    ...(hasDatabase ? placeSchema(name.schemaName, reading) : []),
    {
      type: 'addView',
      data: { ...name, asSelect, aliases: described.map(([alias]) => alias), quotedAliases, columnDescriptions, data },
    },
  ];
};

/** WITH CHECK OPTION, WITH NO SCHEMA BINDING. */
const endings = new Set(['CHECK', 'CASCADED', 'LOCAL', 'NO']);

/** A new name, a comment, or a whole new query. */
export const readAlterView: StatementReader = (cursor, reading, modifiers): readonly DdlCommand[] => {
  if (cursor.tokens.some(({ word }) => word === 'AS')) return readCreateView(cursor, reading, modifiers);
  cursor.takes('IF EXISTS');
  const { schemaName, name } = readObjectName(cursor, reading);
  if (cursor.takes('RENAME TO'))
    return [{ type: 'renameView', schemaName, viewName: name, newName: cursor.path().at(-1) ?? name }];
  const description = cursor.takes('SET COMMENT') ? cursor.value() : undefined;
  // The comment is stored through the command for tables, with the view's name. An empty one
  // changes nothing.
  return description ? [{ type: 'updateTable', schemaName, tableName: name, data: { description } }] : [];
};
