import { getProperty } from '../../model/objects.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import { polyglotTargetKey } from '../../config/polyglotTargetKey.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { getParentType, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { getShownDefinition } from '../references/chains.ts';

/** Whether a relationship has both ends that its level needs. Others can't be drawn. */
export const isValid = (relationship: RelationshipRecord, model: Model): boolean => {
  const { level, parentCollection = '', childCollection = '', parentField, childField } = relationship;
  const entities = indexById(model.collections);
  const isThere = (id: Id, end: RelationshipRecord['parentField']): boolean =>
    entities.has(id) || findJoinedDefinition(model, id, getFieldPaths(end)[0]) !== undefined;
  const hasEntities = isThere(parentCollection, parentField) && isThere(childCollection, childField);
  if (level === 'entity') return hasEntities;

  const paths = [...getFieldPaths(parentField), ...getFieldPaths(childField)];
  return hasEntities && hasChild(relationship) && paths.every((path) => getItemByPath(model, path) !== undefined);
};

/** Polyglot models have no foreign keys, so a relationship is whole there as soon as it has both entities. */
export const isWhole = (relationship: RelationshipRecord, model: Model): boolean =>
  isValid(
    model.appTarget === polyglotTargetKey && joinsNoFields(relationship)
      ? { ...relationship, level: 'entity' }
      : relationship,
    model,
  );

export const joinsNoFields = ({ parentField, childField }: RelationshipRecord): boolean =>
  [parentField, childField].some((end) => getFieldPaths(end).length === 0);

/**
 * Finds the definition at an end of a relationship, for targets that draw definitions as entities. Paths of its fields
 * begin with the model's id.
 */
export const findJoinedDefinition = (model: Model, id: Id, fieldPath: IdPath = []): TreeItem | undefined =>
  fieldPath[0] === model.id && fieldPath.includes(id)
    ? getItemByPath(model, fieldPath.slice(0, fieldPath.indexOf(id) + 1))
    : undefined;

const hasChild = ({ childField }: RelationshipRecord): boolean => getFieldPaths(childField).length > 0;

/** Relationships without a level come from a time when their target joined fields only. */
export const filterRelationshipsByType = (
  relationships: readonly RelationshipRecord[] | undefined,
  level: RelationshipRecord['level'],
): readonly RelationshipRecord[] =>
  (relationships ?? []).filter((relationship) => (relationship.level ?? 'field') === level);

/** Whether the target has relationships between entities as well as between fields. */
export const checkHasTwoTypesOfRelationships = (target: TargetConfigs): boolean =>
  checkFeature(target, 'relationships.connectOnEntityLevel') &&
  checkFeature(target, 'relationships.connectOnFieldLevel');

/** Whether relationships store their level. They don't where there is only one. */
export const hasRelationshipLevels = (target: TargetConfigs): boolean =>
  checkHasTwoTypesOfRelationships(target) || checkFeature(target, 'graphDB');

export const checkFieldsAllowRelationshipType = ({
  target,
  fields,
  relationshipType,
}: {
  readonly target: TargetConfigs;
  readonly fields: readonly TreeItem[];
  readonly relationshipType: string;
}): boolean =>
  fields.flatMap(listJoinedTypes).every((type) =>
    [type, getParentType(target, type)].every((name) => {
      const description = target.fieldConfiguration.fieldTypesDescriptions?.[name];
      return (
        !description?.restrictRelationship && !description?.restrictedRelationshipTypes?.includes(relationshipType)
      );
    }),
  );

/** The fields at these paths. A reference allows what its definition does, which may refer to another one. */
export const getJoinedFields = (model: Model, paths: readonly IdPath[]): readonly TreeItem[] =>
  paths.flatMap((path) => {
    const field = getItemByPath(model, path);
    const shown = field && getShownDefinition(model, field);
    return shown && !isReference(shown) ? shown : [];
  });

/** The type of a new relationship between these fields. It is empty where they allow none. */
export const getDefaultRelationshipType = (target: TargetConfigs, fields: readonly TreeItem[]): string =>
  [relationshipTypes.foreignKey, relationshipTypes.foreignMaster].find((relationshipType) =>
    checkFieldsAllowRelationshipType({ target, fields, relationshipType }),
  ) ?? '';

/**
 * Keywords of which a parent field of a composite relationship must have at least one. Empty when there is no such
 * rule.
 */
export const getCompositeRelationshipConstraints = (target: TargetConfigs): readonly string[] => {
  const path = 'relationships.compositeRelationships';
  const composite = checkStrictlyFeatureByPath(target, path);
  if (!composite || checkStrictlyFeatureByPath(target, `${path}.allowRelationshipsForNonPrimaryKey`)) return [];

  const keywords = checkStrictlyFeatureByPath(target, `${path}.allowRelationshipsByProperties`);
  return Array.isArray(keywords) ? keywords : ['primaryKey'];
};

/** These constraints as the warning about them names them. */
export const getCompositeRelationshipSupportedConstraints = (
  target: TargetConfigs,
): { readonly primaryKeyConstraint: boolean; readonly uniqueConstraint: boolean } => {
  const keywords = getCompositeRelationshipConstraints(target);

  return {
    primaryKeyConstraint: keywords.some((keyword) => keyword.toLowerCase().includes('primary')),
    uniqueConstraint: keywords.some((keyword) => keyword.toLowerCase().includes('unique')),
  };
};

/** The first parent field that must be a key, but isn't. */
export const findFieldWithoutKey = ({
  target,
  model,
  paths,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly paths: readonly IdPath[];
}): TreeItem | undefined => {
  const keywords = getCompositeRelationshipConstraints(target);
  if (keywords.length === 0) return undefined;

  return paths
    .map((path) => {
      const above = getItemByPath(model, path.slice(0, -1));
      return isReference(above) ? above : getItemByPath(model, path);
    })
    .find((field) => field && !keywords.some((keyword) => getProperty(field, keyword)));
};

/** The types that decide what a field can be joined with. */
export const listJoinedTypes = (field: TreeItem): readonly string[] => {
  const alternatives = field.multipleTypes;

  return field.type === 'multiple' && alternatives?.length ? alternatives.map(typeOf) : [typeOf(field)];
};
