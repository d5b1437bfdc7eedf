import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getProperty, isBlank, omit, pick } from '../../model/objects.ts';
import { typeKeys } from '../../model/propertyRoles.ts';
import { changeFieldType, keptKeys } from '../convert/fieldType.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';
import { getTypeSizes } from '../typeMapping/sizes.ts';

type Values = Readonly<Record<string, unknown>>;

/** A field's type with all that belongs to it: its length, its scale, its format. */
const pickType = (target: TargetConfigs, field: Field): Values =>
  pick(field, [...typeKeys, 'format', 'synonym', ...Object.keys(getTypeSizes(target, typeOf(field)))]);

/** Gives a field the type of another one, with all that belongs to it. It keeps whatever else both types have. */
export const takeType = (target: TargetConfigs, field: Field, other: Field): Field => {
  const type = pickType(target, other);
  if (isEqual(pickType(target, field), type)) return field;

  const retyped = typeOf(field) === typeOf(other) ? field : changeFieldType({ target, field, type: typeOf(other) });
  return { ...omit(retyped, Object.keys(pickType(target, retyped))), ...type } as Field;
};

/** Whether a field has the type of a new one, and nobody has said anything of its values yet. */
export const hasUntouchedType = (field: Field, created: Field): boolean =>
  typeOf(field) === typeOf(created) &&
  Object.entries(omit(field, [...keptKeys, 'unique', 'compositeKey', ...getCompositeKeywords(field)])).every(
    ([keyword, value]) => isBlank(value) || isEqual(value, getProperty(created, keyword)),
  );
