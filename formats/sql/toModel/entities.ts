/*
 * Converts a parsed table to an entity of the target, and makes fields for the columns that
 * queries give. convertTable first gathers the fields, those of parents and queries included, then
 * lets placeKeys put the keys on them, fits the other values and converts the indexes last, as
 * these refer to finished fields. The result is registered in the conversion under its name.
 * Parents are looked up by name while the fields are gathered, so they have to be converted before
 * the tables that inherit from them. What finds no place is reported through the conversion as
 * left out, lost or a warning.
 */
import type { DdlProperties, ParsedRow, ParsedTable } from '../parsedDdl.ts';
import { listKeywords } from '../../../config/levels/listKeywords.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { isRecord, listRows, omit, textOf } from '../../../model/objects.ts';
import { mapProperties } from '../../../model/treeWalks.ts';
import { getNewEntity } from '../../../modelling/items/newEntities.ts';
import { deleteRelationshipLinks } from '../../../modelling/items/relationshipLinks.ts';
import { resetCompositeKey, resetPrimaryKey } from '../../../modelling/keys/fieldKeys.ts';
import { withKeyOrder } from '../../../modelling/keys/keyOrder.ts';
import { getInheritedTables, getPartitionedTable } from '../commands/inheritedColumns.ts';
import { isSameName, type ObjectName } from '../commands/namedObjects.ts';
import { describeMissing } from '../commands/likeTables.ts';
import { findColumn } from '../commands/relationships.ts';
import { dialectTable } from '../scanned/dialects/dialectTable.ts';
import { readTypeOfCast } from '../scanned/types.ts';
import { alterColumn } from './alteredTables.ts';
import { type Conversion, findEntity, findShownField, leaveOut } from './conversion.ts';
import { convertRowDataToField, withOwnValues } from './fields.ts';
import { declares, findGroup, fitValues, getDescriptors } from './fitValues.ts';
import { convertIndexes, withKeys } from './indexes.ts';
import { placeKeys } from './keys.ts';
import { countLostOptions } from './lostOptions.ts';
import type { SelectColumns, SelectedColumn } from './selectColumns.ts';

interface TableInScript {
  readonly table: ParsedTable;
  readonly indexes: readonly DdlProperties[];
  readonly bucketId: Id | undefined;
  readonly selectColumns: SelectColumns;
}

export const convertTable = (conversion: Conversion, given: TableInScript): Entity => {
  const { target } = conversion;
  const { table, bucketId } = given;
  const { schemaName, tableName: name, data, tableContent } = table;
  const { fields, keyIds, primaryKey, uniqueKey, uniqueIndexes } = placeKeys(
    conversion,
    table,
    getFields(conversion, given),
  );
  // The rows of the script are asked first, which gives the column's name as the table spells it.
  // Columns that have no row, such as inherited ones, are sought among the fields by the given
  // name.
  const findFieldId = (column: string) => findColumn(fields, findColumn(tableContent.rows, column)?.name ?? column)?.id;

  const descriptors = getDescriptors(target, 'collection');
  const fitted = fitTableValues(conversion, table, { primaryKey, uniqueKey, findFieldId });
  // The order of the spreads matters. The fitted values come again after the empty key, so that a
  // key from the script replaces it. The other way round, the table would lose its own key.
  const entity: Entity = {
    ...getNewEntity({ target, id: table.id, data: { ...fitted, collectionName: name }, model: conversion.model }),
    // The default key of a new entity isn't this table's.
    ...(findGroup(descriptors, listKeywords.primaryKeys) && { primaryKey: [] }),
    ...fitted,
    code: name,
    ...(bucketId && { bucketId }),
    properties: fields,
  };
  // Names are read from the finished entity, since the options of a key may stand on a field as
  // well as on the table. Both sides are in lower case: an index `PK_ORDERS` is dropped beside a
  // key `pk_orders`.
  const keyNames = getKeyNames(entity);
  const indexes = [...listRows(data['Indxs']), ...given.indexes].filter(
    ({ indxName }) => !keyNames.has(String(indxName).toLowerCase()),
  );
  const whole = {
    ...withKeyOrder(entity, keyIds),
    ...convertIndexes(conversion, { owner: entity, indexes: withKeys(indexes, uniqueIndexes), findFieldId }),
  };

  // What is registered is the entity with its indexes and key order, not the earlier one. Former
  // names go to a separate list, so that a name from before a renaming isn't mixed with the
  // current ones.
  conversion.entities.add({ schemaName, name }, whole);
  for (const formerName of table.formerNames ?? []) conversion.renamedEntities.add(formerName, whole);
  for (const row of tableContent.rows) {
    const id = row.formerNames && findFieldId(row.name);
    if (id && row.formerNames) conversion.formerNames.set(id, row.formerNames);
  }
  return whole;
};

