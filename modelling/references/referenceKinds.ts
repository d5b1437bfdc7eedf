import type { Definition, ReferenceDiff, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, omit } from '../../model/objects.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';

/** Whether an item's content comes from a polyglot model that this one was derived from. */
export const isReferenceToPolyglot = (item: TreeItem | undefined): boolean =>
  isReference(item) && item?.refType === 'vodaravo';

export const isExternalReference = (item: TreeItem | undefined): boolean =>
  isReference(item) && item?.refType === 'external';

/** The key of the target that polyglot models have. */
const polyglotTarget = 'Vodaravo';

/** Whether a polyglot definition was made for another target. References to it are shown like external ones. */
export const isCrossTargetDefinition = (definition: Definition | undefined, model: Model): boolean => {
  const appTarget = getProperty(definition, 'appTarget');

  return typeof appTarget === 'string' && appTarget !== polyglotTarget && appTarget !== model.appTarget;
};

export const isCrossTargetReference = (item: TreeItem | undefined, model: Model): boolean =>
  item !== undefined &&
  isReferenceToPolyglot(item) &&
  isCrossTargetDefinition(getDefinitionByReference(item, model, 'stored'), model);

/**
 * Whether edits below the reference are stored as its differences: the definition belongs to another model or file, or an
 * entity already differs from it.
 */
export const isForeignReference = (item: TreeItem | undefined, model: Model): boolean => {
  const blockId = isReference(item) ? item?.refIdPath?.[1] : undefined;
  const isInForeignBlock =
    blockId !== undefined && [model.externalDefinitions?.id, model.vodaravoDefinitions?.id].includes(blockId);

  return isInForeignBlock || isReferenceToPolyglot(item) || isExternalReference(item) || differs(item);
};

/** Whether an entity has other fields than its definition. Marks of its relationships are no difference. */
const differs = (item: TreeItem | undefined): boolean =>
  isReference(item) && 'collectionName' in (item ?? {}) && hasOtherFields(item?.referenceDiff);

const hasOtherFields = ({ properties = [] }: ReferenceDiff = {}): boolean =>
  properties.some(
    (entry) => !isBlank(omit(entry, ['id', 'properties', ...relationshipLinkKeys])) || hasOtherFields(entry),
  );

/**
 * Whether a reference stores the marks of keys and relationships on the fields that it shows, as differences. All other
 * references have these marks themselves.
 */
export const marksShownFields = (item: TreeItem | undefined, model: Model): boolean =>
  (isReference(item) && 'collectionName' in (item ?? {})) ||
  (isReferenceToPolyglot(item) && !isCrossTargetReference(item, model));
