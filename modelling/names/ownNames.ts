import { getOptionValue } from '../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isChoice, isMultipleStructureField, isSubschema } from '../fieldTypes/fieldTypes.ts';
import { getNamePropertyConfig } from '../items/newEntities.ts';

/** Whether an item has no name that could be changed: items of lists, choices, conditionals and their parts. */
export const isCalledByRole = (item: TreeItem | undefined): boolean =>
  Boolean(item?.arrayItem) ||
  isSubschema(item) ||
  isChoice(item) ||
  isMultipleStructureField(item) ||
  item?.type === 'conditional' ||
  item?.type === 'conditionalItem';

/**
 * Whether an item's name may be empty. Any other name that is cleared stays as it was, since this is mostly an
 * accident.
 */
export const canBeNameless = (category: ItemCategory, item: TreeItem | undefined): boolean =>
  category === 'decorativeSymbol' || isCalledByRole(item);

/** Removes blanks around a typed or pasted name: spreadsheets add a tab, and a blank at the end can't be seen. */
export const readTypedName = (text: string): string => text.trim();

/** The names that an entity can have, where its target has a list of them. Undefined where any name may be typed. */
export const getOfferedNames = (target: TargetConfigs, entity: object): readonly string[] | undefined => {
  const { fieldType, options = [] } = getNamePropertyConfig(target, entity) ?? {};

  return fieldType === 'select' ? options.map((option) => String(getOptionValue(option))) : undefined;
};
