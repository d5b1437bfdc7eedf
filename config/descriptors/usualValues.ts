import type { PropertyDescriptor } from './propertyDescriptor.ts';

/** These are on until a person switches them off, and files leave out what is as usual. */
const usuallyOn: ReadonlySet<unknown> = new Set(['isActivated', 'additionalProperties', 'unevaluatedProperties']);

/** What a property stands for that an item doesn't have. */
export const getUsualValue = ({
  fieldKeyword,
  defaultValue,
}: Pick<PropertyDescriptor, 'fieldKeyword' | 'defaultValue'>): unknown =>
  usuallyOn.has(fieldKeyword) ? true : defaultValue;
