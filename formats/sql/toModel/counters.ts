/*
 * Returns the parsed script with the defaults of numbered columns rewritten, so that at most one
 * counter of a table still numbers itself. The sequences are indexed by name first, since finding
 * out what a column counts with needs them. Then each table picks the counter that it keeps, and
 * fitRow decides row by row between leaving the row, naming a sequence and marking it. On the way,
 * fitRow fills two collections, the sequences that are now named and those that have to be added.
 * The list of sequences is therefore put together last, after all tables.
 */
import { isRecord, listRows, omit } from '../../../model/objects.ts';
import { findRulesOf } from '../../../modelling/columnTypes/dialectRules.ts';
import { wholeNumbers } from '../commands/likeTables.ts';
import { isSameName, NamedObjects } from '../commands/namedObjects.ts';
import { splitNamePath } from '../grammar/names.ts';
import { quote } from '../writing/providers/mssql/spelling.ts';
import type { ParsedDdl, ParsedRow, ParsedSchemaObject, ParsedTable } from '../parsedDdl.ts';
import type { ConversionRequest } from './conversion.ts';
import { declares, getDescriptors } from './fitValues.ts';

/**
 * Fits columns to SQL Server that get their numbers from a sequence. One column of a table can number itself there, as
 * PostgreSQL's serial columns do. All others name their sequence, with its schema.
 */
export const withSequencesOfCounters = ({ parsed, dialect, target }: ConversionRequest): ParsedDdl => {
  const hasSequences = declares(getDescriptors(target, 'bucket'), 'sequences');
  if (!findRulesOf(target)?.hasNextValues || dialect.key === 'mssql' || !hasSequences) return parsed;
  const sequences = new NamedObjects<ParsedSchemaObject>(dialect.defaultSchemaName);
  for (const each of parsed.sequences) {
    sequences.add({ schemaName: each.schemaName, name: String(each['sequenceName']) }, each);
  }
  const findSequence = (row: ParsedRow): ParsedSchemaObject | undefined => {
    // Reversing puts the last part first: `s.q` gives the name `q` and the schema `s`, while a
    // bare `q` leaves the schema undefined. A default that names no sequence ends as an empty name
    // and finds nothing.
    const [name = '', schemaName] = splitNamePath(getNameOfSequence(row) ?? '').toReversed();
    return name ? sequences.find({ schemaName, name }) : undefined;
  };
  const takeFrom = (row: ParsedRow, { schemaName, sequenceName }: ParsedSchemaObject): ParsedRow => {
    const path = [schemaName || dialect.defaultSchemaName, String(sequenceName)].flatMap((part) => part || []);
    const written = path.map((part) => (/^[a-z_]\w*$/i.test(part) ? part : quote(part))).join('.');
    return { ...row, default: `NEXT VALUE FOR ${written}` };
  };

  const added: ParsedSchemaObject[] = [];
  const needed = new Set<ParsedSchemaObject>();
  const fitRow = (table: ParsedTable, row: ParsedRow, isOtherCounter: boolean): ParsedRow => {
    const sequence = findSequence(row);
    // A sequence that several columns may share is named even for the one counter that a table
    // keeps. Only a kept counter with a sequence of its own falls through and stays as it is.
    if (sequence && (isOtherCounter || !isOwnSequence(table, row, sequence))) {
      needed.add(sequence);
      return takeFrom(row, sequence);
    }
    if (!isOtherCounter) return row;
    // Scripts say that they leave out such a default.
    if (!row.type.endsWith('serial')) return { ...row, isCountedElsewhere: true };
    // A serial column has no sequence in the script, so one is made up: column `no` of table
    // `orders` gets `orders_no_seq`. The type must change along with it, since getIdentity numbers
    // each column whose type ends in `serial`.
    const implied = { schemaName: table.schemaName, sequenceName: `${table.tableName}_${row.name}_seq` };
    added.push(implied);
    return takeFrom({ ...row, type: wholeNumbers[row.type] ?? 'integer' }, implied);
  };
  const tableList = parsed.tableList.map((table) => {
    const { rows } = table.tableContent;
    const counters = rows.filter((row) => {
      const sequence = findSequence(row);
      return sequence ? isOwnSequence(table, row, sequence) : isCounter(row);
    });
    // With a serial `no` and a serial primary key `id`, `id` is kept and `no` names a sequence.
    // Without counters this is undefined, and no row counts as another counter.
    const kept = counters.find((row) => isInPrimaryKey(table, row)) ?? counters[0];
    const fitted = rows.map((row) => fitRow(table, row, row !== kept && counters.includes(row)));
    return { ...table, tableContent: { rows: fitted } };
  });
  // Sequences that belong to a column are left out elsewhere, since the column counts without them.
  const free = (each: ParsedSchemaObject) => (needed.has(each) ? omit(each, ['ownedByColumn']) : each);
  return { ...parsed, tableList, sequences: [...parsed.sequences.map(free), ...added] };
};

/** `nextval('s.q'::regclass)`, `NEXTVAL(q)`, `s.q.NEXTVAL` and `NEXT VALUE FOR s.q`. */
const getNameOfSequence = ({ default: value }: ParsedRow): string | undefined => {
  if (typeof value !== 'string' || !/next/i.test(value)) return undefined;
  const [, ...names] = nextNumber.exec(value) ?? [];
  return names.find(Boolean);
};

/**
 * Each spelling has a group of its own, of which one is filled at most, so the caller takes the
 * first that isn't empty. The pattern spans the whole default: `nextval('q') + 1` doesn't match.
 */
const nextNumber =
  /^\(*(?:nextval\(\s*(?:'([^']+)'(?:::\w+)?|([^\s'()]+))\s*\)|([^\s()]+)\.nextval|next value for ([^\s()]+))\)*$/i;

/** Whether the sequence only counts this column, as that of a serial column does. Some exports don't say it. */
const isOwnSequence = (
  { tableName }: ParsedTable,
  row: ParsedRow,
  { ownedByColumn, sequenceName }: ParsedSchemaObject,
): boolean =>
  /^nextval\(\s*'/i.test(String(row['default'])) &&
  (isSameName(sequenceName, `${tableName}_${row.name}_seq`) ||
    listRows(ownedByColumn).some(({ entity, name }) => isSameName(entity, tableName) && isSameName(name, row.name)));

const isCounter = (row: ParsedRow): boolean =>
  row.type.endsWith('serial') ||
  Boolean(row['identity'] ?? row['autoincrement']) ||
  (isRecord(row['generatedDefaultValue']) && row['generatedDefaultValue']['asIdentity'] === true) ||
  /^nextval\(/i.test(String(row['default']));

const isInPrimaryKey = ({ data }: ParsedTable, { name, primaryKey }: ParsedRow): boolean =>
  Boolean(primaryKey) ||
  Boolean(data.primaryKey?.some(({ compositePrimaryKey }) => compositePrimaryKey.includes(name)));
