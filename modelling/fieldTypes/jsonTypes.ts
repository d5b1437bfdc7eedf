import { getDigits } from '../../common/bson/longNumbers.ts';
import { jsonTextTypeNames } from '../../config/types/jsonText/jsonTextTypes.ts';
import { isRecord } from '../../model/objects.ts';
import type { FieldTypes } from './fieldTypes.ts';

/** The types of values in JSON. */
export type JsonKind = keyof typeof jsonTextTypeNames;

/** Whether fields of the type are inside of a JSON text. Targets with such types store the whole text in one field. */
export const isJsonType = ({ fieldConfiguration }: FieldTypes, type: string): boolean =>
  fieldConfiguration.parentChildMap.jsonTypes.types.includes(type);

/** Whether a field of the type can hold a JSON text. */
export const isJsonRootType = ({ fieldConfiguration }: FieldTypes, type: string): boolean =>
  fieldConfiguration.parentChildMap.jsonTypes.jsonRootTypes.includes(type);

/** The name of a type in JSON Schema: "object" for "jsonObject". Other types than those of JSON texts stay. */
export const getJsonTypeName = (target: FieldTypes, type: string): string => {
  const { nameMap } = target.fieldConfiguration.parentChildMap.jsonTypes;
  if (Object.hasOwn(nameMap, type)) return nameMap[type] ?? type;

  return isJsonType(target, type) ? (kindsByJsonType.get(type) ?? type) : type;
};

/** The target's type for a value of this kind inside of a JSON text. */
export const findJsonType = (target: FieldTypes, kind: JsonKind): string | undefined =>
  target.fieldConfiguration.parentChildMap.jsonTypes.types.find((type) => getJsonTypeName(target, type) === kind);

/** Whether values of the type contain others. */
export const isStructuralJson = (target: FieldTypes, type: string): boolean =>
  isJsonType(target, type) && ['object', 'array'].includes(getJsonTypeName(target, type));

export const kindsByJsonType: ReadonlyMap<string, string> = new Map(
  Object.entries(jsonTextTypeNames).map(([kind, type]) => [type, kind]),
);

/** JSON Schema's name for the type of a value. */
export const getKindOfValue = (value: unknown): string => {
  if (value === null) return 'null';

  return Array.isArray(value) ? 'array' : isRecord(value) ? 'object' : getDigits(value) ? 'number' : typeof value;
};