interface KeysOfTable extends Pick<ReturnType<typeof placeKeys>, 'primaryKey' | 'uniqueKey'> {
  readonly findFieldId: (column: string) => Id | undefined;
}

/** What the script says of a table besides its columns and indexes. What has no place in the target is reported. */
const fitTableValues = (
  conversion: Conversion,
  table: ParsedTable,
  { findFieldId, ...keys }: KeysOfTable,
): DdlProperties => {
  const { tableName: name, data } = table;
  const descriptors = getDescriptors(conversion.target, 'collection');
  // These three are taken out because they get there in another way: indexes are converted by
  // convertTable, checks go under the target's own keyword, and parents are replaced by the ids
  // from getParents.
  const { Indxs: _indexes, chkConstr: checks = [], inherits: _parents, ...said } = data;
  const checkList = findGroup(descriptors, listKeywords.checks);
  if (!checkList) for (const check of checks) leaveOut(conversion, 'check', check['chkConstrName'] || name);
  // Without a list of checks the structure is empty. Otherwise each check is compared with what
  // the target can store of it, so that single options that get lost are counted too.
  const checkStructure = descriptors.find(({ fieldKeyword }) => fieldKeyword === checkList)?.structure ?? [];
  for (const check of checks) countLostOptions(conversion, check, fitValues(check, checkStructure));
  const triggers = declares(descriptors, 'triggers') ? [] : listRows(data['triggers']);
  for (const trigger of triggers) leaveOut(conversion, 'trigger', trigger['name']);
  const values = {
    ...said,
    ...getParents(conversion, table),
    ...keys,
    ...(checkList && { [checkList]: checks }),
  };
  const fitted = fitValues(values, descriptors, findFieldId);
  const rows = [...(data.primaryKey ?? []), ...(data.uniqueKey ?? [])];
  // These options stand on the keys and not on the table, so they are lifted to its level to be
  // compared with the fitted values. For the filegroup, the table's own comes before that of a
  // key.
  const lost = {
    prefixLength: rows.some((key) => key['prefixLength']),
    withoutOverlaps: rows.some((key) => key['withoutOverlaps']),
    constrEnforcement: rows.find((key) => key['constrEnforcement'])?.['constrEnforcement'],
    filegroup: [data, ...rows].find((each) => each['filegroup'])?.['filegroup'],
    keyDescription: rows.some((key) => key['constrDescription'] ?? key['indexComment']),
  };
  countLostOptions(conversion, { ...values, ...lost }, fitted);
  return fitted;
};

/**
 * Oracle's exports first create the index of a key, under the key's name. It is left out, since it would be there
 * twice.
 */
const getKeyNames = ({ primaryKey, uniqueKey, properties = [] }: Entity): ReadonlySet<string> => {
  const keys = [
    primaryKey,
    uniqueKey,
    ...properties.flatMap((field) => [field.primaryKeyOptions, field.uniqueKeyOptions]),
  ];
  return new Set(keys.flat().flatMap((key) => (isRecord(key) && textOf(key['constraintName'])?.toLowerCase()) || []));
};

/** Columns that a table gets from others become its own, unless the target can say where they come from. */
const getFields = (conversion: Conversion, { table, selectColumns }: TableInScript): readonly Field[] => {
  const own = getOwnFields(conversion, table, (query) => selectColumns(query, table.schemaName));
  const descriptors = getDescriptors(conversion.target, 'collection');
  const parents = [
    ...(declares(descriptors, 'partitionOf') ? [] : getPartitionedTable(table)),
    ...(declares(descriptors, 'inherits') ? [] : getInheritedTables(table)),
  ];
  const fields: Field[] = [];
  // If a parent has `id` and `a`, and the table itself has `a` and `b`, the result is `id`, `a`,
  // `b`: a copy of `id`, then the table's own `a` at the parent's place. A column that two parents
  // share is added once. A parent that isn't found adds nothing.
  for (const field of parents.flatMap((parent) => findEntity(conversion, parent)?.properties ?? [])) {
    const name = field.name ?? '';
    if (!findColumn(fields, name)) fields.push(findColumn(own, name) ?? copyField(field, name));
  }
  return [...fields, ...own.filter((field) => !fields.includes(field))];
};

