/*
 * Searches the model's own metadata first and then its top items, down through their properties
 * and definitions, and stops at the first naming convention it finds.
 */
import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';

/** Whether the model has any name that is derived from another one. */
export const hasCoupledNames = memoize((model: Model): boolean => {
  // An empty namingConvention counts as not coupled.
  const isCoupled = ({ quorvelanMeta, properties, definitions }: TreeItem): boolean =>
    Boolean(quorvelanMeta?.namingConvention) ||
    Boolean(properties?.some(isCoupled)) ||
    Boolean(definitions?.properties?.some(isCoupled));
  return Boolean(model.quorvelanMeta?.namingConvention) || getTopItems(model).some(isCoupled);
});
