import { memoize } from '../../../../../common/memoize.ts';
import { listRows } from '../../../../../model/objects.ts';
import type { Field } from '../../../../../model/field.ts';
import { writeDefault } from '../../defaults.ts';
import { hasOtherOrder } from '../../describeTable.ts';
import { inBrackets, opaque } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import type { Column, KeyPart, Schema, Table } from '../../sqlObjects.ts';
import { clause, joinFilled, oneOf, trimmedText, when, wordOf } from '../../values.ts';
import { decorateType, getFamily, getTypeNames } from '../../../../../modelling/columnTypes/columnTypes.ts';
import { refuseDefault, writeRefusal } from '../common.ts';
import { getIdentity } from '../standard.ts';
import { mssqlTypes } from '../../../../../modelling/columnTypes/typeTables.ts';
import { literals, quote, quotePath, standard } from './spelling.ts';
import { quoteData } from './texts.ts';

/** A document is stored as a text of any length. */
export const hydrateJsonSchemaColumn = (field: Field): Field =>
  field.type === 'jsonObject' ? { ...field, hasMaxLength: true } : field;

export const hydrateColumn = (column: Column): Column => ({
  ...column,
  userType: column.userType && getBaseType(column.userType) ? column.userType : undefined,
  properties: isNoNumber(column) ? refuseDefault(column.properties) : column.properties,
});

/** A text as the default of a number: the server would take it, and then refuse each row that relies on it. */
const isNoNumber = ({ properties: field }: Column): boolean =>
  getDefaultValue({ properties: field }).startsWith("N'") &&
  getFamily(decorateType(getTypeNames(field), field, mssqlTypes) ?? '', field) === 'numeric';

export const convertColumnDefinition = (column: Column, table: Table): string => {
  const { name, userType, properties: field } = column;
  const isNonclustered = table.properties.memory_optimized || hasOtherOrder(table);
  const keys =
    when(column.isPrimaryKey, isNonclustered ? ' PRIMARY KEY NONCLUSTERED' : ' PRIMARY KEY') +
    when(column.isUnique, ' UNIQUE');
  const expression = trimmedText(field.expression);
  if (expression) {
    const storage = writePersisted(column) + when(writePersisted(column) && column.isRequired, ' NOT NULL');
    return `${quote(name)} AS ${writeExpression(column)}${storage}${keys}`;
  }

  return (
    `${quote(name)} ${getType(column, table.schema)}` +
    writeSparse(column, table) +
    writeMask(column) +
    getIdentity(field.identity) +
    getTempTableTime(column, table) +
    getEncryptedWith(column) +
    (column.isRequired ? ' NOT NULL' : when(userType?.isRequired && !column.isPrimaryKey, ' NULL')) +
    (getDefaultConstraintName(column) ? '' : clause(' DEFAULT ', getDefaultValue(column))) +
    writeRefusal(field) +
    keys
  );
};

/** The expression of a computed column. */
export const writeExpression = ({ properties }: Column): string =>
  inBrackets(asValue(trimmedText(properties.expression)));

/** The server doesn't store computed values that depend on the date or on a person's language. */
const changing = /\b(?:format|datename|getdate|current_timestamp|sysdatetime(?:offset)?|newid|rand)\b/i;

/** Turns a condition into a value, since columns of other databases may hold truth values. */
const asValue = (expression: string): string => {
  let code = expression.replaceAll(opaque, "''");
  for (let depth = 0; depth < 20; depth += 1) code = code.replaceAll(innermost, ' ');
  const isCondition = /[<>=]|\b(?:and|or|not|is|like|in|between)\b/i.test(code);
  const condition = inBrackets(expression);
  return isCondition ? `CAST(CASE WHEN ${condition} THEN 1 WHEN NOT ${condition} THEN 0 END AS BIT)` : expression;
};

const innermost = /\([^()]*\)|\bcase\b(?:(?!\bcase\b)[^])*?\bend\b/gi;

export const writeMask = ({ properties }: Column): string => {
  const mask = trimmedText(properties.maskedWithFunction);
  return mask && ` MASKED WITH (FUNCTION=${quoteData(mask).slice(1)})`;
};

export const writePersisted = ({ properties }: Column): string => {
  const expression = trimmedText(properties.expression);
  return when(expression && properties.persisted && !changing.test(expression), ' PERSISTED');
};

export const writeSparse = (column: Column, table: Table): string =>
  when(column.properties.sparse && canBeSparse(column, table), ' SPARSE');

/** Whether the column can be SPARSE, which is for columns that are mostly empty. */
const canBeSparse = (column: Column, { keys }: Table): boolean => {
  const isInKey = keys.some(
    (key) => isActive(key) && key.keyType === 'PRIMARY KEY' && key.parts.some(({ name }) => name === column.name),
  );
  const isFilled = column.isRequired || column.isPrimaryKey || isInKey;
  return !isFilled && !getIdentity(column.properties.identity) && getDefaultValue(column) === '';
};

export const getDefaultConstraintName = ({ properties }: Column): string =>
  trimmedText(properties.defaultConstraintName);

/** Nothing if the server itself fills the column. */
export const getDefaultValue = ({ properties }: Pick<Column, 'properties'>): string => computeDefault(properties);

