/*
 * Turns a collection's schema into the `$jsonSchema` validator that a MongoDB shell script gives
 * the server. getSchema yields a draft 4 schema without references, and writeJsonSchemaValidator
 * makes room for `_id` before writeNode copies the rest, node by node. Each node gets BSON aliases
 * in place of JSON types, and its children pass through the same function. Parts that are switched
 * off go through offWhen along the way, and encryption is written only if the caller says that the
 * target can encrypt.
 */
import { compileAnyExpression } from '../../common/compileExpression.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { getFirstRow, isBlank, isRecord, ownValue, pick, recordOrEmpty, textOf } from '../../model/objects.ts';
import { type JsonSchema, listNamedSchemas, listSchemas } from '../jsonSchema/jsonSchema.ts';
import { choiceKeywords } from '../jsonSchema/keywords.ts';
import { admitNeighbours } from '../jsonSchema/branchNames.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { commentInline } from '../writing/comments.ts';
import { call, code, offWhen, print, unlessEmpty } from '../writing/javaScript.ts';
import { fixRegExpForPCRE2 } from './serverPatterns.ts';
import { toShellValue } from './shellValues.ts';
import { endKey, unfoldReferences } from './unfoldReferences.ts';

type Values = Readonly<Record<string, unknown>>;

/** The server knows draft 4, and no references. */
export const getSchema = (target: TargetConfigs, model: Model, collection: Entity): JsonSchema =>
  unfoldReferences(
    convertEntityToJsonSchema({
      target,
      model,
      collection,
      definitionsRender: 'resolved',
      schemaDraftVersion: 'draft-04',
      removeIds: true,
      forScripts: true,
      omitsUntoldTypes: true,
    }),
  );

/** A `$jsonSchema`. The server refuses one with a keyword that it doesn't know, so only its own get in. */
export const writeJsonSchemaValidator = (schema: JsonSchema, canEncrypt: boolean): Values => {
  return {
    $jsonSchema: {
      ...writeNode(admitId(schema), canEncrypt),
      ...(canEncrypt && schema['encryptMetadata'] === true && writeMetadata(schema['encryptMetadataOptions'])),
    },
  };
};

/** Every document gets an `_id`. Where the schema forbids it, or has another type for all fields, none could be stored. */
const admitId = (schema: JsonSchema): JsonSchema => {
  const { additionalProperties: others = true, patternProperties } = schema;
  const properties = recordOrEmpty(schema['properties']);
  // An `_id` that the schema describes and leaves switched on keeps its own rule, so nothing needs
  // to be admitted.
  if (isRecord(properties['_id']) && !isOff(properties['_id'])) return schema;

  const patterns = listNamedSchemas(patternProperties).map(([pattern, rule]) => {
    const takesId = compileAnyExpression(pattern)?.test('_id') === true;
    // A pattern that matches `_id` would apply its rule to it. The lookahead excludes just that
    // name: `^_` becomes `^(?!_id$).*(?:^_)`, which still takes `_x`. The `.*` lets an unanchored
    // pattern match further along in the name, as before.
    return [takesId ? `^(?!_id$).*(?:${pattern})` : pattern, rule] as const;
  });
  // Alternatives may forbid it, too.
  const hasChoice = choiceKeywords.some((keyword) => keyword in schema);
  // With an empty rule under `properties`, `_id` no longer counts as additional, whatever its
  // type. If other fields are free and there is no choice, it needs no entry.
  return {
    ...schema,
    ...(patterns.length > 0 && { patternProperties: Object.fromEntries(patterns) }),
    ...((others !== true || hasChoice) && { properties: { ...properties, _id: {} } }),
  };
};

/**
 * Only an explicit `false` switches a schema off; without the key it is on.
 */
export const isOff = (schema: unknown): boolean => isRecord(schema) && schema['isActivated'] === false;

