/*
 * Builds the default name of a relationship from its two ends and recognises names of that shape.
 * Each end is first resolved in the model to an entity name and a dotted field name; both pairs
 * then go to the joining function, which also takes names given directly. The model is only read.
 */
import { checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import { defaultFeatures } from '../../config/features/defaultFeatures.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { getAllNamesOfFieldsFromPath } from '../itemPaths.ts';
import { isReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { findJoinedDefinition } from './rules.ts';

/** The default name of a relationship, made of what it joins: "fk_Customer_number_to_Order_customerNumber". */
export const getForeignKeyRelationshipName = ({
  target,
  model,
  relationship,
  isTechnical = true,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly relationship: Partial<RelationshipRecord>;
  readonly isTechnical?: boolean;
}): string => {
  const { parentCollection = '', childCollection = '', parentField, childField } = relationship;
  const nameOf = (entityId: string, end: RelationshipRecord['parentField']): readonly string[] => {
    // Only the first path of an end counts, so a composite relationship is named after its first
    // pair of fields.
    const [path = []] = getFieldPaths(end);
    const definition = findJoinedDefinition(model, entityId, path);
    const entity = definition
      ? { ...definition, collectionName: definition.name ?? '' }
      : indexById(model.collections).get(entityId);
    // An end that isn't found gives an empty entity name and no field, so the name is still made.
    if (!entity) return [''];
    // A definition's path begins with the model's id and is cut to begin at the definition, as an
    // entity's does: ['model', 'block', 'address', 'city'] becomes ['address', 'city'].
    const names = getFieldNames({
      model,
      entity,
      path: definition ? path.slice(path.indexOf(entityId)) : path,
      isTechnical,
    });
    return [isTechnical && entity.code ? entity.code : entity.collectionName, names.filter(Boolean).join('.')];
  };

  return joinEndNames(target, nameOf(parentCollection, parentField), nameOf(childCollection, childField));
};

/** The default name made from given names: those of the entity and the field at each end. */
export const joinEndNames = (target: TargetConfigs, ...ends: readonly (readonly string[])[]): string => {
  // `??` falls back on null and undefined only, so an empty separator from the target would be
  // kept.
  const separator =
    checkStrictlyFeatureByPath(target, 'relationships.entityNameSeparator') ??
    defaultFeatures.relationships.entityNameSeparator;
  const [parent, child] = ends.map(([entityName = '', fieldName]) =>
    fieldName ? `${entityName}${String(separator)}${fieldName}` : entityName,
  );

  return `fk_${parent}_to_${child}`;
};

/**
 * Something must stand between "fk_" and "_to_", while the child end may be empty: "fk_A_to_"
 * matches, "fk__to_" doesn't.
 */
export const isDefaultRelationshipName = (name: string): boolean => /^fk_.+_to_/.test(name);

/**
 * Drops the ids that lead to the entity's own fields: ['buyer', 'person', 'b'] leaves ['b'] for a
 * derived entity, where ['customer', 'number'] leaves ['number'] for a plain one.
 */
const getFieldNames = ({
  model,
  entity,
  path,
  isTechnical,
}: {
  readonly model: Model;
  readonly entity: Entity;
  readonly path: IdPath;
  readonly isTechnical: boolean;
}): readonly string[] => {
  // The fields of a derived entity belong to its definition, whose id comes next in the path.
  const [properties, below] = isReference(entity)
    ? [resolveEntityReferenceDiff({ model, reference: entity })?.properties, path.slice(2)]
    : [entity.properties, path.slice(1)];

  return getAllNamesOfFieldsFromPath({ properties, path: below, model, isTechnical });
};
