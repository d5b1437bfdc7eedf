import { markLongNumber } from '../../common/bson/longNumbers.ts';
import type { TreeItem } from '../../model/field.ts';
import { isRecord, omit } from '../../model/objects.ts';

/** The item without values that are marked as invalid. A wrong name stays, since the item needs one. */
export const deleteWrongValues = <Item extends TreeItem>(item: Item): Item => {
  const { error } = item;
  if (!isRecord(error)) return item;

  const { enums, enum: isEnumWrong, ...marks } = error;
  const wrong = Object.keys(marks).filter((keyword) => marks[keyword] && !lasting.has(keyword));
  const valid = omit(item, ['error', ...wrong, ...(item.type === 'boolean' && 'enum' in error ? ['enum'] : [])]);
  const entries = valid.enum;
  if (!isEnumWrong || !Array.isArray(entries)) return valid;

  return { ...valid, enum: entries.filter((_entry, place) => !(Array.isArray(enums) && enums[place])) };
};

const lasting: ReadonlySet<string> = new Set(['name', 'code', 'sampleName', 'id', 'type', 'childType', 'properties']);

/** The number that a property holds, also as text. */
export const toNumber = (value: unknown): number | undefined =>
  value !== null && String(value).trim() !== '' && Number.isFinite(Number(value)) && typeof value !== 'boolean'
    ? Number(value)
    : undefined;

/** The number with all of its digits, as schemas, documents and scripts have it. */
export const toFullNumber = (value: unknown): unknown => markLongNumber(value) ?? toNumber(value);

/** The properties pane uses -1 in a count for "none". */
export const toCount = (value: unknown): number | undefined => {
  const count = toNumber(value);

  return count !== undefined && Number.isInteger(count) && count >= 0 ? count : undefined;
};
