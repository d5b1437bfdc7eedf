import type { PropertyRecord } from '../../descriptors/propertyValues.ts';
import type { TextKey } from '../../texts/getText.ts';
import { isPresent } from './propertyCheck.ts';

/** Why a value can't stand beside another one of the same item, in words: with both, no value would be valid. */
export const findContradiction = (keyword: string, value: unknown, data: PropertyRecord): TextKey | undefined => {
  if (keyword === 'precision' || keyword === 'scale') {
    const { precision, scale }: PropertyRecord = { ...data, [keyword]: value };
    return Number(precision) > 0 && Number(scale) > Number(precision) ? 'PROPERTIES_PANE___SCALE_ERROR' : undefined;
  }
  const [, kind, rest = ''] = /^(min|max)(imum|[A-Z]\w*)$/.exec(keyword) ?? [];
  if (!kind) return undefined;
  const other = data[`${kind === 'min' ? 'max' : 'min'}${rest}`];
  if (![value, other].every((each) => isPresent(each) && each !== null)) return undefined;
  const isReversed = kind === 'min' ? Number(value) > Number(other) : Number(value) < Number(other);
  return isReversed ? 'PROPERTIES_PANE___LIMITS_ERROR' : undefined;
};
