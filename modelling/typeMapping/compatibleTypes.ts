import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { eachEntity } from '../../model/modelWalk.ts';
import { changeFieldType } from '../convert/fieldType.ts';
import { getDefaultType, typeOf } from '../fieldTypes/fieldTypes.ts';
import { isJsonRootType } from '../fieldTypes/jsonTypes.ts';

/** The field as one of the type that its own type names as compatible, or of the target's default type. */
export const convertType = (target: TargetConfigs, field: Field): Field => {
  const { compatibleWith = { type: getDefaultType(target) } } =
    target.fieldConfiguration.fieldTypesDescriptions?.[typeOf(field)] ?? {};
  const { type, parentType, ...data } = compatibleWith;
  const converted = { ...changeFieldType({ target, field, type }), ...data, ...(parentType && { type: parentType }) };

  return field.properties && converted.properties ? { ...converted, properties: field.properties } : converted;
};

/** For databases that keep JSON in columns of text. */
export const adaptModelJsonFieldTypesToVarchar = async (
  target: TargetConfigs,
  model: Model,
): Promise<{ readonly mainModel: Model; readonly isChanged: boolean }> => {
  let isChanged = false;
  const mainModel = await eachEntity(model, {
    field: (item) => {
      if (item['childType'] !== 'json' || !isJsonRootType(target, 'json')) return item;
      isChanged = true;
      const { properties, subtype, type, dependencies, additionalProperties } = item as Field;
      return {
        ...changeFieldType({ target, field: item as Field, type: 'char' }),
        childType: 'char',
        mode: 'nvarchar',
        hasMaxLength: true,
        type,
        ...(properties && { properties }),
        ...(subtype && { subtype }),
        ...(dependencies !== undefined && { dependencies }),
        ...(additionalProperties !== undefined && { additionalProperties }),
      } as unknown as typeof item;
    },
  });

  return { mainModel, isChanged };
};
