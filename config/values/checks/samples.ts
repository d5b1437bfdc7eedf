import { parseJsonText } from '../../../common/parseJson.ts';
import { checkDependency } from '../../descriptors/checkDependency.ts';
import { isRecord } from '../../../model/objects.ts';
import type { PropertyRecord } from '../../descriptors/propertyValues.ts';
import { breaksExpression } from './expressions.ts';
import { checkMaximum, checkMinimum } from './numbers.ts';
import { isPresent, type Mark } from './propertyCheck.ts';
import { checkPropertiesByType, type FieldValue } from './typedValues.ts';

/** Whether a sample or a default suits its field. A target's rule for such fields counts more than the field's type. */
export const validateSample = ({ target, field, value }: FieldValue): Mark => {
  const rule = target.samplesConfig?.find(({ dependency }) => checkDependency({ condition: dependency, item: field }));
  const { dependency: _condition, ...constraints } = rule ?? { dependency: [] };
  if (Object.keys(constraints).length > 0) return checkConstraints(resolveConstraints(constraints, field), value);

  const plainValue = removeQuotes(value);
  return plainValue !== null && checkPropertiesByType({ target, field, value: plainValue });
};

/**
 * A valid form of the value, or nothing, since the target would mark an invalid one as wrong. A date or time may be
 * valid in another form.
 */
export const findValidForm = ({ target, field, value }: FieldValue): unknown => {
  const [, day, time] = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d:\d\d))?/.exec(String(value)) ?? [];
  const forms = day ? [value, ...(time ? [`${day} ${time}`] : []), day, `${day}T${time ?? '00:00:00'}Z`] : [value];

  return forms.find((form) => !validateSample({ target, field, value: form }));
};

/** A limit may be a property of the field instead of a value: `{ "property": "length" }`. */
const resolveConstraints = (constraints: PropertyRecord, field: PropertyRecord): PropertyRecord =>
  Object.fromEntries(
    Object.entries(constraints).map(([name, constraint]) => [
      name,
      isRecord(constraint) && typeof constraint['property'] === 'string' ? field[constraint['property']] : constraint,
    ]),
  );

const checkConstraints = (
  { validateAs, pattern, minLength, maxLength, minimum, maximum }: PropertyRecord,
  value: unknown,
): Mark => {
  const { length } = String(value);
  return (
    (typeof validateAs === 'string' && !isOfKind(validateAs, value)) ||
    (typeof pattern === 'string' && breaksExpression(pattern, value)) ||
    (isPresent(minLength) && length < Number(minLength)) ||
    (isPresent(maxLength) && length > Number(maxLength)) ||
    checkMinimum({ value, limit: minimum }) ||
    checkMaximum({ value, limit: maximum })
  );
};

/** A typed value is text, so it has every kind that it can be converted to. */
const isOfKind = (kind: string, value: unknown): boolean => {
  if (kind === 'number') return String(value).trim() !== '' && !Number.isNaN(Number(value));
  if (kind === 'boolean') return ['true', 'false'].includes(String(value));
  if (kind === 'array') return Array.isArray(parseJsonText(value));
  if (kind === 'object') return isRecord(parseJsonText(value));
  return true;
};

const removeQuotes = (value: unknown): unknown =>
  typeof value === 'string' && /^(["'])[^]*\1$/.test(value) && value.length > 1 ? value.slice(1, -1) : value;
