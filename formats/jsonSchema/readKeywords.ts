import { printLongNumbers, unmarkLongNumbers } from '../../common/bson/longNumbers.ts';
import { markers } from '../../common/bson/markers.ts';
import { getNewGuid } from '../../model/ids.ts';
import { isBlank, isRecord, listOrEmpty, omit, pick, recordOrEmpty, textOf } from '../../model/objects.ts';
import { rewordForDraft } from '../../modelling/adapters/jsonSchemaDraft.ts';
import { documentKeywords, type JsonSchema, mapJsonSchema, mapSubschemas } from './jsonSchema.ts';
import {
  choiceKeywords,
  conditionalKeywords,
  isLimit,
  isOfLaterDraft,
  jsonTextKeywords,
  modelOnlyKeys,
  renamedKeywords,
  schemaListKeywords,
  schemaMapKeywords,
  valueKeywords,
} from './keywords.ts';
import { type Reading, warnOfCondition } from './reading.ts';
import { toShellLiteral } from './texts.ts';

export type Values = Readonly<Record<string, unknown>>;

/**
 * The values that a schema gives its item, as the model holds them: all but the name, the type and the children.
 * Unknown keywords are taken over.
 */
export const readKeywords = (
  given: JsonSchema,
  reading: Reading & {
    readonly isComplex: boolean;
    /** Long numbers keep their marks, so that they can still be told from texts when values are sorted by type. */
    readonly keepsMarks?: boolean;
  },
): Values => {
  const { draft, modelDraft } = reading;
  const schema = reading.hasConditions ? given : withPlainTexts(given, reading);
  const isReworded = draft !== modelDraft || 'exclusiveMinimum' in schema || 'exclusiveMaximum' in schema;
  const reworded = isReworded ? rewordForDraft(schema, modelDraft) : schema;
  const values: Record<string, unknown> = {};

  for (const [keyword, value] of Object.entries(reworded)) {
    if (readElsewhere.has(keyword)) continue;
    const key = modelKeys.get(keyword);
    if (key) values[key] = value;
    else if (!isOfLaterDraft(keyword, modelDraft)) values[keyword] = readValue(keyword, value, reading);
    else if (lostKeywords.has(keyword) && value !== lostKeywords.get(keyword))
      reading.warn(`"${keyword}" was left out: models of this target or draft have no such keyword.`);
  }

  if (listOrEmpty(schema['examples']).length > 1 && modelDraft === 'draft-04')
    reading.warn('Of several "examples", only the first was kept: models of this target or draft have one.');

  // A model's objects are open by default. That default mustn't allow what this keyword forbids, but an explicit one
  // may.
  if (schema['additionalProperties'] && !reading.isComplete) delete values['unevaluatedProperties'];
  const schemaId = textOf(schema['$id']) ?? textOf(schema['id']);
  return { ...values, ...(schemaId && { schemaId }), ...readDependentSchemas(schema) };
};

/** The schemas that a model holds as texts have no conditions either. */
const withPlainTexts = (schema: JsonSchema, reading: Reading): JsonSchema => {
  const withoutCondition = (node: JsonSchema): JsonSchema => {
    if ('if' in node) warnOfCondition(reading);
    return omit(node, conditionalKeywords);
  };
  const texts = pick(schema, ['contains', 'dependencies', 'dependentSchemas']);
  return { ...schema, ...mapSubschemas(texts, (text) => mapJsonSchema(text, withoutCondition)) };
};

const readElsewhere: ReadonlySet<string> = new Set([
  ...modelOnlyKeys,
  ...schemaMapKeywords,
  ...schemaListKeywords,
  ...choiceKeywords.flatMap((keyword) => [`${keyword}GUID`, `${keyword}_meta`]),
  '$schema',
  '$id',
  'title',
  'GUID',
  'conditionalGUID',
  'refId',
  'dependentRequired',
  'dependentSchemas',
]);

/** Keywords for which earlier drafts have no other words, with the value that says as much as none. */
const lostKeywords: ReadonlyMap<string, unknown> = new Map(
  Object.entries({
    contains: true,
    propertyNames: true,
    unevaluatedItems: true,
    unevaluatedProperties: true,
    readOnly: false,
    writeOnly: false,
    deprecated: false,
    contentEncoding: '',
    contentMediaType: '',
  }),
);

const modelKeys = new Map(Object.entries(renamedKeywords).map(([key, keyword]) => [keyword, key]));

/** The model has a check box where a schema may have a schema. */
const switches: ReadonlySet<string> = new Set([
  'additionalProperties',
  'additionalItems',
  'unevaluatedProperties',
  'unevaluatedItems',
]);

const readValue = (keyword: string, value: unknown, reading: Parameters<typeof readKeywords>[1]): unknown => {
  const { isComplex, keepsMarks = false } = reading;
  if (keyword.startsWith('unevaluated') && isRecord(value) && !isBlank(value))
    reading.warn(`The schema of "${keyword}" was left out: a model only tells whether there may be any.`);
  if (switches.has(keyword)) return value !== false;
  if (keyword === 'propertyNames') return readPropertyNames(value, reading);
  if (jsonTextKeywords.has(keyword) || (isComplex && keyword === 'examples')) return toText(value);
  if (!valueKeywords.has(keyword)) return keepsMarks ? value : unmarkLongNumbers(value);

  return isComplex && keyword === 'default' ? toText(value) : withoutMarker(value);
};

const toText = (value: unknown): unknown =>
  typeof value === 'string' ? value : printLongNumbers(JSON.stringify(value, undefined, 4));

/** Fields hold the values of a database as a person writes them: ObjectId("…"). */
const withoutMarker = (value: unknown): unknown =>
  typeof value === 'string' && Object.values(markers).some((marker) => value.startsWith(marker))
    ? toShellLiteral(value)
    : unmarkLongNumbers(value);

const readPropertyNames = (rules: unknown, { findSubschema, warn }: Reading): Values => {
  const own = recordOrEmpty(rules);
  const schema = { ...(typeof own['$ref'] === 'string' && findSubschema(own['$ref'])), ...own };
  const names = schema['enum'];
  const held = ['minLength', 'maxLength', 'pattern', 'format', 'const'];
  const lost = Object.keys(omit(schema, [...held, 'enum', 'type', '$ref', ...documentKeywords])).filter(isLimit);
  if (lost.length > 0)
    warn(`Of the limits in "propertyNames", these were left out, since models have none: ${lost.join(', ')}.`);

  return {
    id: getNewGuid(),
    ...pick(schema, held),
    ...(Array.isArray(names) && { enum: names.map((enumItem) => ({ id: getNewGuid(), enumItem })) }),
  };
};

/**
 * Older drafts have dependent schemas among the dependent names. In a model, only fields can depend on each other, so
 * names without a field are added here too.
 */
export const readDependentSchemas = ({ properties, required, ...schema }: JsonSchema): Values => {
  const fields = new Set([...Object.keys(recordOrEmpty(properties)), ...listOrEmpty(required)]);
  const schemas: Record<string, unknown> = {};
  for (const keyword of ['dependencies', 'dependentSchemas', 'dependentRequired']) {
    for (const [name, value] of Object.entries(recordOrEmpty(schema[keyword]))) {
      if (!Array.isArray(value)) schemas[name] = value;
      else if (![name, ...value].every((each) => fields.has(each)))
        schemas[name] = { ...recordOrEmpty(schemas[name]), required: value };
    }
  }

  return Object.keys(schemas).length > 0 ? { dependentSchemas: toText(schemas) } : {};
};
