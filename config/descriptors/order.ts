import type { PropertyDescriptor } from './propertyDescriptor.ts';

/** Moves the descriptors with the given keywords to the front, in that order. */
export const moveToFront = (
  keywords: readonly string[],
  descriptors: readonly PropertyDescriptor[],
): readonly PropertyDescriptor[] => {
  const leading = keywords.flatMap((keyword) => descriptors.filter(({ fieldKeyword }) => fieldKeyword === keyword));
  return [...leading, ...descriptors.filter((descriptor) => !leading.includes(descriptor))];
};

export const fieldNameKeywords: readonly string[] = ['name', 'code'];
export const entityNameKeywords: readonly string[] = ['collectionName', 'code'];
