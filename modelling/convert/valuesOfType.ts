import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getProperty, withChanges } from '../../model/objects.ts';
import { getParentType } from '../fieldTypes/fieldTypes.ts';
import { hasDefaultsOfColumns, readTruth } from '../fieldTypes/defaultValues.ts';
import { getJsonTypeName } from '../fieldTypes/jsonTypes.ts';

/**
 * The field with its default, samples and choices as another type writes them: 1 becomes "1". What has no such form stays
 * as it is, and is marked as wrong.
 */
export const withValuesOfType = (target: TargetConfigs, field: Field, type: string): Field => {
  const convert = converters[getJsonTypeName(target, getParentType(target, type))];
  if (!convert) return field;

  // In SQL, types such as dates are texts here, and their defaults are expressions.
  const isExpression = convert === toText && hasDefaultsOfColumns(target);
  const keywords = isExpression ? valueKeywords.filter((keyword) => keyword !== 'default') : valueKeywords;
  const changes = keywords.flatMap((keyword) => {
    const value = getProperty(field, keyword);
    const converted = Array.isArray(value) ? value.map(convert) : convert(value);
    return value === undefined ? [] : [[keyword, converted] as const];
  });
  return withChanges<Field>(field, Object.fromEntries(changes));
};

const valueKeywords = ['default', 'sample', 'const', 'enum', 'examples'];

const toText = (value: unknown): unknown =>
  typeof value === 'number' || typeof value === 'boolean' ? String(value) : value;

const toNumber = (value: unknown): unknown => {
  if (typeof value === 'boolean') return Number(value);
  // A number with more digits than JavaScript can hold stays as it was written.
  const isWhole = typeof value === 'string' && String(Number(value)) === value.trim();
  return isWhole ? Number(value) : value;
};

const converters: Readonly<Record<string, (value: unknown) => unknown>> = {
  string: toText,
  numeric: toNumber,
  number: toNumber,
  integer: toNumber,
  // The texts "true" and "false" are how the window keeps a choice.
  boolean: (value) => (value === 'true' || value === 'false' ? value : (readTruth(value) ?? value)),
};
