import { getOptionValue } from '../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { isChoice, isMultipleStructureField, isSubschema } from '../fieldTypes/fieldTypes.ts';
import { getNamePropertyConfig } from '../items/newEntities.ts';

/** Items of a list, choices, conditionals and their parts have no name that a person could change. */
export const isCalledByRole = (item: TreeItem | undefined): boolean =>
  Boolean(item?.['arrayItem']) ||
  isSubschema(item) ||
  isChoice(item) ||
  isMultipleStructureField(item) ||
  item?.type === 'conditional' ||
  item?.type === 'conditionalItem';

/** The names that an entity may have, where its target offers a list. Nothing where any may be typed. */
export const getOfferedNames = (target: TargetConfigs, entity: object): readonly string[] | undefined => {
  const { fieldType, options = [] } = getNamePropertyConfig(target, entity) ?? {};

  return fieldType === 'select' ? options.map((option) => String(getOptionValue(option))) : undefined;
};
