import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';

/** The origin of a reference's definition, as it is shown: "../people.json#/definitions/address". */
export const getReferencePath = (model: Model, item: TreeItem): string | undefined => {
  if (!isReference(item)) return undefined;

  const { link, fieldRelativePath = '' } = getDefinitionByReference(item, model, 'stored') ?? {};
  return link ? link + fieldRelativePath : item.$ref;
};
