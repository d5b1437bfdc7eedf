import type { DdlProperties, ParsedTable } from '../parsedDdl.ts';
import { listKeywords } from '../../../config/levels/listKeywords.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { isRecord, listRows, omit, pick, textOf } from '../../../model/objects.ts';
import { mapProperties } from '../../../model/treeWalks.ts';
import { getNewEntity } from '../../../modelling/items/newEntities.ts';
import { deleteRelationshipLinks } from '../../../modelling/items/relationshipLinks.ts';
import { resetCompositeKey, resetPrimaryKey } from '../../../modelling/keys/fieldKeys.ts';
import { withKeyOrder } from '../../../modelling/keys/keyOrder.ts';
import { getInheritedTables, getPartitionedTable } from '../commands/inheritedColumns.ts';
import type { ObjectName } from '../commands/namedObjects.ts';
import { findColumn } from '../commands/relationships.ts';
import { describeSqlType } from '../sqlTypes.ts';
import { type Conversion, findEntity, leaveOut } from './conversion.ts';
import { convertRowDataToField } from './fields.ts';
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
  const descriptors = getDescriptors(target, 'collection');
  const { fields, keyIds, primaryKey, uniqueKey, uniqueIndexes } = placeKeys(
    conversion,
    table,
    getFields(conversion, given),
  );
  const findFieldId = (column: string) => findColumn(fields, findColumn(tableContent.rows, column)?.name ?? column)?.id;

  const { Indxs: listed = [], chkConstr: checks = [], inherits: _parents, ...said } = data;
  const checkList = findGroup(descriptors, listKeywords.checks);
  if (!checkList) for (const check of checks) leaveOut(conversion, 'check', check['chkConstrName'] || name);
  const checkStructure = descriptors.find(({ fieldKeyword }) => fieldKeyword === checkList)?.structure ?? [];
  for (const check of checks) countLostOptions(conversion, check, fitValues(check, checkStructure));
  const triggers = declares(descriptors, 'triggers') ? [] : listRows(data['triggers']);
  for (const trigger of triggers) leaveOut(conversion, 'trigger', trigger['name']);
  const values = {
    ...said,
    ...getParents(conversion, table),
    primaryKey,
    uniqueKey,
    ...(checkList && { [checkList]: checks }),
  };
  const fitted = fitValues(values, descriptors, findFieldId);
  const keys = [...(data.primaryKey ?? []), ...(data.uniqueKey ?? [])];
  const lost = {
    prefixLength: keys.some((key) => key['prefixLength']),
    constrEnforcement: keys.find((key) => key['constrEnforcement'])?.['constrEnforcement'],
    keyDescription: keys.some((key) => key['constrDescription'] ?? key['indexComment']),
  };
  countLostOptions(conversion, { ...values, ...lost }, fitted);
  const entity: Entity = {
    ...getNewEntity({ target, id: table.id, data: { ...fitted, collectionName: name }, model: conversion.model }),
    // The default key of a new entity isn't this table's.
    ...(findGroup(descriptors, listKeywords.primaryKeys) && { primaryKey: [] }),
    ...fitted,
    code: name,
    ...(bucketId && { bucketId }),
    properties: fields,
  };
  const keyNames = getKeyNames(entity);
  const indexes = [...listRows(listed), ...given.indexes].filter(
    ({ indxName }) => !keyNames.has(String(indxName).toLowerCase()),
  );
  const whole = {
    ...withKeyOrder(entity, keyIds),
    ...convertIndexes(conversion, { owner: entity, indexes: withKeys(indexes, uniqueIndexes), findFieldId }),
  };

  conversion.entities.add({ schemaName, name }, whole);
  for (const formerName of table.formerNames ?? []) conversion.renamedEntities.add(formerName, whole);
  for (const row of tableContent.rows) {
    const id = row.formerNames && findFieldId(row.name);
    if (id && row.formerNames) conversion.formerNames.set(id, row.formerNames);
  }
  return whole;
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
  const { rows } = table.tableContent;
  const selected = table.asSelect ? selectColumns(table.asSelect, table.schemaName).columns : [];
  const own = rows.map((row, place) => {
    const source = row.type ? undefined : selected[place]?.source;
    if (!source) return convertRowDataToField(conversion, row);
    return { ...copyField(source.field, row.name), ...pick(row, ['description']) };
  });
  // In other dialects, a list of columns only names those of the query. MySQL adds them to the list.
  const isWholeList = rows.length > 0 && !/^(?:mysql|mariadb)$/.test(conversion.dialect.key);
  const added = isWholeList ? [] : selected.filter(({ name }) => !findColumn(own, name));
  const fromQuery = added.map((column) => createColumn(conversion, column));
  const descriptors = getDescriptors(conversion.target, 'collection');
  const parents = [
    ...(declares(descriptors, 'partitionOf') ? [] : getPartitionedTable(table)),
    ...(declares(descriptors, 'inherits') ? [] : getInheritedTables(table)),
  ];
  const fields: Field[] = [];
  for (const field of parents.flatMap((parent) => findEntity(conversion, parent)?.properties ?? [])) {
    const name = field.name ?? '';
    if (!findColumn(fields, name)) fields.push(findColumn(own, name) ?? copyField(field, name));
  }
  return [...fields, ...own.filter((field) => !fields.includes(field)), ...fromQuery];
};

/** A new field for a column that a query computes or copies. */
export const createColumn = (
  conversion: Conversion,
  { name, source, type = '', alike = source?.field }: SelectedColumn,
): Field => {
  if (alike) return copyField(alike, name);
  const field = convertRowDataToField(conversion, { name, type, quorvelanTypeData: describeSqlType(type) });
  return type ? field : { ...field, _fallbackType: true };
};

const copyField = (field: Field, name: string): Field => {
  const plain = resetPrimaryKey(resetCompositeKey(omit(field, keyMarks)));
  const [copy = plain] = mapProperties([plain], (each) => ({ ...deleteRelationshipLinks(each), id: getNewGuid() }));
  return { ...copy, name, code: name };
};

const keyMarks = ['unique', 'primaryKeyOptions', 'uniqueKeyOptions', 'partitionKey', 'sortKey', 'identity', 'sources'];

const getParents = (conversion: Conversion, table: ParsedTable): DdlProperties => {
  const findIds = (names: readonly ObjectName[]) => names.flatMap((name) => findEntity(conversion, name)?.id ?? []);
  return {
    partitionOf: findIds(getPartitionedTable(table))[0],
    inherits: findIds(getInheritedTables(table)).map((parentTable) => ({ parentTable })),
  };
};
