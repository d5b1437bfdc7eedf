import type { PropertyDescriptor } from './propertyDescriptor.ts';

/** These are true by default, and files leave out defaults. */
const usuallyOn: ReadonlySet<unknown> = new Set(['isActivated', 'additionalProperties', 'unevaluatedProperties']);

/** The default of a property that an item doesn't have. */
export const getUsualValue = ({
  fieldKeyword,
  defaultValue,
}: Pick<PropertyDescriptor, 'fieldKeyword' | 'defaultValue'>): unknown =>
  usuallyOn.has(fieldKeyword) ? true : defaultValue;
