/*
 * Decides which marks a changed property gets, as a chain of tests in which the first decisive one
 * returns. The descriptor's own validation comes first, then the regex and format of plugins, the
 * sample name of a pattern field, contradictions with other properties, and at last the checks by
 * keyword. The order matters: a later test can rely on the value being present and on the plugin's
 * regex having matched.
 */
import type { DescriptorValidation } from '../../descriptors/propertyDescriptor.ts';
import type { PropertyRecord } from '../../descriptors/propertyValues.ts';
import { breaksExpression } from './expressions.ts';
import { findContradiction } from './contradictions.ts';
import { breaksFormat } from './formats.ts';
import { checkIndexKey } from './indexKeys.ts';
import { checkByKeyword } from './keywords.ts';
import { checkBusinessNameAgain } from './names.ts';
import { isFilledText, isPresent, type Marks, type PropertyCheck } from './propertyCheck.ts';

/**
 * Checks a value of a property. The marks are by keyword: that of the property, and those of others that depend on it,
 * as a business name depends on the technical one.
 */
export const validate = (check: PropertyCheck): Marks => {
  const { data, value } = check;
  const descriptor: PluginDescriptor = check.descriptor;
  const { fieldKeyword: keyword = '', validation, regex, propertyFormat } = descriptor;
  if (descriptor.readonly) return { [keyword]: false };

  // Runs before the test for presence, so that a required property can be marked when it is empty.
  const ownMark = validation !== undefined && breaksValidation(validation, check);
  if (!isPresent(value)) {
    // Without a technical name, the business name is held to the naming rule again, so its mark
    // has to be renewed too.
    const businessName = keyword === 'code' ? checkBusinessNameAgain({ ...check, hasTechnicalName: false }) : {};
    return { ...businessName, [keyword]: ownMark };
  }

  // A plugin's regex takes the place of the descriptor's validation for a value that is present.
  const mark = regex === undefined ? ownMark : breaksExpression(regex, value);
  if (regex !== undefined && mark) return { [keyword]: mark };
  if (propertyFormat !== undefined) return { [keyword]: breaksFormat(propertyFormat, value) };
  if (keyword === 'sampleName' && data['isPatternField']) {
    return { [keyword]: breaksExpression(String(data['name']), value) };
  }
  return findContradiction(keyword, value, data) ? { [keyword]: true } : checkByKeyword(check, mark);
};

/** Additional checks in the descriptors of plugins. */
type PluginDescriptor = PropertyCheck['descriptor'] & {
  readonly regex?: string;
  readonly propertyFormat?: string;
};

const breaksValidation = (validation: DescriptorValidation, { descriptor, data, value }: PropertyCheck): boolean =>
  descriptor.multi && Array.isArray(value)
    ? value.some((entry) => validateItem(validation, entry, data))
    : validateItem(validation, value, data);

/** Whether a value violates one of a descriptor's tests. */
const validateItem = (validation: DescriptorValidation, value: unknown, data: PropertyRecord): boolean => {
  // The defaults switch their tests off: no trimmed text is shorter than 0, and an empty list of
  // choices is skipped.
  const { minLength = 0, enum: choices = [], const: constant, regex, required, in: listKeyword, indexKey } = validation;
  const list = listKeyword === undefined ? undefined : data[listKeyword];
  return (
    (typeof value === 'string' && value.trim().length < minLength) ||
    (choices.length > 0 && !choices.includes(value)) ||
    (constant !== undefined && constant !== '' && constant !== null && constant !== value) ||
    (isFilledText(regex) && breaksExpression(regex, value)) ||
    (required === true && isMissing(value)) ||
    (Array.isArray(list) && Boolean(value) && !list.includes(value)) ||
    (indexKey !== undefined && checkIndexKey(validation, data))
  );
};

/**
 * 0 and false are values, so a required property may hold them.
 */
const isMissing = (value: unknown): boolean =>
  value === undefined || value === '' || (Array.isArray(value) && value.length === 0);