const writeNode = (schema: JsonSchema, canEncrypt: boolean): Values => {
  const bsonType = getBsonTypes(schema);
  const encryption = canEncrypt && schema['encrypt'] === true ? getFirstRow(schema['encryptionOptions']) : undefined;
  // A value that is encrypted explicitly arrives as binary data, so rules about its plain content
  // can't apply and only the texts are kept.
  if (encryption?.['explicit']) return { bsonType: 'binData', ...pick(schema, ['title', 'description']) };
  // `encrypt` stands alone in its node, with the type inside it. Options with `encryptMetadata` go
  // on below instead, where they are merged into an ordinary node.
  if (encryption && !encryption['encryptMetadata']) return { encrypt: { ...writeEncryption(encryption), bsonType } };

  const write = (child: JsonSchema): unknown =>
    offWhen(isOff(child), withNoteOfEnd(writeNode(child, canEncrypt), child[endKey]));
  const writeNamed = (named: unknown, writeName = (name: string) => name): unknown => {
    const entries = listNamedSchemas(named);
    // A Map keeps the entries in the given order, even names such as "10", which a plain object
    // would move to the front. Without entries the keyword stays undefined.
    return entries.length > 0 ? new Map(entries.map(([name, child]) => [writeName(name), write(child)])) : undefined;
  };
  // `true` and `false` are valid rules here and pass unchanged.
  const writeAdditional = (rule: unknown): unknown => (isRecord(rule) ? write(rule) : rule);
  const { items, pattern, enum: allowed } = schema;
  const admitted = admitNeighbours(schema);

  return {
    bsonType,
    ...(toShellValue(pick(schema, plainKeywords)) as Values),
    ...(isAnyWholeNumber(schema) && { multipleOf: schema['multipleOf'] ?? 1 }),
    ...(encryption && writeMetadata(encryption)),
    pattern: typeof pattern === 'string' ? fixRegExpForPCRE2(pattern) : undefined,
    enum: Array.isArray(allowed) ? allowed.map((value) => toValueOfType(value, bsonType)) : undefined,
    properties: writeNamed(admitted['properties']),
    patternProperties: writeNamed(admitted['patternProperties'], fixRegExpForPCRE2),
    additionalProperties: writeAdditional(schema['additionalProperties']),
    ...writeNameRules(schema, write),
    items: Array.isArray(items) ? unlessEmpty(listSchemas(items).map(write)) : listSchemas(items).map(write)[0],
    additionalItems: writeAdditional(schema['additionalItems']),
    ...Object.fromEntries(
      choiceKeywords.map((keyword) => {
        const alternatives = listSchemas(admitted[keyword]).map(write);
        // `not` takes a single schema, the other choices a list.
        const written = keyword === 'not' ? alternatives[0] : unlessEmpty(alternatives);
        // A list can't carry `isActivated` itself, so the switch for a whole choice is in a
        // neighbouring key such as `oneOf_meta`.
        return [keyword, offWhen(isOff(schema[`${keyword}_meta`]), written)];
      }),
    ),
  };
};

/**
 * The node is printed here already because the comment must follow it in the same piece of code.
 */
const withNoteOfEnd = (written: Values, definition: unknown): unknown =>
  definition === undefined
    ? written
    : code(`${print(written)} ${commentInline(getText('SCRIPTS___VALIDATOR_ENDS', { name: String(definition) }))}`);

/**
 * Keywords that are copied under their own names. Any other keyword of the schema is left out
 * unless writeNode handles it explicitly.
 */
const plainKeywords = `title description minimum exclusiveMinimum maximum exclusiveMaximum multipleOf minLength
  maxLength minItems maxItems uniqueItems minProperties maxProperties`.split(/\s+/);

