import { checkFeature, checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import { findTypeName } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getItemByPath } from '../navigation.ts';
import { type FieldPlace, getChildFieldTypeChecker, type TypeChecker } from './nesting.ts';

export interface TypeOption {
  readonly name: string;
  readonly value: string;
  readonly isDisabled: boolean;
  readonly disabledTooltip?: string | undefined;
  /** The heading above the type, where a target groups its types. */
  readonly group?: string;
}

/** The types that are offered for the field at a path. Types that don't fit there are disabled. */
export const getTypeList = (place: FieldPlace): readonly TypeOption[] => {
  const { fieldConfiguration } = place.target;
  const checkers = [getChildFieldTypeChecker(place), getFieldTypeCheckerByEncryption(place), getKeyTypeChecker(place)];
  let group: string | undefined;
  const options: TypeOption[] = [];
  for (const [type, content] of Object.entries<unknown>(fieldConfiguration.options)) {
    if (type.startsWith('___')) group = typeof content === 'string' ? content : '';
    else {
      options.push({
        name: getTypeName(place.target, type),
        value: type,
        isDisabled: !checkers.every((isAllowed) => isAllowed(type)),
        disabledTooltip: fieldConfiguration.disabledTooltips?.[type],
        ...(group !== undefined && { group }),
      });
    }
  }

  return checkFeature(place.target, 'hideDisabledAttributeTypes')
    ? options.filter(({ isDisabled }) => !isDisabled)
    : options;
};

export const getTypeName = (target: TargetConfigs, type: string): string => findTypeName(target, type) ?? type;

/** An encrypted field can only get types that can be encrypted, too. */
const getFieldTypeCheckerByEncryption = ({ target, model, path }: FieldPlace): TypeChecker => {
  if (getItemByPath(model, path)?.encrypt !== true) return () => true;

  const { structure } = target.fieldConfiguration;
  return (type) => structure[type]?.some(({ fieldKeyword }) => fieldKeyword === 'encrypt') ?? false;
};

/** In some databases, keys that distribute the data can only have a few types. */
const getKeyTypeChecker = ({ target, model, path }: FieldPlace): TypeChecker => {
  const field = getItemByPath(model, path);
  const types = checkStrictlyFeatureByPath(target, 'partitionKeys.availableDataTypes');
  const isKey = Boolean(field?.partitionKey || field?.compositePartitionKey);

  return (type) => !isKey || !Array.isArray(types) || types.includes(type);
};
