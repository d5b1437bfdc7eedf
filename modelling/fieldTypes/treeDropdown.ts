import type { DescriptorOption } from '../../config/descriptors/propertyDescriptor.ts';
import { getFieldLevel, getPropertiesOfType } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getNamePropertyConfig } from '../items/newEntities.ts';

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
  readonly fieldType: string;
  readonly entityType?: string;
}): TreeDropdown => {
  switch (fieldKeyword) {
    case 'type':
      return getTypes(target);
    case 'name': {
      const { options = [] } = getNamePropertyConfig(target, { entityType }) ?? {};
      return { options: options.map(toValue), changeAction: 'changeCollectionBusinessName' };
    }
    case 'mode':
    case 'subtype':
    case 'format': {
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

const toValue = (option: DescriptorOption): DescriptorOption =>
  typeof option === 'object' && (typeof option.value === 'string' || typeof option.value === 'number')
    ? option.value
    : option;
