import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { changeFieldType } from '../convert/fieldType.ts';
import { getDefaultType, typeOf } from '../fieldTypes/fieldTypes.ts';

/** The field as one of the type that its own type names as compatible, or of the target's default type. */
export const convertType = (target: TargetConfigs, field: Field): Field => {
  const { compatibleWith = { type: getDefaultType(target) } } =
    target.fieldConfiguration.fieldTypesDescriptions?.[typeOf(field)] ?? {};
  const { type, parentType, ...data } = compatibleWith;
  const converted = { ...changeFieldType({ target, field, type }), ...data, ...(parentType && { type: parentType }) };

  return field.properties && converted.properties ? { ...converted, properties: field.properties } : converted;
};
