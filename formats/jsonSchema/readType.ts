import { getDigits } from '../../common/bson/longNumbers.ts';
import { boundedMatch } from '../../common/boundedMatch.ts';
import { memoize } from '../../common/memoize.ts';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRecord, listOrEmpty, ownValue, textOf } from '../../model/objects.ts';
import {
  findTypeByName,
  getChildType,
  isExistingType,
  isTechnicalType,
} from '../../modelling/fieldTypes/fieldTypes.ts';
import { findJsonType, getKindOfValue, isJsonType } from '../../modelling/fieldTypes/jsonTypes.ts';
import { findType, type FoundType, getModes } from '../../modelling/typeMapping/findType.ts';
import { findTypeOfKind } from '../drafts/typeOfKind.ts';
import { type JsonSchema, listNamedSchemas, listSchemas } from './jsonSchema.ts';
import { choiceKeywords } from './keywords.ts';
import type { Reading } from './reading.ts';
import { getStandardTypeByName } from './standardTypes.ts';

/**
 * The names of a schema's types. If it names none, they are concluded from its other keywords.
 * @param inherited the types of the schema that this one is an alternative of
 */
export const getTypeNames = (
  reading: Reading,
  schema: JsonSchema,
  inherited: readonly string[] = [],
): readonly string[] => {
  const evident = getEvidentTypes(schema);
  if (evident.length > 0) return evident;
  const values = getAllowedValues(schema);
  // A field of any type would have these digits as a text.
  if (values.some((value) => getDigits(value) !== undefined)) return [...new Set(values.map(getKindOfValue))];
  if (isExistingType(reading.target, 'any')) return ['any'];

  const implied = inherited.length === 1 ? [] : getImpliedTypes(schema, reading, new Set());
  const hasBranches = [...choiceKeywords, 'if', 'then'].some((keyword) => keyword in schema);
  const around = withTypesOfValues(inherited, values);
  const found = [implied, around, getLimitedTypes(schema), getExcludedTypes(schema)].find((types) => types.length > 0);
  return found ?? (hasBranches ? ['object'] : untoldTypes);
};

/** The type of a schema without any hint of one, for a target without the type "any". */
export const untoldTypes: readonly string[] = ['string'];

/** The types around an alternative, and those of its own values. Without these, the alternative would miss the values. */
const withTypesOfValues = (inherited: readonly string[], values: readonly unknown[]): readonly string[] => {
  if (!inherited.every((type) => plainTypes.has(type)) || inherited.length === 0) return inherited;

  const kinds = [...new Set(values.map(getKindOfValue))];
  const others = kinds.filter((kind) => !inherited.some((type) => plainTypes.get(type) === kind));
  return others.length === 0 ? inherited : others.length === kinds.length ? others : [...inherited, ...others];
};

/** The types of plain JSON, with the kind of their values. */
const plainTypes = new Map(
  Object.entries({ string: 'string', number: 'number', integer: 'number', boolean: 'boolean', object: 'object' }),
);

/** A schema that only excludes some values is about values of their type. Several types would forbid all others. */
const getExcludedTypes = ({ not }: JsonSchema): readonly string[] => {
  const types = listSchemas(not).flatMap(getAllowedValues).map(getKindOfValue);
  return types.filter((type) => type !== 'null').slice(0, 1);
};

/** The types that the schema's limits are for, or those of its alternatives. */
const getLimitedTypes = (schema: JsonSchema): readonly string[] => {
  const parts = [schema, ...choiceKeywords.flatMap((keyword) => listSchemas(schema[keyword]))];
  const isLimited = (keyword: string): boolean => parts.some((part) => keyword in part);

  return Object.entries(limits).flatMap(([type, keywords]) => (keywords.split(' ').some(isLimited) ? type : []));
};

const limits = {
  string: 'minLength maxLength pattern',
  number: 'minimum maximum exclusiveMinimum exclusiveMaximum multipleOf',
  array: 'minItems maxItems uniqueItems contains',
  object: 'minProperties maxProperties propertyNames dependencies dependentRequired dependentSchemas',
};

/**
 * The types that the schemas around a branch give to a name. A branch mostly just narrows that field, and a type of its
 * own would contradict them.
 */
export const findTypesAbove = (
  name: string,
  { reading, owners = [] }: { readonly reading: Reading; readonly owners?: readonly JsonSchema[] | undefined },
): readonly string[] => {
  const holding = new Set(owners);
  // The loop also visits the schemas that are added here.
  for (const { properties, patternProperties, $ref, allOf } of holding) {
    const namesakes = [
      ...listSchemas(isRecord(properties) ? ownValue(properties, name) : undefined),
      ...listNamedSchemas(patternProperties).flatMap(([pattern, each]) => (boundedMatch(pattern, name) ? [each] : [])),
    ];
    const types = namesakes.flatMap((each) => getKnownTypes(each, reading, new Set()));
    if (types.length > 0) return [...new Set(types)];
    for (const each of [(typeof $ref === 'string' && reading.findSubschema($ref)) || [], allOf].flatMap(listSchemas))
      holding.add(each);
  }

  return [];
};

const getKnownTypes = (schema: JsonSchema, reading: Reading, seen: Set<JsonSchema>): readonly string[] => {
  const evident = getEvidentTypes(schema);

  return evident.length > 0 ? evident : getImpliedTypes(schema, reading, seen);
};

/** Whether a schema names a type. One with fields or items only describes the objects or lists among all values. */
export const namesType = (schema: JsonSchema): boolean => getNamedTypes(schema).length > 0;

