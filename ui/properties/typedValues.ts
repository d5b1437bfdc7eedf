import { toExactNumber } from '../../common/bson/longNumbers.ts';
import type { DescriptorOption, PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { jsonTextTypeNames } from '../../config/types/jsonText/jsonTextTypes.ts';
import { hasNull } from '../../config/values/checks/typedValues.ts';
import type { Field } from '../../model/field.ts';
import { isRecord } from '../../model/objects.ts';
import { getMultipleDefaultValue } from '../../modelling/fieldTypes/multipleTypes.ts';

/** A stored value as a text input shows it. Values of any shape come from files and plugins. */
export const toText = (value: unknown): string => {
  if (value === undefined || value === '') return '';
  return typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
};

type NumberRule = Pick<
  PropertyDescriptor,
  'number' | 'multi' | 'fieldType' | 'minValue' | 'maxValue' | 'allowNegative'
>;

/** The value that a typed text stands for. What isn't a number where one belongs stays, and is marked as wrong. */
export const fromText = (text: string, descriptor: NumberRule, values: Readonly<Record<string, unknown>>): unknown => {
  const { number, multi, fieldType } = descriptor;
  // Defaults, samples and enumerations are values of the field.
  const isFieldValue = multi || fieldType === 'dynamicField';
  if (isFieldValue && text.trim() === 'null' && hasNull(values['type'])) return null;
  if (fieldType === 'dynamicField' && values['type'] === 'multiple') return toOneOfTypes(text, values);
  const isNumeric = number || fieldType === 'numeric' || (isFieldValue && numericTypes.has(values['type']));
  const value = isNumeric ? toNumber(text) : text;
  if (fieldType !== 'numeric' || text.trim() === '') return value;

  const typed = Number(text);
  const within = keepWithinLimits(typed, descriptor);
  return within === typed || Number.isNaN(typed) ? value : within;
};

const numericTypes: ReadonlySet<unknown> = new Set(['numeric', 'number', 'integer', jsonTextTypeNames.number]);

const toOneOfTypes = (text: string, values: Readonly<Record<string, unknown>>): unknown => {
  const { multipleTypes = [] } = values as Partial<Field>;
  const value = getMultipleDefaultValue({ value: text, multipleTypes, isClearedOnMismatch: false });

  return typeof value === 'number' ? toNumber(text) : value;
};

const toNumber = (text: string): string | number =>
  text.trim() === '' || !Number.isFinite(Number(text)) ? text : toExactNumber(text.trim());

const keepWithinLimits = (value: number, { minValue, maxValue = Infinity, allowNegative }: NumberRule): number =>
  Math.min(maxValue, Math.max(minValue ?? (allowNegative === false ? 0 : -Infinity), value));

export interface Choice {
  readonly name: string;
  readonly value: unknown;
}

export const toChoice = (option: DescriptorOption): Choice =>
  isRecord(option) ? (option as Choice) : { name: String(option), value: option };

/** The choices of a select, with the present value among them even when the target doesn't offer it any more. */
export const getChoices = (
  { options = [], withEmptyOption }: PropertyDescriptor,
  value: unknown,
): readonly Choice[] => {
  const offered = options.map(toChoice);
  const isOffered = (wanted: unknown) => offered.some((choice) => choice.value === wanted);
  const isEmpty = value === undefined || value === '';

  return [
    ...((withEmptyOption || isEmpty) && !isOffered('') ? [{ name: '', value: '' }] : []),
    ...offered,
    ...(isEmpty || isOffered(value) ? [] : [{ name: toText(value), value }]),
  ];
};
