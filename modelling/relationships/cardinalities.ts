import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { findPrimaryKey, listUniqueKeys } from '../keys/uniqueKeys.ts';
import { getItemByPath, isReference } from '../navigation.ts';

/**
 * The cardinalities of a new relationship that follow from the child's fields: a parent has at most one child if they are
 * a key, and a child may have no parent if one of them may be missing or empty.
 */
export const getCardinalitiesOfFields = (
  model: Model,
  { childCollection, childField }: Pick<RelationshipRecord, 'childCollection' | 'childField'>,
): Partial<RelationshipRecord> => {
  const paths = getFieldPaths(childField);
  const table = getItemByPath(model, paths[0]?.slice(0, -1) ?? []);
  if (!table) return {};
  const ids = new Set(paths.map((path) => path.at(-1)));
  const primary = indexById(findPrimaryKey(table));
  const isSingle = listUniqueKeys(table).some((key) => key.columns.every(({ id }) => ids.has(id)));
  const isOptional = paths
    .flatMap((path) => listFieldsOnWay(model, path, childCollection))
    .some(({ id, required }) => !required && !primary.has(id));
  return { ...(isSingle && { childCardinality: '0..1' }), ...(isOptional && { parentCardinality: '0..1' }) };
};

/** The field at a path and those around it: a document may lack the one that would hold the field. */
const listFieldsOnWay = (model: Model, path: IdPath, entityId = path[0] ?? ''): readonly TreeItem[] => {
  const items = path.map((_, place) => getItemByPath(model, path.slice(0, place + 1)));
  // Below a reference, the path names its definition first.
  return items
    .filter((_, place) => place > path.indexOf(entityId) && !isReference(items[place - 1]))
    .filter((item) => item !== undefined);
};
