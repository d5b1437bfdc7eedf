import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { wholeNumbers } from '../commands/likeTables.ts';
import { NamedObjects } from '../commands/namedObjects.ts';
import { splitNamePath } from '../grammar/names.ts';
import type { ParsedDdl, ParsedRow, ParsedSchemaObject, ParsedTable } from '../parsedDdl.ts';
import type { ConversionRequest } from './conversion.ts';
import { declares, getDescriptors } from './fitValues.ts';

/**
 * SQL Server lets only one column of a table number itself. In PostgreSQL, all such columns have a sequence, so the
 * others take their numbers from theirs.
 */
export const withSequencesOfCounters = ({ parsed, dialect, target }: ConversionRequest): ParsedDdl => {
  const hasSequences = declares(getDescriptors(target, 'bucket'), 'sequences');
  if (getWrittenDialect(target) !== 'mssql' || !hasSequences) return parsed;
  const sequences = new NamedObjects<ParsedSchemaObject>(dialect.defaultSchemaName);
  for (const each of parsed.sequences) {
    sequences.add({ schemaName: each.schemaName, name: String(each['sequenceName']) }, each);
  }

  const added: ParsedSchemaObject[] = [];
  const needed = new Set<ParsedSchemaObject>();
  const countBySequence = ({ schemaName, tableName }: ParsedTable, row: ParsedRow): ParsedRow => {
    const [, name] = /^nextval\(\s*'([^']+)'/i.exec(String(row['default'])) ?? [];
    if (name) {
      const [sequenceName = '', ofSchema] = splitNamePath(name).toReversed();
      const sequence = sequences.find({ schemaName: ofSchema, name: sequenceName });
      // Without it, scripts say that they leave out the default.
      if (!sequence) return { ...row, isCountedElsewhere: true };
      needed.add(sequence);
      return { ...row, default: takeFrom(sequence, dialect) };
    }
    if (!row.type.endsWith('serial')) return row;
    const sequence = { schemaName, sequenceName: `${tableName}_${row.name}_seq` };
    added.push(sequence);
    return { ...row, type: wholeNumbers[row.type] ?? 'integer', default: takeFrom(sequence, dialect) };
  };
  const tableList = parsed.tableList.map((table) => {
    const { rows } = table.tableContent;
    const counters = rows.filter(isCounter);
    if (counters.length < 2) return table;
    const kept = counters.find((row) => isInPrimaryKey(table, row)) ?? counters[0];
    const change = (row: ParsedRow) => (row !== kept && counters.includes(row) ? countBySequence(table, row) : row);
    return { ...table, tableContent: { rows: rows.map(change) } };
  });
  // Sequences that belong to a column are left out elsewhere, since the column counts without them.
  const free = (each: ParsedSchemaObject) => (needed.has(each) ? omit(each, ['ownedByColumn']) : each);
  return { ...parsed, tableList, sequences: [...parsed.sequences.map(free), ...added] };
};

const isCounter = (row: ParsedRow): boolean =>
  row.type.endsWith('serial') ||
  Boolean(row['identity'] ?? row['autoincrement']) ||
  (isRecord(row['generatedDefaultValue']) && row['generatedDefaultValue']['asIdentity'] === true) ||
  /^nextval\(/i.test(String(row['default']));

const isInPrimaryKey = ({ data }: ParsedTable, { name, primaryKey }: ParsedRow): boolean =>
  Boolean(primaryKey) ||
  Boolean(data.primaryKey?.some(({ compositePrimaryKey }) => compositePrimaryKey.includes(name)));

const takeFrom = (
  { schemaName, sequenceName }: ParsedSchemaObject,
  { defaultSchemaName }: ConversionRequest['dialect'],
): string => {
  const path = [schemaName || defaultSchemaName, String(sequenceName)].flatMap((part) => part || []);
  return `NEXT VALUE FOR ${path.map((part) => (/^[a-z_]\w*$/i.test(part) ? part : `[${part}]`)).join('.')}`;
};
