import { toExactNumber } from '../../common/bson/longNumbers.ts';
import type { DescriptorOption, PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { jsonTextTypeNames } from '../../config/types/jsonText/jsonTextTypes.ts';
import { hasNull } from '../../config/values/checks/typedValues.ts';
import type { Field } from '../../model/field.ts';
import { isBlank, isRecord } from '../../model/objects.ts';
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
  return isNumeric ? toNumber(text) : text;
};

const numericTypes: ReadonlySet<unknown> = new Set(['numeric', 'number', 'integer', jsonTextTypeNames.number]);

const toOneOfTypes = (text: string, values: Readonly<Record<string, unknown>>): unknown => {
  const { multipleTypes = [] } = values as Partial<Field>;
  const value = getMultipleDefaultValue({ value: text, multipleTypes, isClearedOnMismatch: false });

  return typeof value === 'number' ? toNumber(text) : value;
};

const toNumber = (text: string): string | number =>
  text.trim() === '' || !Number.isFinite(Number(text)) ? text : toExactNumber(text.trim());

export interface Limits {
  readonly min: number;
  readonly max: number;
}

/** Which numbers the property takes, when the value is none of them. */
export const findBrokenLimits = (value: unknown, descriptor: NumberRule): Limits | undefined => {
  const { fieldType, minValue, maxValue = Infinity, allowNegative } = descriptor;
  if (fieldType !== 'numeric' || isBlank(value)) return undefined;

  const min = minValue ?? (allowNegative === false ? 0 : -Infinity);
  return Number(value) < min || Number(value) > maxValue ? { min, max: maxValue } : undefined;
};

/** If such a text isn't JSON, it is left out wherever it is read later. */
export const isJsonText = ({ template, validationRules }: PropertyDescriptor): boolean =>
  template === 'textAreaJson' || validationRules?.shouldBeJson === true;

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
