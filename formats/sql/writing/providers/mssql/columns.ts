import { inBrackets, writeDefault } from '../../expressions.ts';
import type { Column, Schema, Table } from '../../provider.ts';
import { clause, joinFilled, oneOf, rowsOf, trimmedText, when, wordOf } from '../../values.ts';
import { decorateType, getTypeNames } from '../columnTypes.ts';
import { readCounter } from '../standard.ts';
import { mssqlTypes } from '../typeTables.ts';
import { literals, quote, quotePath, quoteText, standard } from './spelling.ts';

export const convertColumnDefinition = (column: Column, table: Table): string => {
  const { name, properties: field } = column;
  const keys =
    when(column.isPrimaryKey, table.properties['memory_optimized'] ? ' PRIMARY KEY NONCLUSTERED' : ' PRIMARY KEY') +
    when(column.isUnique, ' UNIQUE');
  const expression = trimmedText(field['expression']);
  if (expression) {
    const storage = when(field['persisted'], ` PERSISTED${when(column.isRequired, ' NOT NULL')}`);
    return `${quote(name)} AS ${inBrackets(expression)}${storage}${keys}`;
  }

  const userType = column.userType && getBaseType(column.userType) ? column.userType : undefined;
  const type = userType
    ? standard.getFullName({ name: userType.name, schema: table.schema })
    : getType(column, table.schema);
  const mask = trimmedText(field['maskedWithFunction']);
  const counter = readCounter(rowsOf(field['identity'])[0]);
  return (
    `${quote(name)} ${type}` +
    when(field['sparse'], ' SPARSE') +
    (mask && ` MASKED WITH (FUNCTION=${quoteText(mask).slice(1)})`) +
    (counter ? ` IDENTITY(${counter.start}, ${counter.step})` : '') +
    getTempTableTime(column, table) +
    getEncryptedWith(column) +
    (column.isRequired ? ' NOT NULL' : when(userType?.isRequired && !column.isPrimaryKey, ' NULL')) +
    (getDefaultConstraintName(column) ? '' : clause(' DEFAULT ', getDefaultValue(column))) +
    keys
  );
};

export const getDefaultConstraintName = ({ properties }: Column): string =>
  trimmedText(properties['defaultConstraintName']);

export const getDefaultValue = ({ properties }: Column): string =>
  writeDefault(properties.default, properties.type, literals);

/** What the database doesn't know is a type that somebody made. */
const getType = ({ properties: field }: Column, schema: Schema): string => {
  const names = getTypeNames(field);
  // The family is no stand-in here: it would hide such a type.
  const type = decorateType(names.length > 1 ? names.slice(0, -1) : names, field, mssqlTypes);
  if (type !== 'XML') return type ?? standard.getFullName({ name: names[0] ?? '', schema });

  const collection = trimmedText(field['xml_schema_collection']);
  const constraint = oneOf(field['XMLconstraint'], ['CONTENT', 'DOCUMENT']);
  return collection ? `XML(${joinFilled([constraint, quotePath(collection, schema)], ' ')})` : type;
};

/** What a user-defined type is made FROM. Nothing for the types that can't have another name. */
export const getBaseType = ({ properties: field }: Column): string | undefined => {
  const type = decorateType(getTypeNames(field), field, mssqlTypes);
  return /^(?:XML|GEOMETRY|GEOGRAPHY|HIERARCHYID|TIMESTAMP|ROWVERSION|SYSNAME)$/.test(type ?? '') ? undefined : type;
};

/** The two columns that say when a row was valid, each as the entry of its list. */
export const getPeriod = ({ properties }: Table) => {
  const [period] = rowsOf(properties['periodForSystemTime']);
  return { start: rowsOf(period?.['startTime'])[0], end: rowsOf(period?.['endTime'])[0] };
};

const getTempTableTime = ({ properties: { id } }: Column, table: Table): string => {
  if (!table.properties['periodForSystemTime']) return '';

  const { start, end } = getPeriod(table);
  const entry = [start, end].find((each) => each?.['keyId'] === id);
  const isHidden = entry?.['type'] === 'hidden';
  return when(entry, ` GENERATED ALWAYS AS ROW ${entry === start ? 'START' : 'END'}${when(isHidden, ' HIDDEN')}`);
};

const getEncryptedWith = ({ properties }: Column): string => {
  const [encryption] = rowsOf(properties['encryption']);
  const key = trimmedText(encryption?.['COLUMN_ENCRYPTION_KEY']);
  if (!encryption || !key) return '';

  const type = wordOf(encryption['ENCRYPTION_TYPE']) || 'RANDOMIZED';
  const algorithm = wordOf(encryption['ENCRYPTION_ALGORITHM']) || 'AEAD_AES_256_CBC_HMAC_SHA_256';
  return ` ENCRYPTED WITH (COLUMN_ENCRYPTION_KEY = ${quote(key)}, ENCRYPTION_TYPE = ${type}, ALGORITHM = '${algorithm}')`;
};
