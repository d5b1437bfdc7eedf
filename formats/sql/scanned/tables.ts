/*
 * Turns a statement that creates a table into commands: schemas first, then the table, then
 * whatever its elements add. One cursor moves through the tokens while readPart, called until none
 * are left, sorts each piece into shared parts: options, elements, copied tables or a query. Its
 * branches are tried in a fixed order, which decides how an ambiguous piece is read. Facts that
 * need the whole table, such as distribution keys and the period, are derived after that loop.
 * SELECT … INTO has its own path but names its table through the same readNewTable.
 */
import type { DdlProperties, LikeClause, ParsedRow } from '../parsedDdl.ts';
import { isBlank } from '../../../model/objects.ts';
import type { DdlCommand } from '../commands/commands.ts';
import { isSameName } from '../commands/namedObjects.ts';
import { readClause, readLeadingClauses } from './clauses.ts';
import type { Cursor } from './cursor.ts';
import { type Element, type InTableReading, readColumn, readElement } from './elements.ts';
import { readTrailingIndex } from './indexes.ts';
import {
  getCaseSensitivity,
  isInDatabase,
  markQuotedSchema,
  noteTable,
  placeSchema,
  readExistence,
  type Reading,
  readTableName,
  type StatementReader,
} from './reading.ts';

/**
 * Filled step by step while the cursor moves on. The lists and `data` are changed in place, so
 * every helper must get this same object.
 */
interface TableParts {
  readonly data: Record<string, unknown>;
  readonly elements: Element[];
  readonly likes: LikeClause[];
  asSelect?: string;
}

/** The table first, then everything that its elements add to it. Options may come before and behind its columns. */
export const readCreateTable: StatementReader = (cursor, reading, modifiers) => {
  const existence = readExistence(cursor);
  const named = readNewTable(cursor, reading);
  if (!named) return [];
  const { table, schemas } = named;
  const parts: TableParts = {
    data: { ...modifiers, ...existence, ...getCaseSensitivity(cursor, reading) },
    elements: [],
    likes: [],
  };
  while (!cursor.isDone) readPart(cursor, { reading, table }, parts);

  const { data, elements, likes, asSelect } = parts;
  const rows = elements.flatMap(({ row }): ParsedRow | [] => row ?? []);
  // Keys that stand further down win: what describeQuery and describePeriod return replaces equal
  // keys from the options.
  const created = {
    ...table,
    ...(likes.length > 0 && { likes }),
    asSelect,
    data: { ...describeDistribution(data, rows), ...describeQuery(asSelect), ...describePeriod(elements) },
    tableContent: { rows },
  };
  // The order matters to whoever applies the commands: a schema comes before its table, and the
  // table before the commands of its elements.
  return [
    ...schemas,
    { type: 'addTable', data: created },
    ...elements.flatMap(({ commands }): readonly DdlCommand[] => commands),
  ];
};

/** The name of a new table. Nothing if it only exists during a session. */
const readNewTable = (cursor: Cursor, reading: Reading) => {
  const hasDatabase = isInDatabase(cursor, reading);
  const table = readTableName(cursor, reading);
  const { sessionTableMark } = reading.dialect;
  // Leaves before noteTable, so a session table is never noted and adds no schema. Without a mark
  // in the dialect, only an empty name ends here.
  if (!table.tableName || (sessionTableMark && table.tableName.startsWith(sessionTableMark))) return undefined;
  noteTable(table, { hasDatabase, reading });
  const marked = markQuotedSchema(cursor, table.schemaName, reading);
  return { table, schemas: [...marked, ...(hasDatabase ? placeSchema(table.schemaName, reading) : [])] };
};

/** `SELECT a INTO t FROM b` creates the table `t`, also behind `WITH c AS (…)`. */
export const readTargetOfQuery: StatementReader = (cursor, reading) => {
  // Starts again at the first token, wherever the caller left the cursor, because the text before
  // INTO belongs to the query too.
  cursor.at = 0;
  cursor.textUntil(({ word }) => rowVerbs.has(word));
  // The first verb decides. `WITH c AS (…) INSERT INTO t …` stops at INSERT and creates nothing,
  // although it has an INTO.
  if (!reading.dialect.hasSelectInto || cursor.word !== 'SELECT') return [];
  cursor.textUntil(({ word }) => word === 'INTO');
  const before = cursor.textSince(0);
  if (!cursor.takes('INTO')) return [];
  const modifiers = readLeadingClauses(cursor, reading.dialect.modifiers);
  cursor.takes('TABLE');
  const named = readNewTable(cursor, reading);
  if (!named) return [];
  // Joins the query without its target: `SELECT a INTO t FROM b` becomes `SELECT a` and `FROM b`.
  const asSelect = `${before} ${cursor.rest()}`;
  const data = { ...modifiers, ...describeQuery(asSelect) };
  return [...named.schemas, { type: 'addTable', data: { ...named.table, asSelect, data, tableContent: { rows: [] } } }];
};

const rowVerbs: ReadonlySet<string> = new Set(['SELECT', 'INSERT', 'UPDATE', 'DELETE', 'MERGE']);

const describeQuery = (asSelect: string | undefined): DdlProperties =>
  asSelect ? { asSelect, selectStatement: asSelect } : {};

/**
 * Uses the first element that has a period. For a period of `a` and `b` where only column `b` is
 * hidden, the start is visible and the end hidden. Without a second name, nothing is returned.
 */
