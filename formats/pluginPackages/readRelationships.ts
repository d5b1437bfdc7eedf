/*
 * Links rows that name their ends to the ids of entities and fields in a model. Entities are
 * indexed once by container and name, then both ends of each row are resolved to id paths and
 * joined. The result has one list per row, in the same order, and it is empty for a row that was
 * left out. The model must therefore contain its collections and containers already.
 */
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { getFirstRow, textOf } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { findFieldByName } from '../../modelling/names/nameLookups.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import type { ReadWarning } from '../reading/reader.ts';
import { fitValues } from '../sql/toModel/fitValues.ts';
import type { Values } from './packages.ts';

/**
 * Reads the relationships, each of which names both ends. Those to an entity that wasn't chosen are left out with a
 * warning.
 */
export const readRelationships = (
  rows: readonly Values[],
  { target, model }: ModelOfTarget,
  warn: (warning: ReadWarning) => void,
): readonly (readonly RelationshipRecord[])[] => {
  // Encoding the pair as JSON keeps container "a.b" with entity "c" apart from "a" with "b.c". A
  // missing container counts as an empty name on both sides.
  const getKey = (container: unknown, name: unknown) => JSON.stringify([container ?? '', name]);
  const getContainerName = ({ bucketId = '' }: Entity) => indexById(model.buckets).get(bucketId)?.name;
  const entities = new Map(
    model.collections?.map((each) => [getKey(getContainerName(each), each.collectionName), each]),
  );
  const descriptors = getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' });

  return rows.map((row) => {
    // A non-empty field path is one field, given level by level. Otherwise the field property may
    // be one name or a list, and each name is a field of its own: ["a", "b"] gives two paths here,
    // but only one as a field path.
    const findEnd = (side: string, container: unknown): readonly IdPath[] | undefined => {
      const entity = entities.get(getKey(container, row[`${side}Collection`]));
      const path = row[`${side}FieldPath`];
      const fields =
        Array.isArray(path) && path.length > 0 ? [path] : [row[`${side}Field`] ?? []].flat().map((name) => [name]);
      // Without any field, the single empty path makes the entity itself the end.
      const paths = entity && (fields.length > 0 ? fields : [[]]).map((names) => findPath(entity, names));
      // One field that isn't found invalidates the whole end, so a composite relationship is never
      // linked partially.
      return paths?.every((found) => found !== undefined) ? paths : undefined;
    };
    const name = textOf(row['relationshipName']);
    const parentField = findEnd('parent', row['dbName']);
    // The child is looked for in the parent's container unless the row names another one.
    const childField = findEnd('child', row['childDbName'] ?? row['dbName']);
    if (!parentField || !childField) {
      warn({
        message: getTargetText(target, 'READING___RELATIONSHIP_LEFT_OUT', { name: name ?? '' }),
        skipped: 'relationship',
      });
      return [];
    }
    const values = fitValues(getFirstRow(row['relationshipInfo']), descriptors);
    const type = textOf(row['relationshipType']);
    // The plugin's values override the joined ones, but the id is set again at the end so that it
    // survives.
    return joinFields({ target, model, name, type, parentField, childField }).map((joined) => ({
      ...joined,
      ...values,
      id: joined.id,
    }));
  });
};

/** A single name may be a dotted path. */
const findPath = (entity: Entity, names: readonly unknown[]): IdPath | undefined => {
  if (names.length === 0) return [entity.id];

  const [name, ...rest] = names.map(String);
  // A lone name is passed as text, so "address.city" can be split; several names are passed as a
  // list, in which a dot belongs to the name.
  const field = findFieldByName(entity.properties, name && rest.length === 0 ? name : names.map(String));
  return field && indexFields(entity).get(field.id)?.path;
};
