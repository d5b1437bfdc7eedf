import { isRecord } from '../../model/objects.ts';

export const findFaults = (value: unknown, shape: Shape, place: string): readonly string[] => {
  if (!isRecord(value)) return [`${place} must be an object.`];

  return Object.entries(shape).flatMap(([kind, keys]) =>
    keys
      .filter((key) => value[key] !== undefined && !kinds[kind as Kind](value[key]))
      .map((key) => `${place}: "${key}" must be ${kind}.`),
  );
};

export const kinds = {
  'a text': (value: unknown) => typeof value === 'string',
  'a list': (value: unknown) => Array.isArray(value) && !value.includes(null),
  'a list of objects': (value: unknown) => Array.isArray(value) && value.every(isRecord),
  'an object': isRecord,
  'an object of objects': (value: unknown) => isRecord(value) && Object.values(value).every(isRecord),
  'an object or a list of them': (value: unknown) => [value].flat().every(isRecord),
  'a text, or an object with a "key"': (value: unknown) =>
    typeof value === 'string' || (isRecord(value) && typeof value['key'] === 'string'),
  'a condition': (value: unknown): boolean => isCondition(value),
};

type Kind = keyof typeof kinds;
export type Shape = Readonly<Partial<Record<Kind, readonly string[]>>>;

/** Whatever else stands there would fail when an item is asked. */
const isCondition = (value: unknown): boolean => {
  if (Array.isArray(value)) return value.every(isCondition);
  if (!isRecord(value)) return false;
  if ('env' in value) return true;
  if ('jsonSchemaSpec' in value) return Array.isArray(value['jsonSchemaSpec']);
  return 'values' in value && 'type' in value ? isCondition(value['values']) : typeof value['key'] === 'string';
};
