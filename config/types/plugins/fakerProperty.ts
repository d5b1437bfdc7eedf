import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { sharedField } from '../../levels/fields/sharedField.ts';

/** The types for which fake data can be generated. */
const typesWithFakeData = ['string', 'numeric', 'binary'];

/**
 * Adds the property for fake data to a type, directly before its sample. The plugin's own values for that property
 * replace the application's.
 */
export const setFakerProps = (
  properties: readonly PropertyDescriptor[],
  type: string,
): readonly PropertyDescriptor[] => {
  const sampleIndex = indexOfKeyword(properties, 'sample');
  const ownIndex = indexOfKeyword(properties, 'fakerFunction');
  const own = properties[ownIndex];
  const shared = typesWithFakeData.includes(type) ? sharedField.fakerFunction : undefined;
  if (sampleIndex < 0 || (!own && !shared)) return properties;

  const { fieldType } = own ?? sharedField.fakerFunction;
  const fakerProperty = { ...shared, ...own, fieldType };
  return own ? properties.with(ownIndex, fakerProperty) : properties.toSpliced(sampleIndex, 0, fakerProperty);
};

const indexOfKeyword = (properties: readonly PropertyDescriptor[], keyword: string): number =>
  properties.findIndex(({ fieldKeyword }) => fieldKeyword === keyword);
