import type { DdlRelationshipData, ParsedRow, ParsedTable } from '../parsedDdl.ts';
import { getNewGuid } from '../../../model/ids.ts';
import type { DdlRelationship } from './commands.ts';
import { isSameName } from './namedObjects.ts';

/**
 * Creates the model's form of a foreign key. The tables are the two that it joins, as they are at the end of the
 * script. Either may be missing if the script doesn't create it.
 */
export const createRelationship = (
  {
    relationship,
    child,
    parent,
  }: {
    readonly relationship: DdlRelationship;
    readonly child: ParsedTable | undefined;
    readonly parent: ParsedTable | undefined;
  },
  { defaultSchemaName }: { readonly defaultSchemaName?: string | undefined },
): DdlRelationshipData => {
  const childDbName = child?.schemaName ?? relationship.childDbName;
  const parentFields = relationship.parentFields ?? getPrimaryKey(parent);
  return {
    id: getNewGuid(),
    relationshipType: 'Foreign Key',
    name: { constraintName: relationship.name },
    description: relationship.description ?? '',
    comments: '',
    dbName: parent ? parent.schemaName : relationship.parentDbName,
    parentCollectionName: parent?.tableName ?? relationship.parentTableName,
    parentCollection: '',
    parentField: [],
    parentFieldNames: matchColumns(parentFields, parent?.tableContent.rows ?? []),
    parentCardinality: '1',
    ...(childDbName !== defaultSchemaName && { childDbName }),
    childCollectionName: child?.tableName ?? relationship.childTableName,
    childCollection: '',
    childField: [],
    childFieldNames: matchColumns(relationship.childFields, child?.tableContent.rows ?? []),
    childCardinality: '1..n',
    ...(relationship.relationshipInfo && { relationshipInfo: relationship.relationshipInfo }),
  };
};

const getPrimaryKey = (table: ParsedTable | undefined): readonly string[] =>
  table?.data.primaryKey?.[0]?.compositePrimaryKey ??
  table?.tableContent.rows.filter((row) => row['primaryKey']).map(({ name }) => name) ??
  [];

/** The names with the spelling of the rows. */
export const matchColumns = (names: readonly string[], rows: readonly ParsedRow[]): readonly string[] =>
  names.map((name) => findColumn(rows, name)?.name ?? name);

/** Case only counts between columns that differ in nothing else. */
export const findColumn = <Column extends Pick<ParsedRow, 'formerNames'> & { readonly name?: string }>(
  columns: readonly Column[],
  name: string,
): Column | undefined =>
  columns.find((column) => column.name === name) ??
  columns.find((column) => isSameName(column.name, name)) ??
  columns.find(({ formerNames }) => formerNames?.some((former) => isSameName(former, name)));
