import { memoize } from '../../common/memoize.ts';
import { mapList } from '../../model/lists.ts';
import { isRecord, setByKeys } from '../../model/objects.ts';
import type { LevelConfig } from './levelConfig.ts';
import type { DescriptorOption, PropertyDescriptor } from './propertyDescriptor.ts';

/** All descriptors of a level that pass the test, including nested ones. */
export const findProperties = (
  level: LevelConfig,
  matches: (descriptor: PropertyDescriptor) => boolean,
): readonly PropertyDescriptor[] => level.flatMap(({ structure }) => withNested(structure)).filter(matches);

/** With the properties of lists and blocks. */
export const withNested = (descriptors: readonly PropertyDescriptor[]): readonly PropertyDescriptor[] =>
  descriptors.flatMap((descriptor) => [descriptor, ...withNested(descriptor.structure ?? [])]);

/** The first descriptor of a property on any of the level's tabs. */
export const getConfigByKeyword = (level: LevelConfig, keyword: string): PropertyDescriptor | undefined =>
  level.flatMap(({ structure }) => structure).find(({ fieldKeyword }) => fieldKeyword === keyword);

/** Several descriptors may have the same keyword, each for items of another kind. */
export const groupByKeyword = memoize((descriptors: readonly PropertyDescriptor[]) =>
  Map.groupBy(descriptors, ({ fieldKeyword }) => fieldKeyword),
);

/** The value that a model stores for a choice. */
export const getOptionValue = (option: DescriptorOption): unknown =>
  typeof option === 'object' ? option.value : option;

/** All values that can be chosen for a property. */
export const listOptionValues = (descriptor: Pick<PropertyDescriptor, 'options'> | undefined): readonly string[] =>
  (descriptor?.options ?? []).map((option) => String(getOptionValue(option))).filter(Boolean);

/** The keywords on the way from an item into its groups and blocks. */
export type StructurePath = readonly string[];

export const getPropertyConfig = (
  descriptors: readonly PropertyDescriptor[],
  [keyword, ...rest]: StructurePath,
): PropertyDescriptor | undefined => {
  const found = descriptors.find(({ fieldKeyword }) => fieldKeyword === keyword);
  return rest.length === 0 ? found : getPropertyConfig(found?.structure ?? [], rest);
};

export const getCompositeKeyPaths = (descriptors: readonly PropertyDescriptor[]): readonly StructurePath[] =>
  findStructurePaths(descriptors, ({ isCompositeKey }) => isCompositeKey === true);

export const getStructurePathsByFieldType = (
  descriptors: readonly PropertyDescriptor[],
  fieldTypes: readonly string[],
): readonly StructurePath[] => findStructurePaths(descriptors, ({ fieldType }) => fieldTypes.includes(fieldType));

const findStructurePaths = (
  descriptors: readonly PropertyDescriptor[],
  matches: (descriptor: PropertyDescriptor) => boolean,
): readonly StructurePath[] =>
  descriptors.flatMap((descriptor) => {
    const { fieldKeyword, structure = [] } = descriptor;
    if (fieldKeyword === undefined) return [];
    const nested = findStructurePaths(structure, matches).map((path) => [fieldKeyword, ...path]);
    return matches(descriptor) ? [[fieldKeyword], ...nested] : nested;
  });

/** Replaces every value at a path, in each row of the groups on the way. An item without any is returned as it is. */
export const mapPropertyByStructurePaths = <Item extends object>(
  item: Item,
  path: StructurePath,
  change: ValueChange,
): Item => mapValueAtPath(item, path, change) as Item;

/** @param holder the item or the row that has the value */
type ValueChange = (value: unknown, holder: unknown) => unknown;

const mapValueAtPath = (value: unknown, path: StructurePath, change: ValueChange, holder?: unknown): unknown => {
  const [keyword, ...rest] = path;
  if (keyword === undefined) return change(value, holder);
  if (Array.isArray(value)) return mapList(value, (row) => mapValueAtPath(row, path, change));
  if (!isRecord(value) || !Object.hasOwn(value, keyword)) return value;
  return setByKeys(value, [keyword], mapValueAtPath(value[keyword], rest, change, value));
};
