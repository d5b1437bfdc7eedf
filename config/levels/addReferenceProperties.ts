import type { LevelConfig } from '../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { isNameKey } from '../../model/propertyRoles.ts';

/**
 * Adds the properties of a reference to the first tab, in front of the description, for items that refer to a
 * definition. Properties that the tab has already keep their own descriptors and are moved there.
 */
export const addReferenceProperties = (
  level: LevelConfig,
  referenceProperties: readonly PropertyDescriptor[],
): LevelConfig => {
  const [firstTab, ...otherTabs] = level;
  if (!firstTab) return level;

  const own = firstTab.structure.map(enableNames);
  const referenceKeywords = new Set(referenceProperties.map(({ fieldKeyword }) => fieldKeyword));
  const ownKeywords = new Set(own.map(({ fieldKeyword }) => fieldKeyword));
  const kept = own.filter(({ fieldKeyword }) => !referenceKeywords.has(fieldKeyword));
  const moved = own.filter(({ fieldKeyword }) => referenceKeywords.has(fieldKeyword));
  const added = referenceProperties.filter(({ fieldKeyword }) => !ownKeywords.has(fieldKeyword));

  const descriptionIndex = kept.findIndex(({ fieldKeyword }) => fieldKeyword === 'description');
  const structure = kept.toSpliced(descriptionIndex < 0 ? kept.length : descriptionIndex, 0, ...moved, ...added);
  return [{ ...firstTab, structure }, ...otherTabs];
};

const enableNames = (descriptor: PropertyDescriptor): PropertyDescriptor =>
  isNameKey(descriptor.fieldKeyword) ? { ...descriptor, enableForReference: true } : descriptor;
