import type { Definition, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving, isReference } from '../navigation.ts';

/** Its content comes from a polyglot model that this one derives from, with differences of its own. */
export const isReferenceToPolyglot = (item: TreeItem | undefined): boolean =>
  isReference(item) && item?.refType === 'vodaravo';

export const isExternalReference = (item: TreeItem | undefined): boolean =>
  isReference(item) && item?.refType === 'external';

/** The key of the target that polyglot models have. */
const polyglotTarget = 'Vodaravo';

/** A polyglot definition that stands for another target. References to it are shown like external ones. */
export const isCrossTargetDefinition = (definition: Definition | undefined, model: Model): boolean => {
  const appTarget = definition?.['appTarget'];

  return typeof appTarget === 'string' && appTarget !== polyglotTarget && appTarget !== model.appTarget;
};

export const isCrossTargetReference = (item: TreeItem | undefined, model: Model): boolean =>
  item !== undefined &&
  isReferenceToPolyglot(item) &&
  isCrossTargetDefinition(getDefinitionByReferenceWithoutReferenceDiffResolving(item, model), model);

/** Its definition belongs to another model or file. Whatever is edited below it stays in its differences. */
export const isForeignReference = (item: TreeItem | undefined, model: Model): boolean => {
  const blockId = isReference(item) ? item?.refIdPath?.[1] : undefined;
  const isInForeignBlock =
    blockId !== undefined && [model.externalDefinitions?.id, model.vodaravoDefinitions?.id].includes(blockId);

  return isInForeignBlock || isReferenceToPolyglot(item) || isExternalReference(item);
};

/** The marks of keys and relationships stand on the fields that it shows, in its differences. All others bear them. */
export const marksShownFields = (item: TreeItem | undefined, model: Model): boolean =>
  (isReference(item) && 'collectionName' in (item ?? {})) ||
  (isReferenceToPolyglot(item) && !isCrossTargetReference(item, model));
