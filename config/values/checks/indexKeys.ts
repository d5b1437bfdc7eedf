import type { DescriptorValidation } from '../../descriptors/propertyDescriptor.ts';
import { isRecord } from '../../../model/objects.ts';
import type { PropertyRecord } from '../../descriptors/propertyValues.ts';

/** Whether an index violates a condition that one of its properties has for its keys or for another property. */
export const checkIndexKey = (
  { indexKey = '', enableForIndexKeys = [], disableForIndexKeys = [] }: DescriptorValidation,
  index: PropertyRecord,
): boolean => {
  const isSet = (keyword: string) => Boolean(index[keyword]);
  const keys = index[indexKey];
  const isEmpty = !keys || (Array.isArray(keys) && keys.length === 0);

  const lacksKeys = isEmpty && enableForIndexKeys.length === 0 && !disableForIndexKeys.some(isSet);
  return lacksKeys || (isSet(indexKey) && enableForIndexKeys.some(isSet));
};

/** Whether the keys of an index can't be combined. */
export const checkIndexesByKey = (
  keys: unknown,
  { maxLength = Infinity }: DescriptorValidation & { readonly maxLength?: number },
): boolean => {
  if (!Array.isArray(keys)) return false;
  const types = keys.map((key: unknown) => (isRecord(key) ? key['type'] : undefined));

  const isHashedWithOthers = types.includes('hashed') && types.length > 1;
  const haystacks = types.filter((type) => type === 'geoHaystack').length;
  const isHaystackAlone = haystacks > 0 && (types.length === 1 || haystacks > 1);
  return isHashedWithOthers || isHaystackAlone || types.lastIndexOf('2D') > 0 || types.length > maxLength;
};
