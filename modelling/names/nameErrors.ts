/*
 * Finds the rule that a target sets for one name of an item and validates the current value
 * against it. The descriptors come from the configuration of the item's level or, for a field, of
 * its type. They are grouped by keyword, and the first one that applies to the item is handed to
 * the validator, whose mark is then reduced to a single result.
 */
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { groupByKeyword } from '../../config/descriptors/search.ts';
import {
  getContainerLevel,
  getEntityLevel,
  getPropertiesOfType,
  getViewLevel,
} from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { validate } from '../../config/values/checks/validate.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';

export type NamedCategory = Extract<ItemCategory, 'bucket' | 'collection' | 'field' | 'view'>;

interface NamedItem {
  readonly id: string;
  readonly [property: string]: unknown;
}

/** The error in one of an item's names; `false` when there is none, or the target has no rules for that name. */
export const getNameValidationError = ({
  target,
  model,
  item,
  category,
  fieldKeyword,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly item: NamedItem;
  readonly category: NamedCategory;
  readonly fieldKeyword: string;
}): boolean | string => {
  const context = { target, model };
  // Several descriptors may share a keyword under different conditions. The first whose dependency
  // holds is taken, and one without a dependency holds for any item, so their order matters.
  const descriptor = groupByKeyword(getNameDescriptors(target, category, item))
    .get(fieldKeyword)
    ?.find(({ dependency }) => !dependency || checkDependency({ condition: dependency, item, context }));
  if (!descriptor) return false;

  const mark = validate({ target, descriptor, data: item, value: item[fieldKeyword], category })[fieldKeyword] ?? false;
  // A list of marks becomes true if one of them is set, which drops the texts. A single mark is
  // passed on with its message.
  return typeof mark === 'object' ? mark.some(Boolean) : mark;
};

/** Names are always on the first tab. */
const getNameDescriptors = (
  target: TargetConfigs,
  category: NamedCategory,
  item: NamedItem,
): readonly PropertyDescriptor[] => {
  // A level without tabs gives an empty list, so its names count as having no error.
  switch (category) {
    case 'field':
      return getPropertiesOfType(target, typeOf(item));
    case 'collection':
      return getEntityLevel(target)[0]?.structure ?? [];
    case 'bucket':
      return getContainerLevel(target)[0]?.structure ?? [];
    case 'view':
      return getViewLevel(target)[0]?.structure ?? [];
  }
};
