import { isEqual } from '../../../common/records.ts';
import type { DdlProperties, KeyOptions, ParsedRow, ParsedTable } from '../parsedDdl.ts';
import type { Field } from '../../../model/field.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { setCompositeField, setPrimaryMark } from '../../../modelling/keys/fieldKeys.ts';
import { hasPrimaryKeyList } from '../../../modelling/keys/markKeyFields.ts';
import { isSameName } from '../commands/namedObjects.ts';
import { findColumn } from '../commands/relationships.ts';
import { saysAnything } from '../writing/values.ts';
import { type Conversion, leaveOut } from './conversion.ts';
import { declares, findGroup, fitValues, getDescriptors, getFieldDescriptors } from './fitValues.ts';
import { explainMissing, hasUniqueIndexes } from './indexes.ts';

interface Key {
  readonly columns: readonly string[];
  readonly options: KeyOptions;
}

/** The fields of a table while keys are added to them. */
interface Placing {
  readonly conversion: Conversion;
  readonly table: ParsedTable;
  readonly fields: Field[];
  /** Unique keys that the target only has as indexes. */
  readonly uniqueIndexes: DdlProperties[];
}

const primary = { group: 'primaryKey', list: 'compositePrimaryKey', flag: 'primaryKey', options: 'primaryKeyOptions' };
const unique = { group: 'uniqueKey', list: 'compositeUniqueKey', flag: 'unique', options: 'uniqueKeyOptions' };
type Kind = typeof primary;

/**
 * Adds keys to fields and entities. A key of one column goes to its field, if nothing of it is lost there. Others go to
 * the entity's lists of keys, if there are any. The returned lists still have names of columns.
 */
export const placeKeys = (conversion: Conversion, table: ParsedTable, given: readonly Field[]) => {
  const placing: Placing = { conversion, table, fields: [...given], uniqueIndexes: [] };
  const primaryKeys = getAllKeys(conversion, table, primary);
  const primaryKey = primaryKeys.flatMap((key) => placeKey(placing, primary, key));
  const uniqueKey = getAllKeys(conversion, table, unique).flatMap((key) => placeKey(placing, unique, key));

  const { fields, uniqueIndexes } = placing;
  const keyIds = primaryKeys.flatMap(({ columns }) => columns.map((name) => findColumn(fields, name)?.id));

  return { fields, keyIds, primaryKey, uniqueKey, uniqueIndexes };
};

/**
 * In targets without partitions, each is a table of its own, and needs the keys of the whole one. Dumps create them for
 * each partition, too.
 */
const getAllKeys = ({ target }: Conversion, table: ParsedTable, kind: Kind): readonly Key[] => {
  const { partitioned } = table;
  const isOwnTable = partitioned && !declares(getDescriptors(target, 'collection'), 'partitionOf');
  const own = getKeys(table, kind);
  const inherited = isOwnTable ? getKeys(partitioned, kind).map(({ columns }) => ({ columns, options: {} })) : [];
  const isOwn = ({ columns }: Key): boolean => own.some((key) => isEqual(key.columns, columns));
  return [...own, ...(kind === primary && own.length > 0 ? [] : inherited.filter((key) => !isOwn(key)))];
};

/** The columns of each key. */
export const listKeys = (table: ParsedTable) => ({
  primary: getKeys(table, primary).map(({ columns }) => columns),
  unique: getKeys(table, unique).map(({ columns }) => columns),
});

const getKeys = ({ data, tableContent: { rows } }: ParsedTable, kind: Kind): readonly Key[] => {
  const listed = (data[kind.group] ?? []) as readonly KeyOptions[];
  const getOptions = (row: ParsedRow): KeyOptions => [row[kind.options]].flat().find(isRecord) ?? {};
  const keys = [
    ...listed.map((options) => ({ columns: options[kind.list] as readonly string[], options })),
    ...rows.filter((row) => row[kind.flag]).map((row) => ({ columns: [row.name], options: getOptions(row) })),
  ];
  return kind === primary ? keys.slice(0, 1) : keys;
};