const describePeriod = (elements: readonly Element[]): DdlProperties => {
  const [startTime, endTime] = (elements.find(({ period }) => period)?.period ?? []).map((name) => {
    const isHidden = elements.some(({ row }) => row?.['isHidden'] && isSameName(row.name, name));
    return { name, type: isHidden ? 'hidden' : 'visible' };
  });
  return endTime ? { periodForSystemTime: { startTime, endTime } } : {};
};

/** Redshift's keys for storing rows may stand at their columns. They belong to the table all the same. */
const describeDistribution = (data: DdlProperties, rows: readonly ParsedRow[]): DdlProperties => {
  const listMarked = (keyword: string) => rows.filter((row) => row[keyword] === true).map(({ name }) => name);
  // Marks at columns count only if the table itself names no such key. The sort key is gathered
  // from `compoundSortKey` at the columns but stored as `sortKey`.
  const { distKey = listMarked('distKey'), sortKey = listMarked('compoundSortKey') } = data;
  // `data` is spread last, so a DISTSTYLE that the table states replaces the KEY concluded from
  // its columns.
  return {
    ...(!isBlank(distKey) && { DISTSTYLE: 'KEY', distKey }),
    ...(!isBlank(sortKey) && { sortKey }),
    ...data,
  };
};

const readPart = (cursor: Cursor, within: InTableReading, parts: TableParts): void => {
  const { dialect } = within.reading;
  const hasContent = parts.elements.length > 0 || parts.likes.length > 0;
  // AS is taken only if the dialect has no table clause that begins with AS and the next word.
  // `takes` stands last because it moves the cursor.
  const isAs = cursor.word === 'AS' && !(`AS ${cursor.peek(1)?.word}` in dialect.table) && cursor.takes('AS');
  // Behind AS, whatever isn't the name of another table is a query. Without AS, the piece must
  // begin like a query itself.
  if (isAs ? !readCopy(cursor, within, parts) : beginsQuery(cursor)) {
    parts.asSelect = readQuery(cursor);
  } else if (cursor.peek()?.items && parts.elements.length === 0) {
    // Only brackets met before any element hold the columns. Later ones fall through to the
    // clauses.
    for (const member of cursor.list()) {
      if (!readLike(member, within, parts)) parts.elements.push(readElement(member, within));
    }
  } else if (cursor.takes('PARTITIONED BY')) {
    readPartitionColumns(cursor, within, parts);
  } else if (hasContent || !readLike(cursor, within, parts)) {
    // An unbracketed LIKE is tried only while the table has no content yet. An index is tried
    // before the clauses and becomes an element without a row, so it adds a command but no column.
    const index = dialect.hasTrailingIndexes ? readTrailingIndex(cursor, within) : undefined;
    const said = index ? undefined : readClause(cursor, dialect.table);
    if (index) parts.elements.push({ commands: [index] });
    else if (said) Object.assign(parts.data, said);
    else if (!cursor.takes(',')) cursor.passOver();
  }
};

/**
 * Looks one bracket deep, so `(SELECT …` counts as well. Nothing is taken from the cursor, which
 * lets callers test first and read later.
 */
export const beginsQuery = (cursor: Cursor): boolean =>
  isQueryWord(cursor.word) || isQueryWord(cursor.peek()?.items?.[0]?.word);

/**
 * SEL is Teradata's short form.
 */
const isQueryWord = (word: string | undefined): boolean => word === 'SELECT' || word === 'SEL';

/** Options may follow a query in brackets: WITH NO DATA. */
const readQuery = (cursor: Cursor): string => {
  // The brackets are removed only if they hold the whole query. In `(SELECT …) UNION SELECT …` the
  // next word is UNION, so everything is kept. A WITH behind the brackets stays for the next call
  // of readPart.
  const isEnclosed = cursor.peek(1) === undefined || cursor.peek(1)?.word === 'WITH';
  return (isEnclosed ? cursor.group()?.rest() : undefined) ?? cursor.rest();
};

/** `AS other WITH NO DATA`. */
const readCopy = (cursor: Cursor, { reading }: InTableReading, parts: TableParts): boolean => {
  if (/^(?:WITH|TABLE)$/.test(cursor.word) || beginsQuery(cursor) || cursor.peek()?.items) return false;
  parts.likes.push({ ...readTableName(cursor, reading), options: 'INCLUDING ALL', place: 0 });
  return true;
};

/** In brackets, LIKE copies only the columns, unless it says more. Outside it copies the whole table. */
const readLike = (cursor: Cursor, { reading }: InTableReading, parts: TableParts): boolean => {
  // A member of the brackets has a cursor of its own that still stands at 0, while that of the
  // statement has already passed the name.
  const isElement = cursor.at === 0;
  if (!cursor.takesOne(isElement ? ['LIKE'] : ['LIKE', 'CLONE'])) return false;
  const original = readTableName(cursor, reading);
  // Counts the columns read so far, without constraints, to remember where the copied ones belong:
  // in `(a int, LIKE b, c int)` the place is 1.
  const place = parts.elements.filter(({ row }) => row).length;
  parts.likes.push({ ...original, options: isElement ? cursor.rest().toUpperCase() : 'INCLUDING ALL', place });
  return true;
};

/** The columns by which files are partitioned are only defined here. */
const readPartitionColumns = (cursor: Cursor, within: InTableReading, { data, elements }: TableParts): void => {
  const columns = cursor.list().map((member) => readColumn(member, within));
  // Only a member with a type defines a new column. With `(a, b date)`, `b` is added as a column,
  // but both names form the partition key.
  elements.push(...columns.filter(({ row }) => row?.type));
  const names = columns.flatMap(({ row }) => row?.name ?? []);
  Object.assign(data, { compositePartitionKey: names, partitioningKey: names });
};
