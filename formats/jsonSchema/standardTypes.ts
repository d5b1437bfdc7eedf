/*
 * Maps a field of a target database to the type and limiting keywords of plain JSON Schema. A
 * lookup goes through a cache kept per target; on a miss, containers are settled first, then the
 * target's type descriptors and a table of type names are consulted, with plain text as the last
 * resort. The mode comes last and can narrow a number to an integer. Results are shared between
 * fields, so callers must not change them.
 */
import { getSnippetByType } from '../../config/registry/snippets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { jsonTypeDescriptors } from '../../config/types/typeDescriptors.ts';
import type { TreeItem } from '../../model/field.ts';
import { omit, ownValue, textOf } from '../../model/objects.ts';
import { memoize } from '../../common/memoize.ts';
import { getParentType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getJsonTypeName } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { findTypeByDescriptor } from '../../modelling/typeMapping/typeDescriptors.ts';

type JsonType = 'string' | 'number' | 'integer' | 'boolean' | 'null' | 'object' | 'array';

/** A type of JSON, with the keywords that limit it to the values of the target's type. None for "anything". */
export interface StandardType {
  readonly type?: JsonType;
  readonly format?: string;
  readonly pattern?: string;
  readonly contentEncoding?: string;
}

/** The type of a field in plain JSON. */
export const getStandardType = (target: TargetConfigs, item: TreeItem): StandardType => {
  const known = knownTypes(target);
  // Whatever `findStandardType` takes from an item has to be part of this key, or different fields
  // would share one result.
  const key = `${item.type} ${item.childType} ${item.mode} ${item.subtype} ${item.subType}`;
  const found = known.get(key) ?? findStandardType(target, item);
  known.set(key, found);

  return found;
};

/**
 * The target only selects the map, so the keys inside needn't name it.
 */
const knownTypes = memoize((_target: TargetConfigs) => new Map<string, StandardType>());

const findStandardType = (target: TargetConfigs, item: TreeItem): StandardType => {
  const own = getJsonTypeName(target, getHeldType(target, item));
  // A name that differs from the item's own type is already a mapped one and serves as the family
  // itself.
  const family = own === typeOf(item) ? getParentType(target, item.type ?? '') : own;
  const ofFamily = getStandardTypeByName(family);
  if (ofFamily?.type === 'object' || ofFamily?.type === 'array') return ofFamily;
  const { parentType = '' } = getSnippetByType({ target, type: typeOf(item), subtype: textOf(item.subType) });
  if (getParentType(target, String(parentType)) === 'document') return { type: 'object' };
  // This type is the server's own clock: two numbers, and no date.
  if (own === 'timestamp' && target.target.link === 'MONGODB') return text;

  // Only the target knows whether its type "date" includes a time of day.
  const described = findDescribedType(target, item);
  // A described format beats the table, which gives "date-time" for every "date". Without a
  // format, the name is more telling than the description.
  const found = (described?.format ? described : getStandardTypeByName(own)) ?? described ?? ofFamily ?? text;
  const mode = textOf(item.mode) ?? '';
  const commonMode = target.fieldConfiguration.parentChildMap.modeMap[own]?.[mode] ?? mode;

  // A "numeric" is a number by name, but the common mode "integer32" makes it an integer, while
  // "decimal128" leaves it as it is.
  return found.type === 'number' && wholeNumbers.test(commonMode) ? { type: 'integer' } : found;
};

const findDescribedType = (target: TargetConfigs, { type, childType, mode }: TreeItem): StandardType | undefined => {
  // A child type goes before its parent type, and a descriptor without a mode fits every mode.
  const described = target.fieldConfiguration.typeDescriptors?.find(
    ({ schema }) => schema['type'] === (childType || type) && (schema['mode'] ?? mode) === mode && !schema['format'],
  );
  // Without the target's own schema, the rest can be matched with the descriptors of JSON's types.
  const neutral = described && omit(described, ['schema', 'defaultValues']);

  return neutral && findTypeByDescriptor(neutral, jsonTypeDescriptors)?.schema;
};

/** The type in plain JSON for a type of this name in any target. */
export const getStandardTypeByName = (name: string): StandardType | undefined =>
  ownValue(standardTypes, name) ?? (wholeNumbers.test(name) ? { type: 'integer' } : undefined);

/**
 * Matches whole names only: "bigint", "int4" and "serial" pass, "interval" and "point" don't.
 */
const wholeNumbers = /^(?:(?:tiny|small|medium|big|var)?(?:int|integer|serial)\d*|long|short|byte)$/;

const text = { type: 'string' } as const;
const number = { type: 'number' } as const;
const moment = { ...text, format: 'date-time' };

const standardTypes: Readonly<Record<string, StandardType>> = {
  any: {},
  multiple: {},
  null: { type: 'null' },
  boolean: { type: 'boolean' },
  bool: { type: 'boolean' },
  object: { type: 'object' },
  document: { type: 'object' },
  array: { type: 'array' },

  number,
  numeric: number,
  decimal: number,
  double: number,
  float: number,
  real: number,
  minKey: number,
  maxKey: number,

  string: text,
  symbol: text,
  JavaScript: text,
  'JavaScript(w/scope)': text,
  regex: text,
  objectId: { ...text, pattern: '^[a-fA-F0-9]{24}$' },
  uuid: { ...text, format: 'uuid' },
  binary: { ...text, contentEncoding: 'base64' },
  date: moment,
  datetime: moment,
  timestamp: moment,
  time: { ...text, format: 'time' },
};