const computeDefault = memoize((field: Field): string => {
  if (trimmedText(field.expression) || getIdentity(field.identity)) return '';
  const type = decorateType(getTypeNames(field), field, mssqlTypes) ?? '';
  const value = writeDefault(field.default, getFamily(type, field), literals);
  // The function returns a time without a zone, and the column would take the server's local time for UTC.
  return type.startsWith('DATETIMEOFFSET') && !isConstant(value)
    ? value.replaceAll(/\bCURRENT_TIMESTAMP\b/g, 'SYSDATETIMEOFFSET()')
    : value;
});

/** Whether the value is the same for each row. */
export const isConstant = (value: string): boolean => /^(?:N?'(?:[^']|'')*'|-?[\d.]+|0x[\da-f]*)$/i.test(value);

/** Types that the database doesn't know are a user's own. */
export const getType = ({ userType, properties: field }: Column, schema: Schema): string => {
  if (userType) return standard.getFullName({ name: userType.name, schema: userType.schema ?? schema });

  const names = getTypeNames(field);
  const type = decorateType(names, field, mssqlTypes);
  if (type !== 'XML') return type ?? standard.getFullName({ name: names[0] ?? '', schema });

  const collection = trimmedText(field.xml_schema_collection);
  const constraint = oneOf(field.XMLconstraint, ['CONTENT', 'DOCUMENT']);
  return collection ? `XML(${joinFilled([constraint, quotePath(collection, schema)], ' ')})` : type;
};

/** The underlying type of a user-defined one. Nothing for types that can't have another name. */
const getBaseType = ({ properties: field }: Column): string | undefined => {
  const type = decorateType(getTypeNames(field), field, mssqlTypes);
  return /^(?:XML|GEOMETRY|GEOGRAPHY|HIERARCHYID|TIMESTAMP|ROWVERSION|SYSNAME)$/.test(type ?? '') ? undefined : type;
};

/** Empty for a type that can't have another name. */
export const createType = (type: Column, schema: Schema): string => {
  const base = getBaseType(type);
  const name = standard.getFullName({ name: type.name, schema });
  return when(base, `CREATE TYPE ${name} FROM ${base}${when(type.isRequired, ' NOT NULL')}`);
};

/** The columns of such a type have no names for their defaults, and no descriptions. */
export const writeTableType = (type: Column, columns: readonly Column[], schema: Schema): string => {
  const lines = columns.map((column) => {
    const { name, isRequired, properties: field } = column;
    const expression = trimmedText(field.expression);
    if (expression) return `${quote(name)} AS ${inBrackets(asValue(expression))}`;
    return (
      `${quote(name)} ${getType(column, schema)}${getIdentity(field.identity)}${when(isRequired, ' NOT NULL')}` +
      clause(' DEFAULT ', getDefaultValue(column)) +
      when(field.unique === true, ' UNIQUE') +
      writeRefusal(field)
    );
  });
  const keys = columns.filter(({ properties }) => properties.primaryKey === true).map(({ name }) => quote(name));
  const key = when(keys.length > 0, `PRIMARY KEY (${keys.join(', ')})`);
  const elements = joinFilled([...lines, key], ',\n\t');
  return `CREATE TYPE ${standard.getFullName({ name: type.name, schema })} AS TABLE (\n\t${elements}\n)`;
};

/** The two columns with the time in which a row was valid, as entries of their lists. */
const getPeriod = ({ properties }: Table) => {
  const [period] = listRows(properties.periodForSystemTime);
  return { start: listRows(period?.['startTime'])[0], end: listRows(period?.['endTime'])[0] };
};

export const getPeriodColumns = (table: Table): readonly KeyPart[] => table.findKeys(Object.values(getPeriod(table)));

/** Whether the period is deactivated. It needs both of its columns. In a ledger table, the server adds them itself. */
export const isPeriodOff = (table: Table): boolean => {
  const columns = getPeriodColumns(table);
  const isWhole = columns.length === 2 || (columns.length === 0 && Boolean(table.properties.ledger));
  return !isWhole || !columns.every(isActive);
};

const getTempTableTime = ({ properties: { id } }: Column, table: Table): string => {
  if (!table.properties.periodForSystemTime || isPeriodOff(table)) return '';

  const { start, end } = getPeriod(table);
  const entry = [start, end].find((each) => each?.['keyId'] === id);
  const isHidden = entry?.['type'] === 'hidden';
  return when(entry, ` GENERATED ALWAYS AS ROW ${entry === start ? 'START' : 'END'}${when(isHidden, ' HIDDEN')}`);
};

const getEncryptedWith = ({ properties }: Column): string => {
  const [encryption] = listRows(properties.encryption);
  const key = trimmedText(encryption?.['COLUMN_ENCRYPTION_KEY']);
  if (!encryption || !key) return '';

  const type = wordOf(encryption['ENCRYPTION_TYPE']) || 'RANDOMIZED';
  const algorithm = wordOf(encryption['ENCRYPTION_ALGORITHM']) || 'AEAD_AES_256_CBC_HMAC_SHA_256';
  return ` ENCRYPTED WITH (COLUMN_ENCRYPTION_KEY = ${quote(key)}, ENCRYPTION_TYPE = ${type}, ALGORITHM = '${algorithm}')`;
};
