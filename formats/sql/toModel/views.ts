import type { DdlProperties, ParsedView } from '../parsedDdl.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { isRecord, listRows, omit, ownValue, pick, textOf } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getView } from '../../../modelling/items/newEntities.ts';
import { getReference } from '../../../modelling/items/newFields.ts';
import { createNameChecker } from '../../../modelling/names/uniqueNames.ts';
import { createRefText } from '../../../modelling/references/definitions.ts';
import { findColumn } from '../commands/relationships.ts';
import { isOffered } from './columnTypes.ts';
import { type Conversion, findEntity, findShownField, leaveOut } from './conversion.ts';
import { createColumn } from './entities.ts';
import { convertRowDataToField } from './fields.ts';
import { fitValues, getDescriptors } from './fitValues.ts';
import { convertIndexes } from './indexes.ts';
import { findField, findOwner, isEntity, type SelectColumns, type SelectedColumn } from './selectColumns.ts';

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
  const { name, data } = view;
  const { mainTable, properties } = data['duality'] ? getDocument(conversion, view) : getColumns(conversion, given);
  const values = fitViewValues(conversion, view);
  // The columns stay, but without the query, a script can only guess which rows the view shows.
  const hasLostQuery = Boolean(data['selectStatement']) && !values['selectStatement'];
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
  const { columns, mainTable } = selectColumns(view.asSelect, view.schemaName);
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

export const showColumn = (conversion: Conversion, column: SelectedColumn): Field => {
  const { name, source } = column;
  if (!source) return createColumn(conversion, column);
  const { owner, field } = source;
  const isShown = field.refType === 'collectionReference';
  // If the target's views can't use other views, the view shows the other one's source instead.
  if (!isEntity(owner) && !(isShown && checkFeature(conversion.target, 'views.includeViews'))) {
    return { ...omit(field, ['description', 'refDescription']), id: getNewGuid(), name, code: name };
  }

  const ownerName = owner.code || textOf(owner.collectionName) || (owner.name ?? '');
  const reference = getReference({
    $ref: createRefText('collectionReference', [ownerName, field.code || (field.name ?? '')]),
    refType: 'collectionReference',
    refIdPath: [owner.id, field.id, ...(isShown && field.ref ? [field.ref] : [])],
    name,
    data: { code: name },
  });
  const shown = findShownField(conversion, field);
  if (shown) conversion.shownFields.set(reference.id, shown);
  return reference;
};

/** A duality view shows a table as documents, with the rows of joined tables inside. */
const getDocument = (conversion: Conversion, { data }: ParsedView) => {
  const schemaName = textOf(data['rootTableSchema']);
  const mainTable = findEntity(conversion, { schemaName, name: String(data['rootTableName']) });

  const convertMembers = ({ properties }: DdlProperties, owner: Entity | undefined): readonly Field[] =>
    [properties]
      .flat()
      .filter(isRecord)
      .flatMap((member) => {
        if (member['type'] === 'joinSubquery') return [convertSubquery(member)];
        const field = owner && findField(owner, String(member['referencedColumnName']));
        if (member['type'] !== 'reference' || !field) return [];
        const shown = showColumn(conversion, { name: String(member['name']), source: { owner, field } });
        return [{ ...shown, ...pick(member, ['columnTagsClause']) }];
      });

  const convertSubquery = (subquery: DdlProperties): Field => {
    const joined = findEntity(conversion, { schemaName, name: String(subquery['childTableName']) });
    const subtype = String(subquery['subtype']);
    const type = isOffered(conversion.target, 'joinSubquery') ? 'joinSubquery' : subtype;
    const field = convertRowDataToField(conversion, {
      ...omit(subquery, ['properties']),
      name: String(subquery['name']),
      type,
    });
    const own = type === subtype ? field : { ...field, subtype, joinedCollectionRefIdPath: joined ? [joined.id] : [] };
    if (subtype === 'object') return { ...own, properties: convertMembers(subquery, joined) };

    const item = omit(convertRowDataToField(conversion, { name: '', type: 'object' }), ['name', 'code']);
    const members = convertMembers([subquery['properties']].flat().find(isRecord) ?? {}, joined);
    return { ...own, properties: [{ ...item, arrayItem: true, properties: members }] };
  };

  return { mainTable, properties: convertMembers(data, mainTable) };
};
