import type { TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import type { ApiSource } from './apiModel.ts';
import { findSchemas, type Schema } from './findSchemas.ts';

/** Joins the schemas of an API model as their entities are joined, where they aren't yet. */
export const withRelationshipsOfSource = (model: Model, source: ApiSource): Model => {
  const { relationships = [] } = source;
  if (relationships.length === 0) return model;
  const joining = { source: source.file.jsonData, schemas: findSchemas(model, source) };
  const printEnds = ({ parentField, childField }: RelationshipRecord): string =>
    JSON.stringify([parentField, childField]);
  const known = new Set(model.relationships?.flatMap((each) => [each.id, printEnds(each)]));
  const joined = relationships
    .flatMap((each) => joinSchemas(each, joining) ?? [])
    .filter((each) => !known.has(each.id) && !known.has(printEnds(each)));
  return joined.length > 0 ? withRelationships(model, [...(model.relationships ?? []), ...joined]) : model;
};

/**
 * A relationship between the schemas of its entities. Undefined when one of them, or one of the joined fields, isn't
 * there.
 */
const joinSchemas = (
  relationship: RelationshipRecord,
  { source, schemas }: { readonly source: Model; readonly schemas: ReadonlyMap<Id | undefined, Schema> },
): RelationshipRecord | undefined => {
  const parent = schemas.get(relationship.parentCollection);
  const child = schemas.get(relationship.childCollection);
  if (!parent?.path.length || !child?.path.length) return undefined;

  const parentField = getFieldPaths(relationship.parentField).map((path) => findPathInSchema(source, path, parent));
  const childField = getFieldPaths(relationship.childField).map((path) => findPathInSchema(source, path, child));
  if (!parentField.every((path) => path !== undefined) || !childField.every((path) => path !== undefined)) {
    return undefined;
  }
  return {
    ...omit(relationship, ['quorvelanStyles', 'bucketId', 'ref', 'refType', 'refIdPath']),
    id: getAssociatedId('schema', relationship.id),
    parentCollection: parent.id,
    childCollection: child.id,
    parentField,
    childField,
  };
};

/**
 * The path of a field in the schema of its entity. The schema has the fields under the same names, and the content of
 * definitions in place of references.
 */
const findPathInSchema = (source: Model, path: IdPath, schema: Schema): IdPath | undefined => {
  const ids = [...schema.path];
  let copy: TreeItem | undefined = schema.content;
  for (let length = 2; length <= path.length; length += 1) {
    const [above, item] = [length - 1, length].map((end) => getItemByPath(source, path.slice(0, end)));
    if (isReference(above)) continue;

    const place = above?.properties?.findIndex(({ id }) => id === item?.id);
    copy = copy.properties?.find(({ name }, index) => (item?.name ? name === item.name : index === place));
    if (!copy) return undefined;
    ids.push(copy.id);
  }
  return ids;
};
