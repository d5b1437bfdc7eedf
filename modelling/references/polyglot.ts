import { rememberLast } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { definitionOnlyKeys, placeKeys, referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getDefinitionByReference, getModelDefinitionReferenceDiff, isReference } from '../navigation.ts';
import { getParentEntityData } from '../owners.ts';
import { isReferenceToPolyglot } from './referenceKinds.ts';

/** The content that a reference shows: its definition with the reference's differences. */
export const resolveEntityReferenceDiff = ({
  model,
  reference,
  definition = getDefinitionByReference(reference, model, 'stored'),
}: {
  readonly model: Model;
  readonly reference: TreeItem;
  readonly definition?: Definition;
}): TreeItem | undefined => {
  if (!isReference(reference) || !definition) return isReference(reference) ? undefined : reference;

  return resolveDiffOfTree(definition, reference.referenceDiff ?? getModelDefinitionReferenceDiff(model, definition));
};

/**
 * The model with the definitions that an entity's references lead to. Copies of a derived entity share definitions, so
 * each is read with its own.
 */
export const withOwnDefinitionsOf = (model: Model, reference: TreeItem, entity: Entity | undefined): Model =>
  reference.refType === 'internal' && entity ? withOnly(entity, model) : model;

/** Remembered, since an entity may have thousands of such references. */
const withOnly = rememberLast((entity: Entity, model: Model): Model => ({ ...model, collections: [entity] }));

/** An entity, view, container or relationship with the content of its polyglot definition, if wanted without its fields. */
export const resolvePolyglotReference = (reference: TreeItem, definition: Definition, hasFields = true): TreeItem => {
  const { definitionEntityType } = definition;
  const item: TreeItem = {
    ...omit(resolveDiffOfTree(definition, reference.referenceDiff), [...definitionOnlyKeys, ...placeKeys]),
    // A reference has no children itself, only an empty list.
    ...omit(reference, [...referenceOnlyKeys, 'properties', 'definitions']),
    ...(!hasFields && { properties: [] }),
  };
  // Inside of the content, definitions are found by their ids, since paths are those of the polyglot model.
  const resolved = mapPropertiesWithDefinitions(item, (below) =>
    isReferenceToPolyglot(below) ? omit(below, ['refIdPath']) : below,
  );

  return definitionEntityType === 'bucket' && !resolved.type ? { ...resolved, type: 'bucket' } : resolved;
};

/** The category of an item inside of a polyglot entity. Undefined for items that are elsewhere. */
export const getPolyglotItemCategory = (
  model: Model,
  path: IdPath,
): 'referenceRoot' | 'reference' | 'field' | 'definitions' | undefined => {
  const { entity, fieldPath, isPolyglotReference } = getParentEntityData(model, path);
  if (!entity || !isPolyglotReference || fieldPath.length === 0) return undefined;

  const resolved = resolveEntityReferenceDiff({ model, reference: entity });
  if (!resolved) return undefined;
  if (resolved.definitions?.id === path.at(-1)) return 'definitions';

  // Only finds items of the definition itself, and none inside of further references.
  const findInDefinition = (ids: IdPath): TreeItem | undefined =>
    ids.reduce<TreeItem | undefined>(
      (item, id) => (item?.definitions?.id === id ? item.definitions : indexById(item?.properties).get(id)),
      resolved,
    );
  if (isReference(findInDefinition(fieldPath.slice(0, -1)))) return 'referenceRoot';

  return findInDefinition(fieldPath) ? 'field' : 'reference';
};
