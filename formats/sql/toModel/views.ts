import type { DdlProperties, ParsedView } from '../parsedDdl.ts';
import type { Id } from '../../../model/ids.ts';
import { listRows, omit, ownValue, textOf } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getView } from '../../../modelling/items/newEntities.ts';
import { createNameChecker } from '../../../modelling/names/uniqueNames.ts';
import { describeMissing } from '../commands/likeTables.ts';
import { findColumn } from '../commands/relationships.ts';
import { type Conversion, leaveOut } from './conversion.ts';
import { convertDocument, losesConditions, withPlainQuery } from './dualityViews.ts';
import { showColumn } from './showColumn.ts';
import { fitValues, getDescriptors } from './fitValues.ts';
import { convertIndexes } from './indexes.ts';
import { countLostOptions } from './lostOptions.ts';
import { findOwner, isEntity, type SelectColumns } from './selectColumns.ts';

interface ViewInScript {
  readonly view: ParsedView;
  readonly indexes?: readonly DdlProperties[];
  readonly bucketId: Id | undefined;
  readonly selectColumns: SelectColumns;
}

/** A view with references to the columns of the tables that its query reads. Computed columns become its own fields. */
export const generateView = (conversion: Conversion, given: ViewInScript): View => {
  const { target } = conversion;
  const { view, bucketId } = given;
  const { name } = view;
  const data = withPlainQuery(conversion, view.data);
  const { mainTable, properties } = data['duality'] ? convertDocument(conversion, view) : getColumns(conversion, given);
  // A model has one of them. Without the first, the database refuses an index on the view.
  const [viewAttrbute] = ['SCHEMABINDING', 'ENCRYPTION', 'VIEW_METADATA'].filter((each) => data[each]);
  const said = viewAttrbute ? { ...omit(data, [viewAttrbute]), viewAttrbute } : data;
  const values = fitViewValues(conversion, { ...view, data: said });
  countLostOptions(conversion, said, values);
  // The columns stay, but without the query, a script can only guess which rows the view shows.
  const hasLostQuery =
    (Boolean(data['selectStatement']) && !values['selectStatement']) || losesConditions(data, values);
  if (hasLostQuery) leaveOut(conversion, 'view query', name);
  const generated = {
    ...getView({
      target,
      id: view.id,
      data: { ...values, name, ...(hasLostQuery && { quorvelanMeta: { hasLostQuery } }) },
      model: conversion.model,
    }),
    ...values,
    ...(data['duality'] === true && { duality: true }),
    code: name,
    ...(bucketId && { bucketId }),
    viewOn: mainTable?.id ?? '',
    properties,
  };

  const indexes = [...listRows(data['Indxs']), ...(given.indexes ?? [])];
  const findFieldId = (column: string) => findColumn(properties, column)?.id;
  const whole = { ...generated, ...convertIndexes(conversion, { owner: generated, indexes, findFieldId }) };

  conversion.views.add(view, whole);
  return whole;
};

/** The members of a partitioned view are names in the script, and ids in the model. */
export const fitViewValues = (
  conversion: Conversion,
  { data, schemaName }: Pick<ParsedView, 'data' | 'schemaName'>,
): DdlProperties => {
  const partitionedTables = [data['partitionedTables'] ?? []].flat().flatMap((name) => {
    const member = findOwner(conversion, { table: String(name) }, schemaName);
    return isEntity(member) ? [{ table: member.id }] : [];
  });
  return fitValues(
    { ...omit(data, ['properties', 'Indxs']), partitionedTables },
    getDescriptors(conversion.target, 'view'),
  );
};

const getColumns = (conversion: Conversion, { view, selectColumns }: ViewInScript) => {
  const { aliases, columnDescriptions = {} } = view;
  const { columns, missing, mainTable } = selectColumns(view.asSelect, view.schemaName);
  for (const source of aliases.length > 0 ? [] : missing)
    conversion.warnings.push({ message: describeMissing(`View "${view.name}"`, source) });
  // Behind the star of an unknown table, or one with exceptions, places no longer match, so only names count.
  const findNamed = (name: string, place: number) =>
    aliases.length === columns.length ? columns[place] : findColumn(columns, name);
  const named = aliases.length > 0 ? aliases.map((name, place) => ({ ...findNamed(name, place), name })) : columns;
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: [] });

  const properties = named.map((column) => {
    const field = showColumn(conversion, { ...column, name: makeUnique(column.name) });
    const description = textOf(ownValue(columnDescriptions, column.name.toLowerCase()));
    return description ? { ...field, [field.ref ? 'refDescription' : 'description']: description } : field;
  });
  return { mainTable, properties };
};
