import { getOptionValue } from '../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isChoice, isMultipleStructureField, isSubschema } from '../fieldTypes/fieldTypes.ts';
import { getNamePropertyConfig } from '../items/newEntities.ts';

/** Items of a list, choices, conditionals and their parts have no name that a person could change. */
export const isCalledByRole = (item: TreeItem | undefined): boolean =>
  Boolean(item?.arrayItem) ||
  isSubschema(item) ||
  isChoice(item) ||
  isMultipleStructureField(item) ||
  item?.type === 'conditional' ||
  item?.type === 'conditionalItem';

/** Names don't vanish by accident: left empty, they stay as they were. Only notes and the like may do without one. */
export const canBeNameless = (category: ItemCategory, item: TreeItem | undefined): boolean =>
  category === 'decorativeSymbol' || isCalledByRole(item);

/** As a person means it who types or pastes it: a spreadsheet adds a tab, and nobody sees a blank at the end. */
export const readTypedName = (text: string): string => text.trim();

/** The names that an entity may have, where its target offers a list. Nothing where any may be typed. */
export const getOfferedNames = (target: TargetConfigs, entity: object): readonly string[] | undefined => {
  const { fieldType, options = [] } = getNamePropertyConfig(target, entity) ?? {};

  return fieldType === 'select' ? options.map((option) => String(getOptionValue(option))) : undefined;
};
