import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { isCode } from '../../../config/levels/textProperties.ts';
import { getProperty, isRecord } from '../../../model/objects.ts';

interface Texts {
  /** Whether queries, expressions and the like count, too. */
  readonly hasCode: boolean;
}

/** Whether a text that the properties pane shows for a value passes the test, also one in a list or a block. */
export const hasText = (
  descriptor: PropertyDescriptor,
  value: unknown,
  { passes, hasCode }: Texts & { readonly passes: (text: string) => boolean },
): boolean => {
  const { fieldType, options = [], structure, hidden } = descriptor;
  if (hidden || value === undefined || (!hasCode && isCode(descriptor))) return false;
  if (Array.isArray(value)) return value.some((entry) => hasText(descriptor, entry, { passes, hasCode }));
  if (isRecord(value))
    return (structure ?? []).some((each) =>
      hasText(each, getProperty(value, each.fieldKeyword ?? ''), { passes, hasCode }),
    );
  if (typeof value !== 'string' && typeof value !== 'number') return false;
  if (writtenTypes.has(fieldType)) return passes(String(value));
  if (fieldType !== 'select') return false;
  const chosen = options.find((option) => typeof option === 'object' && option.value === value);
  return passes(typeof chosen === 'object' ? chosen.name : String(value));
};

/** The value with other texts. What is chosen stays, and so does a number that would become something else. */
export const changeTexts = (
  descriptor: PropertyDescriptor,
  value: unknown,
  { change, hasCode }: Texts & { readonly change: (text: string) => string },
): unknown => {
  const { fieldType, structure, hidden, disabled, readonly } = descriptor;
  if (hidden || disabled || readonly || (!hasCode && isCode(descriptor))) return value;
  if (Array.isArray(value)) return value.map((entry) => changeTexts(descriptor, entry, { change, hasCode }));
  if (isRecord(value)) {
    const changed = (structure ?? []).flatMap((each) => {
      const { fieldKeyword = '' } = each;
      return fieldKeyword in value
        ? [[fieldKeyword, changeTexts(each, value[fieldKeyword], { change, hasCode })] as const]
        : [];
    });
    return { ...value, ...Object.fromEntries(changed) };
  }
  if (!writtenTypes.has(fieldType) || (typeof value !== 'string' && typeof value !== 'number')) return value;
  const text = change(String(value));
  if (typeof value === 'string') return text;
  return text.trim() === '' || Number.isNaN(Number(text)) ? value : Number(text);
};

/** What people write. All else holds ids, or what they have chosen. */
const writtenTypes: ReadonlySet<string> = new Set([
  'text',
  'details',
  'numeric',
  'editableLink',
  'coupled',
  'dynamicField',
]);
