import { tryParseJson } from '../../common/parseJson.ts';
import { memoize } from '../../common/memoize.ts';
import { encode } from '../../common/bson/encode.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { KeywordKinds } from '../../config/types/jsonSchema/jsonSchemaProps.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit, ownValue, recordOrEmpty, setByKeys, textOf } from '../../model/objects.ts';
import { getChildType, getChildValueTypes, isExistingType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { itemShapes } from '../../model/shapes.ts';
import { findJsonType, getKindOfValue, type JsonKind } from '../../modelling/fieldTypes/jsonTypes.ts';
import { canContainType } from '../../modelling/fieldTypes/nesting.ts';
import { findAlternative, findSubschema } from './bindReferences.ts';
import { listOwnNamed } from './branchNames.ts';
import {
  resolvePointer,
  getDraftOfSchema,
  getPointerSteps,
  type JsonSchema,
  listSchemas,
  toPointerStep,
} from './jsonSchema.ts';
import {
  choiceKeywords,
  conditionalKeywords,
  jsonTypeNames,
  countKeywords,
  getProperKeysBySpec,
  idKeywords,
  modelOnlyKeys,
  schemaListKeywords,
  schemaMapKeywords,
} from './keywords.ts';

export interface StructureCheck {
  readonly target: TargetConfigs;
  /** The schema, or its text, which may hold values of a database. */
  readonly schema: unknown;
  /** The model whose definitions the schema may refer to. */
  readonly model?: Model;
  /** Nested objects will become entities. Types and keywords are checked in that step. */
  readonly normalization?: boolean;
  /** Keywords that the target doesn't have, and that are none of JSON Schema's. All others are slips of whoever types. */
  readonly ownKeywords?: ReadonlySet<string>;
}

export interface StructureFault {
  readonly errorMessage: string;
  /** A JSON Pointer to the fault. */
  readonly namePath: string;
  /** The keyword whose value is wrong, if that is the fault. */
  readonly keyword?: string;
  /** What is wrong about that value, wherever it stands. */
  readonly mistake?: string;
}

/** The reasons why a schema can't become an entity of the target. None if it can. */
export const findStructureFaults = ({ schema: given, ...check }: StructureCheck): readonly StructureFault[] => {
  const schema = typeof given === 'string' ? encode({ data: given }) : given;
  if (schema === '') return [{ errorMessage: 'System Error: Schema can`t be validated', namePath: '' }];
  if (!isRecord(schema)) return [{ errorMessage: 'A schema must be an object.', namePath: '' }];

  const faults: StructureFault[] = [];
  const report: Place['report'] = (namePath, errorMessage, wrongValue) =>
    void faults.push({ errorMessage, namePath, ...wrongValue });
  const place: Place = { ...check, document: schema, report, path: '', name: textOf(schema['title']) ?? 'the root' };
  const { type = 'object' } = schema;
  if (!['object', 'document', 'array'].includes(textOf(type) ?? '')) {
    report('/type', `The root of a schema must be of the type "object" or "array", not ${JSON.stringify(type)}.`);
  }
  const ofEntity = check.target.fieldConfiguration.jsonSchemaProps?.collectionProps ?? {};
  const kinds = { ...ofEntity, ...commonKinds, ...(ofEntity['items'] && { items: ofEntity['items'] }) };
  // A root of another type has nothing else that would be worth naming. A wrong value beside it hides nothing.
  if (faults.length > 0) return faults;

  verifyNamesOfKeywords(schema, place);
  verifyKeywords(schema, kinds, place);
  verifyReference(schema, place);
  verifyChildren(schema, place);
  return faults;
};

/** The schema without the keyword whose value is wrong. */
export const withoutFaultyValue = (schema: JsonSchema, { namePath }: StructureFault): JsonSchema => {
  const steps = getPointerSteps(namePath);
  if (steps.length === 1) return omit(schema, steps);
  const holder = resolvePointer(schema, steps.slice(0, -1));
  return isRecord(holder) ? setByKeys(schema, steps.slice(0, -1), omit(holder, steps.slice(-1))) : schema;
};

interface Place extends Omit<StructureCheck, 'schema'> {
  readonly document: JsonSchema;
  readonly report: (
    namePath: string,
    errorMessage: string,
    wrongValue?: Pick<StructureFault, 'keyword' | 'mistake'>,
  ) => void;
  readonly path: string;
  /** The name of the subschema in messages. */
  readonly name: string;
  /** The keyword that the subschema stands under. */
  readonly keyword?: string;
}

const schemaKinds = ['object', 'boolean'] as const;

/** The kinds of values that these keywords have in every target. */
const commonKinds: KeywordKinds = {
  // The model takes these over as they are.
  ...Object.fromEntries(
    [...itemShapes].flatMap(([key, shape]) => (shape === 'text' && !modelOnlyKeys.has(key) ? [[key, 'string']] : [])),
  ),
  ...Object.fromEntries(schemaMapKeywords.map((keyword) => [keyword, 'object'])),
  ...Object.fromEntries([...conditionalKeywords, 'not'].map((keyword) => [keyword, schemaKinds])),
  ...Object.fromEntries(['oneOf', 'anyOf', 'allOf', 'prefixItems', 'enum'].map((keyword) => [keyword, 'array'])),
  ...Object.fromEntries([...countKeywords].map((keyword) => [keyword, 'number'])),
  items: [...schemaKinds, 'array'],
  required: ['array', 'boolean'],
  title: 'string',
  $comment: 'string',
  $ref: 'string',
};

const verifyChildren = (schema: JsonSchema, place: Place): void => {
  for (const keyword of schemaMapKeywords) {
    const isOwn = keyword === 'properties' ? createOwnTest(schema, place) : () => true;
    for (const [name, child] of Object.entries(recordOrEmpty(schema[keyword]))) {
      if (!isOwn(name)) continue;
      verifyField(child, { ...place, keyword, name, path: `${place.path}/${keyword}/${toPointerStep(name)}` });
    }
  }
  for (const keyword of schemaListKeywords) {
    const value = schema[keyword];
    const inside = { ...place, keyword, path: `${place.path}/${keyword}` };
    if (isRecord(value)) verifyField(value, { ...inside, name: `${place.name}[0]` });
    if (Array.isArray(value)) {
      for (const [index, child] of value.entries()) {
        verifyField(child, { ...inside, name: `${place.name}[${index}]`, path: `${inside.path}/${index}` });
      }
    }
  }
};

/** An empty schema may only say that a field of an alternative isn't forbidden. */
const createOwnTest = (schema: JsonSchema, { document, model }: Place): ((name: string) => boolean) => {
  const find = ($ref: string) => findAlternative(document, model, $ref);
  const own = new Set(listOwnNamed(omit(schema, ['required']), 'properties', find).map(([name]) => name));
  return (name) => own.has(name) || !isRecord(recordOrEmpty(schema['properties'])[name]);
};

const verifyField = (schema: unknown, place: Place): void => {
  const { target, report, path, name, keyword = '' } = place;
  if (typeof schema === 'boolean') return;
  if (!isRecord(schema)) return report(path, `"${name}" must be a schema, such as { "type": "string" }.`);

  verifyNamesOfKeywords(schema, place);
  verifyReference(schema, place);
  const { type } = schema;
  const isNamed = (schemaMapKeywords as readonly string[]).includes(keyword);
  const needsType =
    isNamed && !isExistingType(target, 'any') && !['$ref', ...choiceKeywords].some((key) => key in schema);
  if (type === undefined && needsType && !place.normalization)
    report(path, `The keyword "type" is missing in "${name}".`);
  if (type === undefined) verifyKeywords(schema, commonKinds, place);
  else if (Array.isArray(type) && type.length === 0) report(`${path}/type`, 'Wrong property type "[]".');
  else for (const each of [type].flat()) verifyType(schema, each, place);

  verifyChildren(schema, place);
};

const verifyType = (schema: JsonSchema, type: unknown, place: Place): void => {
  const { target, report, path, normalization } = place;
  const isSplit =
    type === 'object' && checkFeature(target, 'graphDB') && checkFeature(target, 'enableComplexTypesNormalization');
  const isOneOfSeveral = Array.isArray(schema['type']);
  if (!isOneOfSeveral && (normalization || isSplit || checkFeature(target, 'reverseSchemaIntoOneColumn'))) return;

  const { fieldsTypes = [], fieldProps = {} } = target.fieldConfiguration.jsonSchemaProps ?? {};
  const name = type === null ? 'null' : String(type);
  const own = fieldsTypes.includes(name) ? name : (getChildType(target, name) ?? name);
  // Every target has a type that can replace those of JSON.
  if (!fieldsTypes.includes(own) && !isExistingType(target, own) && !jsonTypeNames.has(name)) {
    return report(`${path}/type`, `Wrong property type "${name}": this target has no such type.`);
  }

  const valueKind = getKindOfDefault(schema);
  const ofType = Object.entries(ownValue(fieldProps, own) ?? {}).flatMap(([keyword, kind]) =>
    kind === 'asFieldType' ? (valueKind ? [[keyword, valueKind]] : []) : [[keyword, kind]],
  );
  const rule = target.samplesConfig?.find(({ dependency }) => checkDependency({ condition: dependency, item: schema }));
  const sample = rule?.validateAs;
  verifyKeywords(schema, { ...Object.fromEntries(ofType), ...commonKinds, ...(sample && { sample }) }, place);
  verifyByChildType(schema, own, place);
};

/** A keyword's value may suit only one of several types. */
const getKindOfDefault = ({ type, mode }: JsonSchema) =>
  mode === 'decimal128' ? undefined : ownValue(valueKinds, textOf(type) ?? '');

/**
 * JSON Schema allows any default and any constant, but a field of a model only one of its own type. Many defaults have
 * quotes too many or too few, which is mended. Nothing if the value can't be meant so.
 */
export const getOwnValue = (schema: JsonSchema, keyword: 'default' | 'const'): unknown => {
  const value = schema[keyword];
  const kind = getKindOfDefault(schema);
  if (value === undefined || kind === undefined || getKindOfValue(value) === kind) return value;
  // A constant decides which documents are valid, so it never becomes another one.
  if (keyword === 'const') return undefined;
  if (value === null) return value;
  if (kind === 'string') return ['number', 'boolean'].includes(typeof value) ? String(value) : undefined;

  const meant = typeof value === 'string' ? tryParseJson(value) : undefined;
  return getKindOfValue(meant) === kind && String(meant) === value ? meant : undefined;
};

const valueKinds: KeywordKinds = { string: 'string', number: 'number', integer: 'number', boolean: 'boolean' };

const verifyKeywords = (schema: JsonSchema, kinds: KeywordKinds, { document, report, path, name }: Place): void => {
  const isOldest = (getDraftOfSchema(document) ?? 'draft-04') === 'draft-04';
  for (const [keyword, value] of Object.entries(schema)) {
    const isBound = !isOldest && (keyword === 'exclusiveMinimum' || keyword === 'exclusiveMaximum');
    const expected: readonly string[] = [isBound ? 'number' : (ownValue(kinds, keyword) ?? [])].flat();
    const isChecked =
      expected.length > 0 && keyword !== 'name' && keyword !== 'type' && !(keyword === 'default' && value === null);
    const kind = getKindOfValue(value);
    if (isChecked && !expected.includes(kind)) {
      const wanted = expected.map((each) => `"${each}"`).join(' or ');
      const message = `The keyword "${keyword}" of "${name}" must be of the type ${wanted}.`;
      report(`${path}/${keyword}`, message, { keyword, mistake: `${keyword} is "${kind}", not ${wanted}` });
    }
  }
};

/** A misspelt "properties" would empty an object. Whatever begins with "x-" is somebody's own by custom. */
const verifyNamesOfKeywords = (schema: JsonSchema, { target, ownKeywords, report, path, name }: Place): void => {
  if (!ownKeywords) return;
  const known = getKeywordsOfTarget(target);
  for (const keyword of Object.keys(schema))
    if (!known.has(keyword) && !ownKeywords.has(keyword) && !keyword.startsWith('x-'))
      report(`${path}/${toPointerStep(keyword)}`, `"${keyword}" in "${name}" is no keyword.`);
};

const getKeywordsOfTarget = memoize(({ fieldConfiguration }: TargetConfigs): ReadonlySet<string> => {
  const { collectionProps = {}, fieldProps = {} } = fieldConfiguration.jsonSchemaProps ?? {};
  const ofTypes = Object.values(fieldProps).flatMap((kinds) => Object.keys(kinds ?? {}));
  const ofPane = Object.values(fieldConfiguration.structure).flatMap((types) =>
    types.flatMap(({ fieldKeyword }) => fieldKeyword ?? []),
  );
  return new Set([
    ...getProperKeysBySpec('2020-12'),
    ...Object.keys({ ...commonKinds, ...collectionProps }),
    ...ofTypes,
    ...ofPane,
    ...idKeywords,
    '$schema',
  ]);
});

const verifyByChildType = (schema: JsonSchema, parentType: string, { target, report, path }: Place): void => {
  const subtype = textOf(schema['subtype']);
  if (getChildValueTypes(target, parentType, subtype).length === 0) return;

  for (const item of listSchemas(schema['prefixItems'] ?? schema['items'])) {
    const type = '$ref' in item ? undefined : textOf(item['type']);
    const allows = (nestedType: string) => canContainType(target, { parentType, nestedType, subtype });
    // Inside of a JSON text, fields may have the types of JSON instead of the target's own.
    const isAllowed =
      type === undefined ||
      allows(type) ||
      allows(getChildType(target, type) ?? type) ||
      allows(findJsonType(target, type as JsonKind) ?? type);
    if (!isAllowed) report(path, `An item of the type "${type}" can’t stand in a "${parentType}".`);
  }
};

const verifyReference = (schema: JsonSchema, { document, report, path }: Place): void => {
  const $ref = textOf(schema['$ref']);
  if ($ref !== undefined && !checkReferenceResolvable(schema, document)) {
    report(`${path}/$ref`, `The reference "${$ref}" can’t be resolved.`);
  }
};

/** References that only lead to each other are faults. References to other documents aren't followed. */
const checkReferenceResolvable = (schema: JsonSchema, document: JsonSchema): boolean => {
  const visited = new Set<JsonSchema>();
  for (let node: JsonSchema | undefined = schema; node;) {
    const $ref = textOf(node['$ref']);
    if ($ref === undefined || !$ref.startsWith('#') || /^#(?:model|external|collection|\/components)\//.test($ref))
      return true;
    if (visited.has(node)) return false;
    visited.add(node);
    node = findSubschema(document, $ref);
  }
  return false;
};