/** Which fields are required: always, or together with others. */
const writeNameRules = (
  { properties, required, dependencies }: JsonSchema,
  write: (schema: JsonSchema) => unknown,
): Values => {
  const isFieldOff = (name: unknown): boolean => isRecord(properties) && isOff(ownValue(properties, String(name)));
  // A name is switched off together with its field. Otherwise documents would still need a field
  // whose rule no longer counts.
  const writeNames = (names: unknown): unknown =>
    Array.isArray(names) ? unlessEmpty(names.map((name) => offWhen(isFieldOff(name), name))) : undefined;
  // A dependency is either a schema for the whole document or a list of names that must be
  // present, too.
  const rules = Object.entries(recordOrEmpty(dependencies)).map(
    ([name, rule]) => [name, offWhen(isFieldOff(name), isRecord(rule) ? write(rule) : writeNames(rule))] as const,
  );

  return {
    required: writeNames(required),
    dependencies: unlessEmpty(new Map(rules)),
  };
};

/** One alias, several, or none for a field that may hold anything. */
export const getBsonTypes = ({ type, mode }: JsonSchema): string | readonly string[] | undefined => {
  if (!Array.isArray(type)) return typeof type === 'string' ? getBsonType(type, textOf(mode)) : undefined;

  // Only numbers have such modes. If there are two kinds of numbers, nothing tells which of them has the mode.
  const hasOneNumber = type.filter((each) => each === 'number' || each === 'integer').length === 1;
  // `['integer', 'null']` with the mode `integer64` gives `long` and `null`. `['integer',
  // 'number']` ignores the mode, and the set reduces both to one `number`.
  const aliases = new Set(type.map((each) => getBsonType(String(each), hasOneNumber ? textOf(mode) : undefined)));
  // The alias `number` covers `long` already.
  return [...aliases].filter((alias) => alias !== 'long' || !aliases.has('number'));
};

const getBsonType = (type: string, mode = ''): string =>
  type === 'number' || type === 'integer'
    ? (ownValue(numberAliases, mode) ?? 'number')
    : (ownValue(aliases, type) ?? type);

/** A whole number that programs may store in any way: as an int, a long or a double. */
const isAnyWholeNumber = ({ type, mode }: JsonSchema): boolean => {
  // Such a type is written as `number`, which alone would admit 3.5. The `multipleOf` of 1 that
  // writeNode adds refuses that but takes 3 in any numeric type.
  const types = [type].flat();
  return types.includes('integer') && !types.includes('number') && isBlank(mode);
};

const numberAliases = { integer32: 'int', integer64: 'long', decimal128: 'decimal', double: 'double' };

const aliases = {
  'JavaScript(w/scope)': 'javascriptWithScope',
  JavaScript: 'javascript',
  binary: 'binData',
  document: 'object',
  boolean: 'bool',
};

/**
 * Decimals given as text become `Decimal128` calls, so that their digits don't pass through a
 * double.
 */
export const toValueOfType = (value: unknown, bsonType: unknown): unknown =>
  bsonType === 'decimal' && typeof value === 'string' && !value.startsWith('$__')
    ? call('Decimal128', value)
    : toShellValue(value);

const writeMetadata = (options: unknown): Values => {
  const metadata = writeEncryption(getFirstRow(options));
  // Without a key and an algorithm there is nothing to inherit, so the keyword is dropped.
  return { encryptMetadata: Object.values(metadata).every(isBlank) ? undefined : metadata };
};

/** A key is a list of UUIDs, or a pointer to the field that holds its name. */
const writeEncryption = ({ keyId, algorithm }: Values): Values => {
  const text = textOf(keyId)?.trim() ?? '';
  // Takes the bare UUID out of any wrapping, such as `UUID("…")`. Text without one is used as it
  // is, trimmed.
  const keys = text.split(',').map((key) => call('UUID', /[\da-f-]{32,36}/i.exec(key)?.[0] ?? key.trim()));

  return { keyId: text.startsWith('/') ? text : text ? keys : undefined, algorithm: algorithm || undefined };
};

/**
 * A switched-off schema hides everything below it, so encrypted fields in it don't count.
 */
export const isSchemaIncludeFle = (schema: JsonSchema): boolean =>
  !isOff(schema) &&
  (schema['encrypt'] === true ||
    schema['encryptMetadata'] === true ||
    listNamedSchemas(schema['properties']).some(([, child]) => isSchemaIncludeFle(child)));
