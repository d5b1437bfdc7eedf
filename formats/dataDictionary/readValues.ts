import { tryParseJson } from '../../common/parseJson.ts';
import { isRecord } from '../../model/objects.ts';
import type { FoundAsset } from './assets.ts';
import type { AttributeEntry } from './operatingModel.ts';

export type AssetValues = Readonly<Record<string, unknown>>;

/** The attributes of an asset as properties, by keyword. Invalid ones are left out, and reported by `onDamage`. */
export const readValues = (
  { attributes }: FoundAsset,
  entries: readonly AttributeEntry[],
  onDamage: (name: string) => void,
): AssetValues =>
  Object.fromEntries(
    entries.flatMap((entry) => {
      const text = attributes[entry.name];
      const value = text === undefined ? undefined : readValue(entry, text);
      if (value === undefined && text !== undefined && entry.kind === 'SCRIPT') onDamage(entry.name);
      return value === undefined ? [] : [[entry.propertyKeyword, value]];
    }),
  );

const readValue = ({ kind, propertyKeyword }: AttributeEntry, text: string): unknown => {
  if (kind === 'SCRIPT') {
    const value = tryParseJson(text);
    return isRecord(value) || Array.isArray(value) ? value : undefined;
  }
  if (kind === 'NUMERIC') return text.trim() && Number.isFinite(Number(text)) ? Number(text) : undefined;
  if (kind === 'MULTI_VALUE_LIST') return text.split(';');
  if (kind !== 'BOOLEAN') return text;

  const isTrue = text.toLowerCase() === 'true';
  if (!isTrue && text.toLowerCase() !== 'false') return undefined;
  // The dictionary stores the opposite: whether a column may be empty.
  return propertyKeyword === 'required' ? !isTrue : isTrue;
};
