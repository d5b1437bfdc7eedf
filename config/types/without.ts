import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';

/** A copy of a descriptor that lacks some of its keys, for a target that asks less of the same property. */
export const without = (
  descriptor: PropertyDescriptor,
  ...keys: readonly (keyof PropertyDescriptor)[]
): PropertyDescriptor => {
  const left = Object.entries(descriptor).filter(([key]) => !(keys as readonly string[]).includes(key));
  return { fieldType: descriptor.fieldType, ...Object.fromEntries(left) };
};
