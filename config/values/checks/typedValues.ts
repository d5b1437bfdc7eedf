import { isRecord } from '../../../model/objects.ts';
import type { PropertyRecord } from '../../descriptors/propertyValues.ts';
import { checkFeature } from '../../features/features.ts';
import { breaksExpression, isExpression } from './expressions.ts';
import { breaksFormat } from './formats.ts';
import { breaksNumberMode, checkMaximum, checkMinimum, checkMultiple, toWholeNumber } from './numbers.ts';
import { type CheckingTarget, isFilledText, isPresent, type Mark } from './propertyCheck.ts';

/** A value that a field could hold: a sample, an example, a default, a constant. */
export interface FieldValue {
  readonly target: CheckingTarget;
  readonly field: PropertyRecord;
  readonly value: unknown;
}

/** Whether the field's type and limits allow the value. */
export const checkPropertiesByType = ({ target, field, value }: FieldValue): Mark => {
  const type = String(field['type']);
  if (value === null) return !hasNull(type);

  const expressions = target.validationConfigJSON.validationRegularExpressions ?? {};
  switch (type) {
    case 'string':
      return breaksTextLimits(field, value);
    case 'numeric':
    case 'integer':
    case 'minKey':
    case 'maxKey':
      return checkNumber({ target, field, value });
    case 'binary':
      return !field['childType'] && breaksExpression(expressions[type], value);
    case 'objectId':
    case 'date':
    case 'timestamp':
      return breaksExpression(expressions[type], withoutCall(value));
    case 'regex':
      return !isExpression(value);
    case 'multiple':
      return checkByFirstType({ target, field, value });
    default:
      return false;
  }
};

/** Scripts of the shell write such a value as `ISODate("2020-01-02")`, and people copy it from there. */
const withoutCall = (value: unknown): unknown =>
  (typeof value === 'string' && /^(?:ObjectId|ISODate)\((["'])(.*)\1\)$/.exec(value.trim())?.[2]) || value;

/** One mark for each value. If the list allows no duplicates, a repeated value is wrong. */
export const checkValues = (
  { target, field, values }: Omit<FieldValue, 'value'> & { readonly values: readonly unknown[] },
  { uniqueItems = false }: { readonly uniqueItems?: boolean },
): readonly Mark[] =>
  values.map(
    (value, index) => checkPropertiesByType({ target, field, value }) || (uniqueItems && values.indexOf(value) < index),
  );

/** Whether a value isn't a number that a field of this type and mode can have. */
export const breaksNumberType = ({ target, field, value }: FieldValue): boolean => {
  const { childType, mode } = field;
  // A target may have its own names for modes.
  const modes = target.fieldConfiguration.parentChildMap.modeMap[String(childType)];
  if (breaksNumberMode(value, modes?.[String(mode)] ?? mode)) return true;
  return childType === 'integer' && toWholeNumber(String(value).trim()) === undefined;
};

/** Whether null is a value of the type, and doesn't just mean that there is none. */
export const hasNull = (type: unknown): boolean => ['any', 'multiple', 'choice', 'null'].includes(String(type));

const breaksTextLimits = ({ pattern, format, minLength, maxLength }: PropertyRecord, value: unknown): boolean => {
  const { length } = String(value);
  return (
    (isFilledText(pattern) && breaksExpression(pattern, value)) ||
    breaksFormat(format, value) ||
    (isPresent(minLength) && length < Number(minLength)) ||
    (isPresent(maxLength) && length > Number(maxLength))
  );
};

/** The message is that of the last limit which the number violates. */
const checkNumber = ({ target, field, value }: FieldValue): Mark =>
  checkMultiple({ value, limit: field['multipleOf'] }) ||
  checkMultiple({ value, limit: field['divisibleBy'] }) ||
  checkMaximum({ value, limit: field['maximum'], exclusive: field['exclusiveMaximum'] }) ||
  checkMinimum({ value, limit: field['minimum'], exclusive: field['exclusiveMinimum'] }) ||
  breaksNumberType({ target, field, value });

const checkByFirstType = ({ target, field, value }: FieldValue): Mark => {
  const { multipleTypes, ...rest } = field;
  const first: unknown = Array.isArray(multipleTypes) ? multipleTypes[0] : undefined;
  if (!isRecord(first) || !checkFeature(target, 'validateMultipleDefaultByFirstType')) return false;

  const mark = checkPropertiesByType({ target, field: { ...rest, ...first }, value });
  if (mark || value === undefined) return mark;
  if (first['type'] === 'string') return typeof value !== 'string';
  if (first['type'] === 'boolean') return !['true', 'false'].includes(String(value));
  return first['type'] === 'null' && value !== null;
};