const getOwnFields = (
  conversion: Conversion,
  { tableName, tableContent: { rows } }: ParsedTable,
  select: (query: string) => ReturnType<SelectColumns>,
): readonly Field[] => {
  // Collects the rows that change a query's column and did meet it. The warnings below depend on
  // this set, so they can only follow once all rows are converted.
  const found = new Set<ParsedRow>();
  const fields = rows.flatMap((row) => {
    if (!row.ofQuery) {
      const convert = () => convertRowDataToField(conversion, row);
      return alterColumn(conversion, row, convert) ?? convert();
    }
    const { query, column, except = [], listed = 0 } = row.ofQuery;
    // The column is a number if the row names the query's column at that position, a text if it
    // changes the column of that name, and undefined if the row stands for all columns.
    if (typeof column === 'number') return fillRow(conversion, row, select(query).columns[column]);
    // These are where the row for all columns is.
    if (column !== undefined) return [];
    // In other dialects, a list of columns only names those of the query. MySQL adds them to the list.
    const isAdded = /^(?:mysql|mariadb)$/.test(conversion.dialect.key);
    const { columns, missing } = select(query);
    for (const source of missing)
      conversion.warnings.push({ message: describeMissing(`Table "${tableName}"`, source) });
    return columns.flatMap((selected, place) => {
      // With two listed names and a query of three columns, places 0 and 1 already have rows of
      // their own, so only place 2 gives a field here.
      if (!isAdded && place < listed) return [];
      // A column that the table also defines itself comes from that row alone. Otherwise the table
      // would have it twice.
      const isListed = rows.some((other) => !other.ofQuery && isSameName(other.name, selected.name));
      if (isListed || except.some((name) => isSameName(name, selected.name))) return [];
      const own = rows.find((other) => isSameName(other.ofQuery?.column, selected.name));
      if (own) found.add(own);
      return own ? fillRow(conversion, own, selected) : createColumn(conversion, selected);
    });
  });
  for (const { name } of rows.filter((row) => typeof row.ofQuery?.column === 'string' && !found.has(row))) {
    const message = `A change of "${tableName}.${name}" is left out: the script doesn't create that column.`;
    conversion.warnings.push({ message, skipped: 'change' });
  }
  return fields;
};

/** A column of a query, with what the table says of it. */
const fillRow = (conversion: Conversion, row: ParsedRow, selected?: SelectedColumn): Field => {
  // A row with a type is a full definition and needs nothing from the query. Without one, the
  // query's column gives the type, under the row's name, and the row's own values are laid over
  // it.
  if (row.type || !selected) return convertRowDataToField(conversion, row);
  return withOwnValues(conversion, createColumn(conversion, { ...selected, name: row.name }), row);
};

/** A new field for a column that a query computes or copies. */
export const createColumn = (
  conversion: Conversion,
  { name, source, type = '', alike: like = type ? undefined : source?.field }: SelectedColumn,
): Field => {
  // A type that the query states, as in a cast, rules out copying from the source column, unless a
  // column to resemble is given explicitly.
  const alike = like && findShownField(conversion, like);
  if (alike) return { ...copyField(omit(alike, constraints), name), required: false };
  const field = convertRowDataToField(conversion, {
    ...readTypeOfCast(type, dialectTable.get(conversion.dialect.key)),
    name,
  });
  // Without a stated type or a column to copy, the type is only a fallback, and the mark tells it
  // from one that the script gives.
  return type ? field : { ...field, _fallbackType: true };
};

/**
 * The copy must not take part in the keys and relationships of the table that it comes from, so
 * both are removed. It gets new ids as well, since it lives beside the original in the same model.
 */
const copyField = (field: Field, name: string): Field => {
  const plain = resetPrimaryKey(resetCompositeKey(omit(field, keyMarks)));
  const [copy = plain] = mapProperties([plain], (each) => ({ ...deleteRelationshipLinks(each), id: getNewGuid() }));
  return { ...copy, name, code: name };
};

const keyMarks = ['unique', 'primaryKeyOptions', 'uniqueKeyOptions', 'partitionKey', 'sortKey', 'sources'];

/** What a query doesn't take over from the columns that it reads. After an outer join, it would refuse rows. */
const constraints = [
  'default',
  'defaultOption',
  'defaultConstraintName',
  'autoincrement',
  'identity',
  'expression',
  'persisted',
  'generatedDefaultValue',
  'description',
  'refDescription',
];

const getParents = (conversion: Conversion, table: ParsedTable): DdlProperties => {
  // Parents that aren't found are dropped from the list, so `partitionOf` may be undefined and
  // `inherits` empty.
  const findIds = (names: readonly ObjectName[]) => names.flatMap((name) => findEntity(conversion, name)?.id ?? []);
  return {
    partitionOf: findIds(getPartitionedTable(table))[0],
    inherits: findIds(getInheritedTables(table)).map((parentTable) => ({ parentTable })),
  };
};
