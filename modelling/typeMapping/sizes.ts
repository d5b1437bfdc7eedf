import { memoize } from '../../common/memoize.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { omit, ownValue, pick, textOf } from '../../model/objects.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { getFieldByType } from '../items/newFields.ts';

type Values = Readonly<Record<string, unknown>>;
type TypeNames = Pick<Field, 'type' | 'childType' | 'mode'>;

/**
 * Adapts the size of a field that will get the type of `created` to the properties of that type, so that its values
 * still fit.
 */
export const withSizesFor = (target: TargetConfigs, created: TypeNames, given: Field): Field => {
  const implied = getImpliedValues(given.mode || typeOf(given), created);
  const ownLength = given.length || (given.hasMaxLength ? undefined : given.maxLength);
  const field = { ...omit(implied, ownLength ? ['hasMaxLength'] : []), ...given, ...pick(implied, ['format']) };
  const length = field.hasMaxLength ? undefined : ownLength || implied['length'];
  // Bytes are written with more characters than there are bytes, so their length can't be used for a text.
  if (typeof length !== 'number' || given.type === 'binary') return field;

  const descriptors = getConfigStructureByItemAndCategory({ target, item: created, category: 'field' });
  const find = (keyword: string) => descriptors.find(({ fieldKeyword }) => fieldKeyword === keyword);
  if (!find('length')) return { maxLength: length, ...field };
  if (length > (find('length')?.maxValue ?? length) && find('hasMaxLength')) {
    return { ...omit(field, ['length']), hasMaxLength: true };
  }
  return find('maxLength') ? field : { ...field, length };
};

/**
 * The properties that the target counts as part of a type, as in `VARCHAR(20)` or `DECIMAL(10,2)`, with the values of a
 * new field.
 */
export const getTypeSizes = (target: TargetConfigs, type: string): Values => {
  const known = sizesByType(target);
  const sizes = known.get(type) ?? findSizes(target, type);
  known.set(type, sizes);
  return sizes;
};

const sizesByType = memoize((_target: TargetConfigs) => new Map<string, Values>());

const findSizes = (target: TargetConfigs, type: string): Values => {
  const descriptors = ownValue(target.fieldConfiguration.structure, type) ?? [];
  const keywords = descriptors.flatMap(({ fieldKeyword, typeDecorator, isTypeSize }) =>
    fieldKeyword && (typeDecorator || isTypeSize) ? fieldKeyword : [],
  );
  if (keywords.length === 0) return {};
  const created: Values = getFieldByType({ target, type });
  return Object.fromEntries(keywords.map((keyword) => [keyword, created[keyword]]));
};

/** The size that the name of a type implies. A type that replaces it must state the size. */
export const getImpliedValues = (name: string, { type, childType, mode }: Partial<TypeNames> = {}): Values => {
  const saysItself = [type, childType, mode].some((own) => ownValue(impliedByName, textOf(own) ?? ''));
  return (saysItself ? undefined : ownValue(impliedByName, name)) ?? {};
};

const uuid = { length: 36, format: 'uuid' };
const unlimited = { hasMaxLength: true };

const impliedByName: Readonly<Record<string, Values>> = {
  money: { precision: 19, scale: 4 },
  smallmoney: { precision: 10, scale: 4 },
  // UUIDs are used in keys, which can't be texts without a limit.
  uuid,
  uniqueidentifier: uuid,
  hierarchyid: { length: 892 },
  blob: unlimited,
  longblob: unlimited,
  clob: unlimited,
  ntext: unlimited,
  xml: unlimited,
  geometry: unlimited,
  geography: unlimited,
  // Where there are no documents, their JSON is a text.
  document: unlimited,
  object: unlimited,
  array: unlimited,
  json: unlimited,
};
