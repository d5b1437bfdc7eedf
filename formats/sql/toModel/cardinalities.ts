import type { RelationshipRecord } from '../../../model/relationship.ts';
import { NamedObjects } from '../commands/namedObjects.ts';
import { findColumn } from '../commands/relationships.ts';
import { getColumnsOfIndex, nameOf } from '../commands/script.ts';
import type { DdlRelationshipData, ParsedTable } from '../parsedDdl.ts';
import type { Conversion } from './conversion.ts';
import { isUnique } from './indexes.ts';
import { listKeys } from './keys.ts';

/**
 * The cardinalities that follow from the child's columns: a parent has at most one child if they are a key, and a child
 * may have no parent if one of them may be empty. Nothing for a table that the script doesn't create.
 */
export const readCardinalities = ({ parsed, dialect }: Conversion) => {
  const tables = new NamedObjects<ParsedTable>(dialect.defaultSchemaName);
  for (const table of parsed.tableList) tables.add(nameOf(table), table);
  const uniqueIndexes = Map.groupBy(
    parsed.indexes.filter(({ data }) => isUnique(data) && !data['where'] && !data['indxFilterExpression']),
    (index) => tables.find(nameOf(index)),
  );

  return (key: DdlRelationshipData): Partial<RelationshipRecord> | undefined => {
    const child = tables.find({ schemaName: key.childDbName, name: key.childCollectionName });
    if (!child) return undefined;
    const { rows } = child.tableContent;
    const { primary, unique } = listKeys(child);
    const indexed = uniqueIndexes.get(child)?.map(({ data }) => getColumnsOfIndex(data)) ?? [];
    const findAll = (names: readonly string[]) => names.map((name) => findColumn(rows, name));
    const columns = findAll(key.childFieldNames);
    const isSingle = [...primary, ...unique, ...indexed].some(
      (names) => names.length > 0 && findAll(names).every((column) => column && columns.includes(column)),
    );
    const filled = findAll(primary.flat());
    const isOptional = columns.some((column) => column && !column['required'] && !filled.includes(column));
    return { ...(isSingle && { childCardinality: '0..1' }), ...(isOptional && { parentCardinality: '0..1' }) };
  };
};
