/*
 * Reads functions and procedures into one flat object, and runs blocks of statements that a script
 * calls or executes at once. `readRoutine` does the shared work, from name and arguments to
 * clauses, result and body. `readCreateProcedure` also stores the body in `reading.texts`, where a
 * later `readCall` finds it, so a call before the creation reads nothing.
 */
import type { DdlProperties, ParsedSchemaObject } from '../parsedDdl.ts';
import { readBlock } from '../blocks.ts';
import { beginsClause, readClause } from './clauses.ts';
import type { Cursor } from './cursor.ts';
import { readExistence, type Reading, readObjectName, type StatementReader } from './reading.ts';

/**
 * The default stands before the spread, so a `LANGUAGE` clause of the script replaces it.
 */
export const readCreateFunction: StatementReader = (cursor, reading, modifiers) => [
  { type: 'addFunction', data: { language: 'sql', ...readRoutine(cursor, reading, modifiers) } },
];

export const readCreateProcedure: StatementReader = (cursor, reading, modifiers) => {
  const { result, ...procedure } = readRoutine(cursor, reading, modifiers);
  // The key is the name in capitals and without its schema, as `readCall` looks up only the last
  // part of its path.
  reading.texts.set(String(procedure['name']).toUpperCase(), String(procedure['body'] ?? ''));
  return [{ type: 'addProcedure', data: { ...procedure, returnType: result, description: procedure['comments'] } }];
};

/** MySQL has blocks only in procedures, so migrations write one, call it and drop it. */
export const readCall: StatementReader = (cursor, reading) => {
  const body = reading.texts.get((cursor.path().at(-1) ?? '').toUpperCase());
  return body ? reading.readQuotedScript(readBlock(body)) : [];
};

/** Snowflake's blocks are texts. Alter scripts for it are in one, so that they end at the first error. */
export const readImmediately: StatementReader = (cursor, reading) =>
  cursor.peek()?.kind === 'text' ? reading.readQuotedScript(readBlock((cursor.name() ?? '').trim())) : [];

const readRoutine = (cursor: Cursor, reading: Reading, modifiers: DdlProperties): ParsedSchemaObject => {
  const { dialect, delimiter } = reading;
  // The order of these properties is the order of reading: each call moves the cursor on, so `IF
  // NOT EXISTS` must be taken before the name, and the name before the arguments.
  const routine = {
    ...modifiers,
    ...readExistence(cursor),
    ...readObjectName(cursor, reading),
    args: cursor.group()?.rest() ?? cursor.textUntil(endsBareArguments),
    delimiter,
  };
  // Every round must move the cursor, or the loop wouldn't end. Known clauses come first, and a
  // clause that is repeated overwrites the earlier value.
  while (!cursor.isDone)
    Object.assign(routine, readClause(cursor, dialect.routine) ?? readResultOrBody(cursor, reading));
  return routine;
};

/** `@a int, @b AS int = 0`. */
const endsBareArguments = (cursor: Cursor): boolean =>
  cursor.word === 'WITH' || (cursor.word === 'AS' && !cursor.peek(-1)?.word.startsWith('@'));

const readResultOrBody = (cursor: Cursor, { dialect }: Reading): DdlProperties => {
  if (cursor.takes('RETURNS')) {
    return { result: cursor.textUntil(() => beforeBodies.has(cursor.word) || beginsClause(cursor, dialect.routine)) };
  }
  // Options may follow a body in quotes.
  if (cursor.takes('AS')) return { body: cursor.peek()?.kind === 'text' ? cursor.name() : cursor.rest() };
  // The word `BEGIN` or `RETURN` is only looked at, not taken, so it stays in the body, unlike
  // `AS` above.
  if (dialect.hasBareBodies || cursor.word === 'BEGIN' || cursor.word === 'RETURN') return { body: cursor.rest() };
  cursor.skip();
  return {};
};

const beforeBodies = new Set(['AS', 'BEGIN', 'RETURN', 'WITH']);
