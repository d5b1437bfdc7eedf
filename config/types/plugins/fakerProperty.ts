import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { sharedField } from '../../levels/fields/sharedField.ts';

/** The types that made-up data can be had for. */
const typesWithFakeData = ['string', 'numeric', 'binary'];

/**
 * A type's properties with the one for made-up sample data just before its sample. What the plugin says about that
 * property itself goes over what the application does.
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
