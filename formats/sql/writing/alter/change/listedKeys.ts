/*
 * Moves key marks from single columns into the key lists of their table, using the names and parts
 * that `describeTable` finds for all its keys.
 */
import type { Entity } from '../../../../../model/entity.ts';
import type { Field } from '../../../../../model/field.ts';
import { mapList } from '../../../../../model/lists.ts';
import { listRows, omit } from '../../../../../model/objects.ts';
import { describeTable } from '../../describeTable.ts';
import type { DdlJob } from '../../provider.ts';
import type { Key } from '../../sqlObjects.ts';

/** The table with all its keys in its lists. A model may also mark single columns, with options for the key. */
export const withListedKeys = (job: DdlJob, entity: Entity): Entity => {
  const { properties = [] } = entity;
  // Without marks the same object goes back, its lists untouched.
  if (!properties.some(({ primaryKey, unique }) => primaryKey === true || unique === true)) return entity;

  const { keys, columns } = describeTable(job, entity);
  // Described keys name their columns, while the lists refer to them by id.
  const ids = new Map(columns.map((column) => [column.name, column.properties.id]));
  const list = (kind: Key['keyType'], keyword: string) =>
    keys.flatMap(({ keyType, name, parts, properties: row }) => {
      if (keyType !== kind) return [];
      const columnsOfKey = parts.map((part) => ({ keyId: ids.get(part.name), type: part.type }));
      // A row that lists its columns stays as it is. A unique column `code` with id c1 becomes a
      // row whose `compositeUniqueKey` holds keyId c1.
      return listRows(row[keyword]).length > 0 ? row : { ...row, constraintName: name, [keyword]: columnsOfKey };
    });
  const withoutMarks = (field: Field): Field =>
    field.primaryKey === true || field.unique === true ? (omit(field, marks) as Field) : field;
  // These lists replace the old ones, so they have to contain the listed keys too.
  return {
    ...entity,
    properties: mapList(properties, withoutMarks),
    primaryKey: list('PRIMARY KEY', 'compositePrimaryKey'),
    uniqueKey: list('UNIQUE', 'compositeUniqueKey'),
  };
};

const marks = ['primaryKey', 'primaryKeyOptions', 'unique', 'uniqueKeyOptions'];
