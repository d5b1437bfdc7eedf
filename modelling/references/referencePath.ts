import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving, isReference } from '../navigation.ts';

/** Where the definition of a reference comes from, as a person reads it: "../people.json#/definitions/address". */
export const getReferencePath = (model: Model, item: TreeItem): string | undefined => {
  if (!isReference(item)) return undefined;

  const { link, fieldRelativePath = '' } = getDefinitionByReferenceWithoutReferenceDiffResolving(item, model) ?? {};
  return link ? link + fieldRelativePath : item.$ref;
};
