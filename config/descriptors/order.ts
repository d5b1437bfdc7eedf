import type { PropertyDescriptor } from './propertyDescriptor.ts';

/** The descriptors of the given keywords first, in that order, and then the others in theirs. */
export const leadWith = (
  keywords: readonly string[],
  descriptors: readonly PropertyDescriptor[],
): readonly PropertyDescriptor[] => {
  const leading = keywords.flatMap((keyword) => descriptors.filter(({ fieldKeyword }) => fieldKeyword === keyword));
  return [...leading, ...descriptors.filter((descriptor) => !leading.includes(descriptor))];
};

export const fieldNameKeywords: readonly string[] = ['name', 'code'];
export const entityNameKeywords: readonly string[] = ['collectionName', 'code'];
