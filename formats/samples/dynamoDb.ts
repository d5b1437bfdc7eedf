import { getDigits, markLongNumber, printMarkedJson } from '../../common/bson/longNumbers.ts';
import type { TreeItem } from '../../model/field.ts';
import { isRecord } from '../../model/objects.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { resolveEntity } from '../jsonSchema/findDefinition.ts';
import type { DocumentCheck } from './checkDocument.ts';
import { createFieldFinder } from './fieldsOfValues.ts';

/**
 * A document in the form of DynamoDB, with each value under the code of its type. The entity tells sets from lists, and
 * binary data from text. The type of other attributes depends on their value.
 */
export const getDefaultDynamoDbJsonData = ({
  model,
  collection,
  data,
}: DocumentCheck): Readonly<Record<string, unknown>> => {
  const root = resolveEntity(collection, model);

  const convertRecord = (record: Readonly<Record<string, unknown>>, item: TreeItem | undefined) => {
    const findField = createFieldFinder(item, { model, root });
    const entries = Object.entries(record).map(([name, value]) => [name, convert(value, findField(name))] as const);
    return Object.fromEntries(entries.filter(([, typed]) => !('NULL' in typed)));
  };

  const convert = (value: unknown, field: TreeItem | undefined): object => {
    const type = typeOf(field);
    if (value === null || value === undefined) return { NULL: true };
    if (typeof value === 'object' && field?.type === 'string') return { S: printMarkedJson(value) };
    if (isRecord(value)) return { M: convertRecord(value, field) };
    if (Array.isArray(value)) {
      const code = setCodes.get(type);
      // The database refuses an empty set.
      if (code)
        return value.length > 0
          ? { [code]: [...new Set(value.map((entry) => getDigits(entry) ?? String(entry)))] }
          : { NULL: true };
      const findField = createFieldFinder(field, { model, root });
      return { L: value.map((entry, place) => convert(entry, findField(place))) };
    }
    if (typeof value === 'boolean') return { BOOL: value };
    const digits = getDigits(value);
    if (digits !== undefined) return { N: digits };
    return { [type === 'binary' ? 'B' : typeof value === 'number' ? 'N' : 'S']: String(value) };
  };

  return isRecord(data) ? convertRecord(data, root) : {};
};

const setCodes = new Map([
  ['stringSet', 'SS'],
  ['numberSet', 'NS'],
  ['binarySet', 'BS'],
]);

/** The database stores 38 digits. */
export const toNumber = (digits: unknown): unknown => markLongNumber(digits) ?? Number(digits);

/** Converts typed values to a plain document. Values without the code of a type stay as they are. */
export const convertDynamoDbToJsonData = (typed: unknown): unknown =>
  isRecord(typed) ? Object.fromEntries(Object.entries(typed).map(([name, value]) => [name, toPlain(value)])) : typed;

const toPlain = (typed: unknown): unknown => {
  const entries = isRecord(typed) ? Object.entries(typed) : [];
  const [code, value] = entries.length === 1 ? (entries[0] ?? []) : [];
  if (code === 'NULL') return null;
  if (code === 'N') return toNumber(value);
  if (code === 'M') return convertDynamoDbToJsonData(value);
  if (code === 'NS' && Array.isArray(value)) return value.map(toNumber);
  if (code === 'L' && Array.isArray(value)) return value.map(toPlain);

  return ['S', 'B', 'BOOL', 'SS', 'BS'].includes(code ?? '') ? value : typed;
};
