/*
 * Pairs the choices for one part of a tree row with the name of the action that applies them,
 * where the keyword decides whether they come from the target's types, the offered names, a
 * property's own options or a fixed pair.
 */
import type { DescriptorOption } from '../../config/descriptors/propertyDescriptor.ts';
import { getFieldLevel, getPropertiesOfType } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getOfferedNames } from '../names/ownNames.ts';

export interface TreeDropdown {
  readonly options: readonly DescriptorOption[];
  /** Empty when there is nothing to choose. */
  readonly changeAction: string;
}

/** What a person can choose in a row of the tree diagram, and the action that applies it. */
export const getOptionsForDtdDropdown = ({
  target,
  fieldKeyword,
  fieldType,
  entityType,
}: {
  readonly target: TargetConfigs;
  readonly fieldKeyword: string;
  /**
   * Read only for mode, subtype and format.
   */
  readonly fieldType: string;
  readonly entityType?: string;
}): TreeDropdown => {
  switch (fieldKeyword) {
    case 'type':
      return getTypes(target);
    case 'name':
      return { options: getOfferedNames(target, { entityType }) ?? [], changeAction: 'changeCollectionBusinessName' };
    case 'mode':
    case 'subtype':
    case 'format': {
      // If the field's type lacks this property, or the property has no list of options, the row
      // offers the types instead. The action changes with them, so a choice then goes to
      // changeTypeOfField.
      const properties = getPropertiesOfType(target, fieldType);
      const property = properties.find((candidate) => candidate.fieldKeyword === fieldKeyword);
      return property?.options
        ? { options: property.options, changeAction: property.changeAction ?? '' }
        : getTypes(target);
    }
    case 'collectionType':
      return { options: ['object', 'array'], changeAction: 'changeTypeOfCollection' };
    default:
      return { options: [], changeAction: '' };
  }
};

const getTypes = (target: TargetConfigs): TreeDropdown => ({
  options: Object.keys(getFieldLevel(target).options),
  changeAction: 'changeTypeOfField',
});
