import type { DdlProperties } from '../parsedDdl.ts';
import { memoize } from '../../../common/memoize.ts';
import { getChildPropertiesDefaultValues } from '../../../config/descriptors/childDefaults.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { getOptionValue, groupByKeyword } from '../../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { isList } from '../../../model/lists.ts';
import { isBlank, isRecord } from '../../../model/objects.ts';
import { getPropertyKeyDefaultData } from '../../../modelling/entities/indexes.ts';
import { isSameName } from '../commands/namedObjects.ts';

export type Descriptors = readonly PropertyDescriptor[];
export type FindFieldId = (name: string) => Id | undefined;

/**
 * The values of a script's object that the target has properties for, in the form of those properties: rows with ids,
 * keys with ids of fields, options with the target's spelling.
 */
export const fitValues = (
  values: DdlProperties,
  descriptors: Descriptors,
  findFieldId?: FindFieldId,
): DdlProperties => {
  const declared = groupByKeyword(descriptors);
  const fitted: Record<string, unknown> = {};
  for (const keyword of Object.keys(values)) {
    const value = values[keyword];
    const own = declared.get(keyword) ?? (keyword === 'description' ? declared.get('comments') : undefined);
    const descriptor = own && withAllOptions(own);
    if (!descriptor?.fieldKeyword || value === null || isBlank(value)) continue;
    const result = fitValue(value, descriptor, findFieldId);
    if (result !== undefined) fitted[descriptor.fieldKeyword] = result;
  }
  return fitted;
};

export const getDescriptors = (
  target: TargetConfigs,
  category: 'model' | 'bucket' | 'collection' | 'view',
): Descriptors => getConfigStructureByItemAndCategory({ target, item: {}, category });

export const getFieldDescriptors = (target: TargetConfigs, item: { readonly type: string }): Descriptors =>
  getConfigStructureByItemAndCategory({ target, item, category: 'field' });

export const declares = (descriptors: Descriptors, keyword: string): boolean =>
  groupByKeyword(descriptors).has(keyword);

/** Targets use different keywords for the same list. Finds the first that this one has. */
export const findGroup = (descriptors: Descriptors, keywords: readonly string[]): string | undefined =>
  keywords.find((keyword) => groupByKeyword(descriptors).get(keyword)?.[0]?.structure);

/** The first descriptor of each keyword, with the options of all others of that keyword. */
const withAllOptions = memoize(
  (own: Descriptors) => own[0] && { ...own[0], options: own.flatMap(({ options = [] }) => options) },
);

const fitValue = (value: unknown, descriptor: PropertyDescriptor, findFieldId?: FindFieldId): unknown => {
  const { fieldType, structure, isCompositeKey } = descriptor;
  if (structure) {
    const rows = [value].flat().map((row) => fitRow(row, structure, findFieldId));
    return fieldType === 'group' ? rows : rows[0];
  }
  // The fields of a container's keys are in its entities, which may not exist yet.
  if (fieldType === 'bucketTagInput') return value;
  if (isCompositeKey || keyLists.has(fieldType)) {
    return [value].flat().flatMap((part) => fitKeyPart(part, descriptor, findFieldId) ?? []);
  }
  // Oracle's NOCYCLE is a word, too.
  if (fieldType === 'checkbox') return Boolean(value) && !/^no/i.test(String(value));
  if (fieldType === 'select') return findOption(value, descriptor);
  if (fieldType !== 'text' && fieldType !== 'details' && fieldType !== 'numeric') return value;
  if (typeof value !== 'object' || descriptor.multi || descriptor.valueType === 'array') return value;
  return Array.isArray(value) && !value.some(isRecord) ? value.join(', ') : undefined;
};

export const keyLists: ReadonlySet<string> = new Set(['tagInput', 'fieldList', 'primaryKeySetter']);

/** A plain value becomes a row with nothing else in it. */
export const fitRow = (row: unknown, structure: Descriptors, findFieldId?: FindFieldId): DdlProperties => ({
  ...getChildPropertiesDefaultValues({ propertyConfig: { structure } }),
  ...fitValues(isRecord(row) ? row : { [structure[0]?.fieldKeyword ?? '']: row }, structure, findFieldId),
  id: getNewGuid(),
});

/** A column of another table can't be found yet, so such a part stays as it is for `linkNamedTables`. */
export const fitKeyPart = (
  part: unknown,
  { types }: PropertyDescriptor,
  findFieldId?: FindFieldId,
): DdlProperties | undefined => {
  const { name, keyId: givenId, ...details }: DdlProperties = isRecord(part) ? part : { name: part };
  const keyId = [name, givenId].flatMap((each) => (each === undefined ? [] : (findFieldId?.(String(each)) ?? [])))[0];
  if (!keyId) return findFieldId && details['entityName'] ? { name, ...details } : undefined;

  const preset = getPropertyKeyDefaultData(keyId, types);
  if (!isList(types)) {
    return {
      ...preset,
      ...Object.fromEntries(Object.entries(details).filter(([key, value]) => value && types?.[key])),
    };
  }
  const isOffered = types.some((type: unknown) => (isRecord(type) ? type['name'] : type) === details['type']);
  return isOffered ? { ...preset, type: details['type'] } : preset;
};

const findOption = (value: unknown, { options = [], typeable }: PropertyDescriptor): unknown => {
  const offered = options.map(getOptionValue);
  const found = offered.find((option) => isSameName(String(option), String(value)));
  return found ?? (offered.length === 0 || typeable ? value : undefined);
};
