import type { DdlProperties, ParsedRow } from '../parsedDdl.ts';
import type { DdlCommand, InTable } from '../commands/commands.ts';
import { describeSqlType } from '../sqlTypes.ts';
import { beginsClause, readClause } from './clauses.ts';
import { comparesAt, readConstraint } from './constraints.ts';
import type { Cursor } from './cursor.ts';
import { beginsIndex, readIndexOfColumn, readIndexOfTable } from './indexes.ts';
import { getCaseSensitivity, type Reading } from './reading.ts';
import { readType } from './types.ts';

export interface InTableReading {
  readonly reading: Reading;
  readonly table: InTable;
}

/** An element of a table's definition: a column with what it adds to the table, or only such an addition. */
export interface Element {
  readonly row?: ParsedRow;
  /** The two columns with the time in which a row was valid. */
  readonly period?: readonly string[];
  readonly commands: readonly DdlCommand[];
}

export const readElement = (cursor: Cursor, within: InTableReading): Element => {
  if (beginsIndex(cursor, within.reading)) return { commands: readIndexOfTable(cursor, within) };
  if (cursor.takes('PERIOD FOR SYSTEM_TIME')) {
    return { period: cursor.list().flatMap((member) => member.name() ?? []), commands: [] };
  }
  if (cursor.takes('PERIOD FOR')) return { commands: [] };
  if (cursor.word === 'PROJECTION' && cursor.peek(2)?.items?.[0]?.word === 'SELECT') {
    cursor.passOverRest();
    return { commands: [] };
  }
  const isConstraint = beginsTableConstraint(cursor);
  const commands = isConstraint ? readConstraint(cursor, within) : undefined;
  // FORIEGN KEY (a) is no column, and UNIQE (a) neither.
  if (!commands && cursor.peek(isConstraint ? 2 : 1)?.kind !== 'group') return readColumn(cursor, within);
  cursor.passOverRest();
  return { commands: commands ?? [] };
};

/** Where these words aren't reserved, they may be the names of columns. */
const beginsTableConstraint = (cursor: Cursor): boolean => {
  const next = cursor.peek(1);
  if (cursor.word === 'CHECK') {
    // `check lower(role) in (…)` compares something, and `check varchar(9)` doesn't.
    const behindValue = cursor.peek(2)?.kind === 'group' ? 3 : 2;
    return next?.kind === 'group' || next?.word === 'NOT' || comparesAt(cursor, behindValue);
  }
  return cursor.word === 'CONSTRAINT' || cursor.word === 'UNIQUE' || cursor.word === 'DEFAULT' || next?.word === 'KEY';
};

export const readColumn = (cursor: Cursor, within: InTableReading): Element => {
  const { reading } = within;
  const { dialect } = reading;
  const name = cursor.name();
  if (name === undefined) {
    cursor.passOverRest();
    return { commands: [] };
  }

  const row: Record<string, unknown> = { name, type: '', ...getCaseSensitivity(cursor, reading) };
  // A computed column, and one that a query fills, may have no type.
  const hasType = describeSqlType(cursor.word.toLowerCase()) !== undefined || !beginsClause(cursor, dialect.column);
  if (hasType && !cursor.isDone) Object.assign(row, readType(cursor, dialect), readDimensions(cursor));

  const commands: DdlCommand[] = [];
  while (!cursor.isDone) {
    const from = cursor.at;
    const constraint = readConstraint(cursor, { ...within, column: name }) ?? readIndexOfColumn(cursor, within, name);
    if (constraint) commands.push(...constraint);
    else Object.assign(row, readClause(cursor, dialect.column));
    // Without a comma before it, the next column would change this one.
    if (cursor.at === from && beginsColumn(cursor)) cursor.passOverRest();
    if (cursor.at === from) cursor.passOver();
  }
  return { row: { ...row, ...(row['type'] === '' && guessType(row)) } as ParsedRow, commands };
};

const beginsColumn = (cursor: Cursor): boolean =>
  cursor.peek()?.kind !== 'sign' && describeSqlType(cursor.peek(1)?.word.toLowerCase() ?? '') !== undefined;

/** PostgreSQL's `varchar(20)[]`, since the dialect may be a guess. Where names have brackets, `[]` is an empty one. */
const readDimensions = (cursor: Cursor): DdlProperties => {
  const dimensions: string[] = [];
  for (;;) {
    const next = cursor.peek();
    const isOpen = cursor.takes('[');
    if (isOpen && cursor.word !== ']') cursor.skip();
    if (isOpen ? cursor.takes(']') : next?.kind === 'name' && next.value === '') dimensions.push('[]');
    else break;
    if (!isOpen) cursor.skip();
  }
  return dimensions.length > 0 ? { array_type: dimensions } : {};
};

/**
 * Guesses the type of a computed column, which only the database knows. Arithmetic without any text gives a number. It
 * needs a scale, or other databases would cut off its fraction.
 */
const guessType = ({ expression }: DdlProperties): DdlProperties | undefined =>
  typeof expression === 'string' && /[-+*/]/.test(expression) && !expression.includes("'")
    ? { type: 'decimal', precision: 38, scale: 6, quorvelanTypeData: describeSqlType('decimal') }
    : undefined;
