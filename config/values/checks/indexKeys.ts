import { pickBy } from '../../../common/records.ts';
import { firstWithHashedAmongOthers, toVersionNumber } from '../../levels/mongoDb/versions.ts';
import type { DescriptorValidation } from '../../descriptors/propertyDescriptor.ts';
import { isBlank, isRecord } from '../../../model/objects.ts';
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

/** What decides whether a server accepts an index of MongoDB. */
export interface IndexShape {
  /** The kind of each key, as a model or a script names it: "hashed", "2D". */
  readonly kinds: readonly unknown[];
  /** Old servers take no other keys beside a hashed one. */
  readonly isHashedAlone?: boolean;
  readonly isWildcard: boolean;
  readonly isUnique: boolean;
  readonly isSparse: boolean;
  readonly isPartial: boolean;
  readonly expires: boolean;
}

/** Why a server refuses an index, by the property that says so. The pane, scripts and their validation all ask this. */
export const findIndexFaults = ({
  kinds,
  isHashedAlone = false,
  isWildcard,
  isUnique,
  isSparse,
  isPartial,
  expires,
}: IndexShape): Readonly<Partial<Record<string, string>>> => {
  const names = kinds.map((kind) => String(kind).toLowerCase());
  const count = (wanted: string): number => names.filter((name) => name === wanted).length;
  const isHaystackAlone = count('geohaystack') > 0 && (names.length === 1 || count('geohaystack') > 1);

  return pickBy(
    {
      key:
        (count('hashed') > (isHashedAlone && names.length > 1 ? 0 : 1) &&
          'Currently only single hashed index supported') ||
        (isHaystackAlone && 'No non-geo fields specified') ||
        (names.lastIndexOf('2d') > 0 && 'A 2D field must be the first of its index'),
      unique:
        isUnique &&
        ((count('hashed') > 0 && 'Currently hashed indexes cannot guarantee uniqueness') ||
          (isWildcard && "A wildcard index can't be unique")),
      sparse: isSparse && isPartial && "A partial index can't be sparse",
      expireAfterSeconds:
        expires && (isWildcard || names.length > 1) && 'Only an index of one field can expire documents',
    },
    Boolean,
  ) as Readonly<Partial<Record<string, string>>>;
};

/** The faults of an index in a model for this version. Other records with such properties have none. */
export const findFaultsOfRow = (index: PropertyRecord, dbVersion: unknown): ReturnType<typeof findIndexFaults> => {
  const { key } = index;
  if (!Array.isArray(key)) return {};

  const types = key.map((part: unknown) => (isRecord(part) ? part['type'] : undefined));
  return findIndexFaults({
    // The first key becomes the hashed one if only the check box says so.
    kinds: index['hashed'] === true && !types.includes('hashed') ? ['hashed', ...types.slice(1)] : types,
    isHashedAlone: typeof dbVersion === 'string' && toVersionNumber(dbVersion) < firstWithHashedAmongOthers,
    isWildcard: index['wildcard'] === true,
    isUnique: index['unique'] === true,
    isSparse: index['sparse'] === true,
    isPartial: !isBlank(index['partialFilterExpression']),
    expires: !isBlank(index['expireAfterSeconds']),
  });
};