const placeKey = (placing: Placing, kind: Kind, key: Key): readonly DdlProperties[] => {
  const { conversion, fields } = placing;
  const { columns, options } = key;
  const { target } = conversion;
  const members = columns.flatMap((name) => findColumn(fields, name) ?? []);
  const [first] = members;
  const replace = (field: Field, changed: Field) => fields.splice(fields.indexOf(field), 1, changed);
  // With fewer columns, a key would refuse rows that are correct.
  if (!first || members.length < columns.length) {
    if (kind === primary) for (const member of members) replace(member, { ...member, required: true });
    warnOfKey(placing, kind, columns);
    return [];
  }

  const descriptors = getFieldDescriptors(target, first);
  const hasList = findGroup(getDescriptors(target, 'collection'), [kind.group]) !== undefined;
  const isKeptByField =
    declares(descriptors, kind.options) || (declares(descriptors, kind.flag) && !options['constraintName']);
  if (members.length === 1 && (isKeptByField || !hasList)) {
    const marked = kind === primary ? markPrimary(conversion, first, 0) : markUnique(placing, first, key);
    // A primary key is clustered anyway. One that a person draws doesn't say so either.
    const usual = kind === primary && options['clustered'] === true ? ['clustered'] : [];
    const said = saysAnything(omit(options, [kind.list, ...usual]), kind === primary);
    replace(first, { ...marked, ...(said && fitValues({ [kind.options]: options }, descriptors)) });
    return [];
  }

  for (const [place, member] of members.entries()) {
    const field = kind === primary ? markPrimary(conversion, member, place) : member;
    replace(member, hasList ? setCompositeField({ target, field, fieldKeyword: kind.list, value: true }) : field);
  }
  if (!hasList && kind === unique) addAsIndex(placing, key);
  return [{ ...options, [kind.list]: getParts(key) }];
};

const warnOfKey = ({ conversion, table, fields }: Placing, kind: Kind, columns: readonly string[]): void => {
  const what = kind === primary ? 'primary key' : 'unique key';
  const reason = explainMissing(columns.filter((name) => !findColumn(fields, name)));
  const message = `The ${what} of "${table.tableName}" (${columns.join(', ')}) is left out: ${reason}.`;
  conversion.warnings.push({ message, skipped: what });
};

const getParts = ({ columns, options }: Key): readonly DdlProperties[] =>
  columns.map((name) => ({
    name,
    type: options.descending?.some((each) => isSameName(each, name)) ? 'descending' : 'ascending',
  }));

const addAsIndex = ({ conversion, table, uniqueIndexes }: Placing, key: Key): void => {
  const indxName = key.options['constraintName'] || [table.tableName, ...key.columns, 'key'].join('_');
  if (hasUniqueIndexes(conversion.target)) uniqueIndexes.push({ indxName, unique: true, indxKey: getParts(key) });
  else leaveOut(conversion, 'unique key', indxName);
};

/**
 * Marks a field of the primary key. In targets with a partition key and a sort key, these are its first two columns.
 */
const markPrimary = ({ target }: Conversion, field: Field, place: number): Field => {
  const descriptors = getFieldDescriptors(target, field);
  const keyword = ['partitionKey', 'sortKey'][place] ?? '';
  const isPartitioned = !declares(descriptors, 'primaryKey') && declares(descriptors, 'partitionKey');
  if (hasPrimaryKeyList(target)) return setPrimaryMark(field, true);
  if (!isPartitioned) return { ...field, primaryKey: true, required: true };
  return { ...field, required: true, ...(declares(descriptors, keyword) && { [keyword]: true }) };
};

/**
 * Marks a field as unique. If its type can't be, and the script was read by the dialect table, the field becomes the
 * primary key instead. That isn't possible beside another one: the two would become one key of both columns.
 */
const markUnique = (placing: Placing, field: Field, key: Key): Field => {
  const { conversion } = placing;
  const descriptors = getFieldDescriptors(conversion.target, field);
  if (declares(descriptors, 'unique')) return { ...field, unique: true };
  const mayBeKey =
    conversion.dialect.reader === 'clauses' && !placing.fields.some((other) => other.primaryKey && other !== field);
  if (mayBeKey && declares(descriptors, 'primaryKey')) return { ...field, primaryKey: true };
  addAsIndex(placing, key);
  return field;
};
