/*
 * Turns the parsed data of a duality view into nested fields, and offers a plain query where the
 * target can't hold such a view's condition. convertDocument looks up the root table, then
 * convertMembers and convertSubquery call each other down the tree of joins. Both hand on a list
 * of sources, nearest table first, which decides what table a column belongs to. withPlainQuery
 * and losesConditions work on the view's data instead: the second one reports no loss if there is
 * a select statement, such as the first one adds.
 */
import type { DdlProperties, ParsedView } from '../parsedDdl.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { isRecord, listRows, omit, pick, textOf } from '../../../model/objects.ts';
import { isSameName } from '../commands/namedObjects.ts';
import { isOffered } from './columnTypes.ts';
import { type Conversion, findEntity, leaveOut } from './conversion.ts';
import { convertRowDataToField } from './fields.ts';
import { declares, getDescriptors } from './fitValues.ts';
import { findField } from './selectColumns.ts';
import { showColumn } from './showColumn.ts';

/** A table whose columns may be shown, with the name that the view gives it. */
interface Source {
  readonly name: string;
  readonly owner: Entity | undefined;
}

/** A duality view shows a table as documents, with the rows of joined tables inside. */
export const convertDocument = (conversion: Conversion, { name: view, data }: ParsedView) => {
  const schemaName = textOf(data['rootTableSchema']);
  const mainTable = findEntity(conversion, { schemaName, name: String(data['rootTableName']) });

  const convertMembers = ({ properties }: DdlProperties, sources: readonly Source[]): readonly Field[] =>
    listRows(properties).flatMap((member) => {
      if (member['type'] === 'joinSubquery') return [convertSubquery(member, sources)];
      if (member['type'] !== 'reference') return [];
      // A column of another table may have the same name.
      const table = member['referencedTable'];
      // A column that names its table is sought from the innermost source outwards, so an inner
      // alias hides an outer one of the same name. Without a table, it belongs to the nearest
      // source.
      const owner = (table ? sources.find(({ name }) => isSameName(name, table)) : sources[0])?.owner;
      const field = owner && findField(owner, String(member['referencedColumnName']));
      // This covers both a table that wasn't found and a column that the table lacks. The member
      // is reported and dropped, and the rest of the view is still converted.
      if (!field) {
        leaveOut(conversion, 'column of a view', `${view}.${String(member['name'])}`);
        return [];
      }
      const shown = showColumn(conversion, { name: String(member['name']), source: { owner, field } });
      return [{ ...shown, ...pick(member, ['columnTagsClause']) }];
    });

  const convertSubquery = (subquery: DdlProperties, outer: readonly Source[]): Field => {
    const joined = findEntity(conversion, { schemaName, name: String(subquery['childTableName']) });
    // The joined table has to come first, since convertMembers takes the first source for columns
    // without a table. The outer ones follow, so that a subquery can also show their columns.
    const sources = [{ name: getAlias(subquery, 'childTable'), owner: joined }, ...outer];
    const subtype = String(subquery['subtype']);
    // A target without a type for joins gets the bare subtype as the field's type, and then
    // neither a subtype nor a link to the joined table is stored.
    const type = isOffered(conversion.target, 'joinSubquery') ? 'joinSubquery' : subtype;
    const field = convertRowDataToField(conversion, {
      ...omit(subquery, ['properties']),
      name: String(subquery['name']),
      type,
    });
    const own = type === subtype ? field : { ...field, subtype, joinedCollectionRefIdPath: joined ? [joined.id] : [] };
    if (subtype === 'object') return { ...own, properties: convertMembers(subquery, sources) };

    const item = omit(convertRowDataToField(conversion, { name: '', type: 'object' }), ['name', 'code']);
    // The members of a list lie one level deeper, in a record that is either the value itself or
    // an element of an array. Flattening accepts both, and without a record the item has no
    // members.
    const members = convertMembers([subquery['properties']].flat().find(isRecord) ?? {}, sources);
    return { ...own, properties: [{ ...item, arrayItem: true, properties: members }] };
  };

  return { mainTable, properties: convertMembers(data, [{ name: getAlias(data, 'rootTable'), owner: mainTable }]) };
};

const getAlias = (data: DdlProperties, table: 'rootTable' | 'childTable'): string =>
  textOf(data[`${table}Alias`]) ?? String(data[`${table}Name`]);

/** Where a target knows no duality views, one that shows a single table gets a query of it, with its condition. */
export const withPlainQuery = ({ target }: Conversion, data: DdlProperties): DdlProperties => {
  const members = listRows(data['properties']);
  const isPlain = members.every(({ type }) => type === 'reference');
  if (!data['duality'] || !isPlain || declares(getDescriptors(target, 'view'), 'whereClause')) return data;
  const alias = getAlias(data, 'rootTable');
  // With the alias `o`, a member `_id` that shows the column `id` becomes `o."id" AS "_id"`. The
  // condition is copied as it is written, so the query has to keep the view's alias.
  const columns = members.map(
    ({ name, referencedColumnName }) => `${alias}.${quote(referencedColumnName)} AS ${quote(name)}`,
  );
  const table = [data['rootTableSchema'], data['rootTableName']].filter(Boolean).map(quote).join('.');
  const condition = textOf(data['whereClause']);
  const selectStatement = `SELECT ${columns.join(', ')} FROM ${table} ${alias}${condition ? ` WHERE ${condition}` : ''}`;
  return { ...data, selectStatement };
};

const quote = (name: unknown): string => `"${String(name).replaceAll('"', '""')}"`;

/** Whether a duality view would show other rows in the target, since its conditions have no place there. */
export const losesConditions = (data: DdlProperties, values: DdlProperties): boolean =>
  Boolean(data['duality']) && !values['selectStatement'] && !('whereClause' in values) && hasCondition(data);

/**
 * Calls itself for the members, so a condition of a subquery counts at whatever depth it stands.
 */
const hasCondition = ({ whereClause, properties }: DdlProperties): boolean =>
  Boolean(whereClause) || listRows(properties).some(hasCondition);
