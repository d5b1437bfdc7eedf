import type { LevelConfig } from '../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';

const nameKeywords = new Set<string | undefined>(['collectionName', 'name', 'code']);

/**
 * Gives the first tab what items that stand for a definition need: the properties of the reference, in front of the
 * description. A property that the tab has already keeps its own descriptor and moves there.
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
  nameKeywords.has(descriptor.fieldKeyword) ? { ...descriptor, enableForReference: true } : descriptor;
