import { getProperty } from '../../model/objects.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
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
 * Whether the definition belongs to another model or file. Edits below the reference are then stored as its
 * differences.
 */
export const isForeignReference = (item: TreeItem | undefined, model: Model): boolean => {
  const blockId = isReference(item) ? item?.refIdPath?.[1] : undefined;
  const isInForeignBlock =
    blockId !== undefined && [model.externalDefinitions?.id, model.vodaravoDefinitions?.id].includes(blockId);

  return isInForeignBlock || isReferenceToPolyglot(item) || isExternalReference(item);
};

/**
 * Whether a reference stores the marks of keys and relationships on the fields that it shows, as differences. All other
 * references have these marks themselves.
 */
export const marksShownFields = (item: TreeItem | undefined, model: Model): boolean =>
  (isReference(item) && 'collectionName' in (item ?? {})) ||
  (isReferenceToPolyglot(item) && !isCrossTargetReference(item, model));
