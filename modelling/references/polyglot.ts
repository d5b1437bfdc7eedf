import { rememberLast } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import {
  getDefinitionByReferenceWithoutReferenceDiffResolving,
  getModelDefinitionReferenceDiff,
  isReference,
} from '../navigation.ts';
import { getParentEntityData } from '../owners.ts';
import { definitionOnlyKeys, placeKeys, referenceOnlyKeys } from './referenceKeys.ts';
import { isReferenceToPolyglot } from './referenceKinds.ts';

/** The definition as one reference to it shows it, with the differences that the reference has. */
export const resolveEntityReferenceDiff = ({
  model,
  reference,
  definition = getDefinitionByReferenceWithoutReferenceDiffResolving(reference, model),
}: {
  readonly model: Model;
  readonly reference: TreeItem;
  readonly definition?: Definition;
}): TreeItem | undefined => {
  if (!isReference(reference) || !definition) return isReference(reference) ? undefined : reference;

  return resolveDiffOfTree(definition, reference.referenceDiff ?? getModelDefinitionReferenceDiff(model, definition));
};

/** The model in which an entity's references to its own definitions are read: copies of a derived entity share them. */
export const withOwnDefinitionsOf = (model: Model, reference: TreeItem, entity: Entity | undefined): Model =>
  reference.refType === 'internal' && entity ? withOnly(entity, model) : model;

/** An entity may have thousands of such references. */
const withOnly = rememberLast((entity: Entity, model: Model): Model => ({ ...model, collections: [entity] }));

/** An entity, view, container or relationship whose content comes from a polyglot model, as one item. */
export const resolvePolyglotReference = (reference: TreeItem, definition: Definition): TreeItem => {
  const { definitionEntityType } = definition;
  const item: TreeItem = {
    ...omit(resolveDiffOfTree(definition, reference.referenceDiff), [...definitionOnlyKeys, ...placeKeys]),
    // A reference has no children, only an empty list in their place.
    ...omit(reference, [...referenceOnlyKeys, 'properties', 'definitions']),
  };
  // Inside, definitions are found by their ids: the paths are those of the polyglot model.
  const resolved = mapPropertiesWithDefinitions(item, (below) =>
    isReferenceToPolyglot(below) ? omit(below, ['refIdPath']) : below,
  );

  return definitionEntityType === 'bucket' && !resolved.type ? { ...resolved, type: 'bucket' } : resolved;
};

/** What an item inside of a polyglot entity is there. Nothing for items that stand elsewhere. */
export const getPolyglotItemCategory = (
  model: Model,
  path: IdPath,
): 'referenceRoot' | 'reference' | 'field' | 'definitions' | undefined => {
  const { entity, fieldPath, isPolyglotReference } = getParentEntityData(model, path);
  if (!entity || !isPolyglotReference || fieldPath.length === 0) return undefined;

  const resolved = resolveEntityReferenceDiff({ model, reference: entity });
  if (!resolved) return undefined;
  if (resolved.definitions?.id === path.at(-1)) return 'definitions';

  // Only what the definition itself has: what lies inside of further references isn't found.
  const follow = (ids: IdPath): TreeItem | undefined =>
    ids.reduce<TreeItem | undefined>(
      (item, id) => (item?.definitions?.id === id ? item.definitions : indexById(item?.properties).get(id)),
      resolved,
    );
  if (isReference(follow(fieldPath.slice(0, -1)))) return 'referenceRoot';

  return follow(fieldPath) ? 'field' : 'reference';
};
