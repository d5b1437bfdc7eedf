import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving, isReference } from '../navigation.ts';

/** The origin of a reference's definition, as it is shown: "../people.json#/definitions/address". */
export const getReferencePath = (model: Model, item: TreeItem): string | undefined => {
  if (!isReference(item)) return undefined;

  const { link, fieldRelativePath = '' } = getDefinitionByReferenceWithoutReferenceDiffResolving(item, model) ?? {};
  return link ? link + fieldRelativePath : item.$ref;
};
