import { memoize } from '../../common/memoize.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';

type Descriptors = ReadonlyMap<string, PropertyDescriptor>;

/** What is compared of items of a category, by keyword: only what the target describes. */
export const getComparedProperties = (target: TargetConfigs, category: ItemCategory): Descriptors => {
  const lists = getLists(target);
  const known = lists.get(category) ?? collect(target, category);
  lists.set(category, known);
  return known;
};

const getLists = memoize((_target: TargetConfigs) => new Map<ItemCategory, Descriptors>());

/** Fields may change their type, so those of all types count. */
const collect = (target: TargetConfigs, category: ItemCategory): Descriptors => {
  const types = category === 'field' ? Object.keys(target.fieldConfiguration.structure) : [''];
  const descriptors = types.flatMap((type) =>
    getConfigStructureByItemAndCategory({ target, category, item: { type } }),
  );
  const byKeyword = new Map<string, PropertyDescriptor>();
  for (const descriptor of descriptors) {
    const { fieldKeyword } = descriptor;
    if (fieldKeyword && !keptInOtherPlaces.has(fieldKeyword) && !byKeyword.has(fieldKeyword))
      byKeyword.set(fieldKeyword, descriptor);
  }
  return byKeyword;
};

/** Rows of their own show these. */
const keptInOtherPlaces: ReadonlySet<string> = new Set(['properties', 'definitions', 'collectionIds', 'relationships']);
