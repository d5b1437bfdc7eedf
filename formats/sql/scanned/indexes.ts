import type { DdlProperties } from '../parsedDdl.ts';
import type { DdlCommand } from '../commands/commands.ts';
import { beginsClause, type Clauses, harmless, ignored, readAllClauses, readLeadingClauses } from './clauses.ts';
import type { Cursor } from './cursor.ts';
import type { InTableReading } from './elements.ts';
import { readExistence, type Reading, readTableName, type StatementReader } from './reading.ts';

interface KeyPart {
  readonly name: string;
  readonly type: 'ascending' | 'descending';
  readonly isExpression?: boolean;
  /** How many of a text's first characters are indexed. */
  readonly prefixLength?: string;
}

/** The columns may stand before ON or behind the table. */
export const readCreateIndex: StatementReader = (cursor, reading, modifiers) => {
  const head = { ...readExistence(cursor), ...readHead(cursor, reading) };
  const before = cursor.list().map(readKeyPart);
  const options = cursor.word === 'ON' ? {} : readLeadingClauses(cursor, reading.dialect.index);
  if (!cursor.takes('ON')) return [];
  if (cursor.peek(1)?.kind !== 'group' && cursor.peek(1)?.kind !== 'sign') cursor.takes('TABLE');

  const table = readTableName(cursor, reading);
  const indxKey = [...before, ...cursor.list().map(readKeyPart)];
  const data = { ...modifiers, ...head, ...options, indxKey, ...readAllClauses(cursor, reading.dialect.index) };
  return [{ type: 'addTableIndex', ...table, data }];
};

/** `INDEX i (a)`, but not the column `index number(38)`. */
export const beginsIndex = (cursor: Cursor, { dialect }: Reading): boolean => {
  if (!dialect.indexWords?.includes(cursor.word)) return false;
  const list = cursor.tokens.slice(cursor.at, cursor.at + 7).find(({ items }) => items)?.items;
  return list ? list[0]?.kind !== 'number' : cursor.tokens.some(({ word }) => word === 'COLUMNSTORE');
};

/** An index among a table's columns. */
export const readIndexOfTable = (cursor: Cursor, { reading, table }: InTableReading): readonly DdlCommand[] => {
  const kind = readLeadingClauses(cursor, reading.dialect.modifiers);
  cursor.takesOne(['KEY', 'INDEX']);
  const { parts, options } = readKeyList(cursor, reading);
  return [{ type: 'addTableIndex', ...table, data: { ...kind, ...options, indxKey: parts } }];
};

/** `a int INDEX i NONCLUSTERED`. Nothing if none begins here. */
export const readIndexOfColumn = (
  cursor: Cursor,
  { reading, table }: InTableReading,
  name: string,
): readonly DdlCommand[] | undefined => {
  if (!reading.dialect.indexWords || !cursor.takes('INDEX')) return undefined;
  const head = readHead(cursor, reading);
  const listed = cursor.list().map(readKeyPart);
  const indxKey = listed.length > 0 ? listed : [{ name, type: 'ascending' }];
  return [{ type: 'addTableIndex', ...table, data: { ...head, indxKey } }];
};

/** `UNIQUE PRIMARY INDEX i ALL (a) ORDER BY VALUES (a)` behind a table's columns. Nothing if none begins here. */
export const readTrailingIndex = (cursor: Cursor, { reading, table }: InTableReading): DdlCommand | undefined => {
  const words = cursor.takesOne([
    'UNIQUE PRIMARY INDEX',
    'PRIMARY INDEX',
    'PRIMARY AMP INDEX',
    'UNIQUE INDEX',
    'INDEX',
  ]);
  if (!words) return undefined;
  const data = {
    unique: words.includes('UNIQUE'),
    indexType: words.includes('PRIMARY') ? 'PRIMARY' : 'SECONDARY',
    ...readHead(cursor, reading),
    indxKey: cursor.list().map(readKeyPart),
    ...readLeadingClauses(cursor, reading.dialect.index),
  };
  return { type: 'addTableIndex', ...table, data };
};

/** Reads everything behind the words that begin a key or an index. */
export const readKeyList = (
  cursor: Cursor,
  reading: Reading,
): { readonly parts: readonly KeyPart[]; readonly options: DdlProperties } => {
  const head = { ...readExistence(cursor), ...readHead(cursor, reading) };
  const parts = cursor.list().map(readKeyPart);
  return { parts, options: { ...head, ...readAllClauses(cursor, reading.dialect.index) } };
};

/** Reads the name, if there is one, and the clauses before the columns. */
const readHead = (cursor: Cursor, { dialect }: Reading): DdlProperties => {
  const isNameless = wordsBeforeColumns.has(cursor.word) && beginsClause(cursor, dialect.index);
  const indxName = isNameless || cursor.word === 'ON' ? undefined : cursor.path().at(-1);
  return { indxName, ...(cursor.word !== 'ON' && readLeadingClauses(cursor, dialect.index)) };
};

const wordsBeforeColumns = new Set(['USING', 'CLUSTERED', 'NONCLUSTERED', 'ALL']);

const orderOfKey: Clauses = {
  ...harmless('ASC|DESC|NULLS FIRST|NULLS LAST|STATISTICAL_SEMANTICS'),
  ...harmless('COLLATE|TYPE COLUMN|LANGUAGE', ignored),
};

/** `a DESC`, `a(10)` for its first ten characters, or an expression. */
export const readKeyPart = (cursor: Cursor): KeyPart => {
  const type = cursor.tokens.at(-1)?.word === 'DESC' ? 'descending' : 'ascending';
  const argument = cursor.peek(1)?.items?.[0];
  const name = argument && argument.kind !== 'number' ? undefined : cursor.name();
  const part = name === undefined ? { name: cursor.expression(), isExpression: true } : { name };
  if (argument && name !== undefined) cursor.group();
  readAllClauses(cursor, orderOfKey);
  return { ...part, type, ...(argument && name !== undefined && { prefixLength: argument.value }) };
};