const getEvidentTypes = (schema: JsonSchema): readonly string[] => {
  const named = getNamedTypes(schema);
  if (named.length > 0) return named;
  if ('items' in schema || 'prefixItems' in schema) return ['array'];

  const hasFields = 'properties' in schema || 'patternProperties' in schema || isRecord(schema['additionalProperties']);
  return hasFields ? ['object'] : [];
};

/** The types of the schema's values, of its alternatives, and of what it refers to. */
const getImpliedTypes = (schema: JsonSchema, reading: Reading, seen: Set<JsonSchema>): readonly string[] => {
  if (seen.has(schema) || seen.add(schema).size > 500) return [];

  const { $ref, oneOf, anyOf, allOf } = schema;
  const find = (each: unknown) => listSchemas(each).map((other) => getKnownTypes(other, reading, seen));
  const choices = [...find(oneOf), ...find(anyOf)];
  const ofAll = [...find((typeof $ref === 'string' && reading.findSubschema($ref)) || []), ...find(allOf)].flat();
  const types = [...new Set([...ofAll, ...choices.flat(), ...getAllowedValues(schema).map(getKindOfValue)])];
  // An alternative without a type takes any value. A single type is then only the likeliest one.
  const isOpen = ofAll.length === 0 && choices.some(({ length }) => length === 0);
  return isOpen ? types.filter((type) => type !== 'null').slice(0, 1) : types;
};

const getAllowedValues = (schema: JsonSchema): readonly unknown[] =>
  'const' in schema ? [schema['const']] : listOrEmpty(schema['enum']);

const getNamedTypes = ({ type, childType }: JsonSchema): readonly string[] => {
  // A type of the target narrows the family beside it, but not null.
  const named = childType ? [childType, ...(Array.isArray(type) && type.includes('null') ? ['null'] : [])] : [type];
  return [...new Set(named.flat())].flatMap((name) => (name === null ? 'null' : (textOf(name) ?? [])));
};

/** Whether the whole numbers in a schema need more than 32 bits. */
export const needsLong = (schema: JsonSchema): boolean =>
  schema['format'] === 'int64' ||
  wholeNumberKeywords
    .flatMap((keyword) => schema[keyword])
    .filter((value) => getKindOfValue(value) === 'number')
    .map((value) => Number(getDigits(value) ?? value))
    .some((number) => number < -(2 ** 31) || number >= 2 ** 31);

const wholeNumberKeywords = 'minimum maximum exclusiveMinimum exclusiveMaximum default const enum examples'.split(' ');

interface TypeQuestion {
  readonly target: TargetConfigs;
  /** The name of a type of JSON, of this target or of another. */
  readonly name: string;
  readonly format: string | undefined;
  /** Whether the field stands inside of a JSON text. */
  readonly isInJsonText: boolean;
}

/** The target's type for one that a schema names. */
export const findTargetType = (question: TypeQuestion): FoundType => {
  const known = knownTypes(question.target);
  const key = `${question.name} ${question.format} ${question.isInJsonText}`;
  const found = known.get(key) ?? searchType(question);
  known.set(key, found);

  return found;
};

/** Servers may spell the types of columns in capital letters. */
const spellType = (target: TargetConfigs, name: string): string => {
  if (getStandardTypeByName(name)) return name;
  const lowerCase = name.toLowerCase();
  return findTypeByName(target, name) ?? (getStandardTypeByName(lowerCase) ? lowerCase : name);
};

/** Whether the name of a type is unknown. Its fields get the target's usual type. */
export const isUnknownType = (target: TargetConfigs, name: string): boolean => {
  const spelled = spellType(target, name);
  return !getStandardTypeByName(spelled) && !isExistingType(target, spelled);
};

const knownTypes = memoize((_target: TargetConfigs) => new Map<string, FoundType>());

const searchType = ({ target, name: given, format, isInJsonText }: TypeQuestion): FoundType => {
  const name = spellType(target, given);
  const { type: kind = 'string', ...narrowing } = getStandardTypeByName(name) ?? {};
  const inText =
    isInJsonText && !isJsonType(target, name) && findJsonType(target, kind === 'integer' ? 'number' : kind);
  if (inText) return { type: inText };
  if (isExistingType(target, name) && !isTechnicalType(name)) return { type: name };
  if (kind === 'object' || kind === 'array') {
    const family = kind === 'object' ? 'document' : kind;
    const holder = findTypeOfKind(target, family);
    return holder?.holdsJson ? holder : { type: getChildType(target, family) ?? family };
  }

  // Where all numbers have one type, its mode tells which kind they are.
  if ((kind === 'number' || kind === 'integer') && isExistingType(target, 'numeric')) {
    const wanted = kind === 'number' ? [name] : [name, name === 'long' ? 'integer64' : 'integer32', 'integer', 'int'];
    const mode = wanted.find((each) => getModes(target, 'numeric').includes(each));
    return { type: 'numeric', ...(mode && { mode }) };
  }

  const isNumber = kind === 'number' || kind === 'integer';
  const field = { id: '', type: isNumber ? 'numeric' : kind, childType: kind, format: format ?? narrowing.format };
  const named = kind === name ? field : { ...field, mode: name };
  const found = findType({ from: jsonTarget, to: target, field: named, isUsable: () => true });
  return found.type === 'string' ? { ...found, values: { ...narrowing, ...found.values } } : found;
};
