/*
 * Turns the JSON that describes a MongoDB collection into a drafted entity, and that into parts of
 * a model. The validator is searched for in the content, reduced to one schema by
 * readQueryValidator, and then drafted recursively: draftSchema hands objects to draftMembers,
 * arrays to draftItems and alternatives to draftChoices, which lead back to it. Numbers have to be
 * plain before this descent. Long ones travel as marked texts until draftValidator unmarks them in
 * the finished fields. A validator that a schema can't hold completely leads to a warning, not to
 * a failure.
 */
import { fromExtendedJson } from '../../common/bson/extendedJson.ts';
import { markLongNumber, unmarkLongNumbers } from '../../common/bson/longNumbers.ts';
import { capitalize } from '../../common/capitalize.ts';
import { mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { getNewGuid } from '../../model/ids.ts';
import {
  isBlank,
  isRecord,
  listOrEmpty,
  listRows,
  omit,
  ownValue,
  pick,
  recordOrEmpty,
  textOf,
} from '../../model/objects.ts';
import { readExtendedJson } from '../drafts/typedValues.ts';
import { listOwnNamed, listPatterns } from '../jsonSchema/branchNames.ts';
import { withItemsAsChoice } from '../jsonSchema/itemsOfAll.ts';
import { choiceKeywords } from '../jsonSchema/keywords.ts';
import { withNoneOfOthers } from '../jsonSchema/noneOfOthers.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { type EntityDraft, type FieldDraft, type Values, withValues } from '../drafts/draft.ts';
import { withIds } from '../drafts/locate.ts';
import { isNumberKind, type ValueKind } from '../drafts/valueKinds.ts';
import type { ReadRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { getNameWithoutExtension } from '../reading/sourceFile.ts';
import { findUndeclared, listAlternatives, withoutPlaceholders } from '../jsonSchema/readNode.ts';
import { readDependentSchemas } from '../jsonSchema/readKeywords.ts';
import { getKindOfValue } from '../../modelling/fieldTypes/jsonTypes.ts';
import { readCollation } from './collation.ts';
import { type IndexRecord, withIndexes } from './indexes.ts';
import { noteServer } from './noteServer.ts';
import { readQueryValidator } from './readQueryValidator.ts';
import { readViews } from './readViews.ts';
import { withNamedFields } from './sampledFields.ts';
import { readFromPCRE2 } from './serverPatterns.ts';

/** Whether the file is a validator by itself, the options of a collection, or a dump's description of one. */
export const isValidatorFile = (content: unknown): content is Values =>
  isRecord(content) && findValidator(content) !== undefined;

export const readValidator = (request: ReadRequest, given: Values): ReadResult => {
  const { target, file } = request;
  // This has to come before the validator is read: a wrapped number such as `{ $numberInt: '5' }`
  // has only a key with a dollar, so readQueryValidator would take it for an operator that it
  // doesn't know.
  const content = withPlainNumbers(given) as Values;
  const options = isRecord(content['options']) ? content['options'] : content;
  // An empty validator has no conditions, so readQueryValidator returns an empty schema with
  // `isWhole` true, and no warning is given.
  const validator = findValidator(content) ?? {};
  const { schema, isWhole } = readQueryValidator(validator);
  const name =
    textOf(content['collectionName'] ?? content['name'] ?? schema['title']) ?? getNameWithoutExtension(file.name);
  const warnings: ReadWarning[] = [];
  const warn = (warning: ReadWarning) => void warnings.push(warning);
  const isFromServer = isDumped(content);
  if (isFromServer && 'viewOn' in options) {
    // The dump of a view ends here, before any field is drafted. Its source may be a collection of
    // the current model or one from the parts that were read earlier.
    const collections = [request.model, ...request.earlier].flatMap((parts) => parts.collections ?? []);
    const views = readViews(request, [{ name, options }], { collections, warn });
    return { parts: { views }, warnings };
  }

  if (!isWhole) warn({ message: getTargetText(target, 'READING___VALIDATOR_REDUCED', { name }) });
  // MongoDB creates the `_id_` index with a collection by itself, so it isn't taken over.
  const indexes = listRows(content['indexes']).filter(
    (index): index is IndexRecord => isRecord(index['key']) && index['name'] !== '_id_',
  );
  // A dumped collection without a validator gets only its collation. Through draftValidator it
  // would also get a validation level and action, as if it had rules. For the same reason its id
  // is missing from `describedIds`.
  const isValidated = !isFromServer || Object.keys(validator).length > 0;
  const { fields, values } = isValidated
    ? draftValidator(schema, options)
    : { fields: [], values: readCollation(options['collation']) };
  const known = withIds(isFromServer ? withNamedFields(fields, { indexes, options }) : fields);
  const entity = withIndexes({ id: getNewGuid(), name, fields: known, values }, { target, indexes, warn });
  const { parts, ...built } = buildParts(request, { entities: [entity] }, warnings);
  // noteServer sees the collections that were just built in place of those in the request's model.
  const model = { ...request.model, collections: parts.collections ?? [] };
  const read = { target, model, validator, isNamed: isFromServer };
  const collections = model.collections.map((each) => (hasValidators(target) ? noteServer(each, read) : each));
  return { ...built, parts: { ...parts, collections }, describedIds: isValidated ? [entity.id] : [] };
};

const hasValidators = ({ target }: TargetConfigs): boolean => target.link === 'MONGODB';

/** Reads the fields and the properties of a collection from its `$jsonSchema` and the options around it. */
export const draftValidator = (given: Values, options: Values): Pick<EntityDraft, 'fields' | 'values'> => {
  // The function is exported and may get a schema that still has wrapped numbers. A second pass
  // over plain ones leaves them as they are.
  const schema = withPlainNumbers(given) as Values;
  // The server's defaults, which refuse every document that breaks the validator.
  const { validationLevel = 'strict', validationAction = 'error' } = options;

  return {
    fields: draftMembers(schema)
      .map((field) => (field.name === '_id' ? asKey(field) : field))
      .map((field) => unmarkLongNumbers(field) as FieldDraft),
    values: {
      ...pick(schema, ['description', 'minProperties', 'maxProperties']),
      ...readDependentSchemas(schema),
      ...(typeof schema['additionalProperties'] === 'boolean' && pick(schema, ['additionalProperties'])),
      ...readEncryption(schema['encryptMetadata'], 'encryptMetadata', 'encryptMetadataOptions'),
      ...readCollation(options['collation']),
      validationLevel: capitalize(String(validationLevel)),
      validationAction: capitalize(String(validationAction)),
    },
  };
};

/** A closed schema has to list `_id`, and mostly says no more of it. */
const asKey = (field: FieldDraft): FieldDraft =>
  withValues(field.kind === 'any' ? { ...field, children: [{ kind: 'objectId' }] } : field, { primaryKey: true });

/** The schema, with the conditions of the query that it stands in. A dumped collection may have none. */
const findValidator = (content: Values): Values | undefined => {
  // The first shape that fits wins: a bare schema, a `$jsonSchema` with the operators beside it, a
  // query, a validator held further inside, and last a dump without one. That dump yields `{}`,
  // which still counts as found, so isValidatorFile accepts it; undefined makes it reject the
  // content.
  const { $jsonSchema } = content;
  const isBare = content['bsonType'] === 'object' && isRecord(content['properties']) && !('$schema' in content);
  if (isBare) return { $jsonSchema: content };
  // A file may have the name and the indexes of the collection beside it.
  if (isRecord($jsonSchema))
    return Object.fromEntries(Object.entries(content).filter(([operator]) => operator.startsWith('$')));
  if (isQuery(content)) return content;

  return findHeldValidator(content) ?? (isDumped(content) ? {} : undefined);
};

const findHeldValidator = ({ options, validator }: Values): Values | undefined => {
  // A `validator` member decides the matter: if it is a record but neither a schema nor a query,
  // `options` isn't searched any more.
  if (isRecord(validator)) return isRecord(validator['$jsonSchema']) || isQuery(validator) ? validator : undefined;

  return isRecord(options) ? findHeldValidator(options) : undefined;
};

/** Any document may have members with dollars. Only a query consists of operators, or of fields with nothing else. */
const isQuery = (content: Values): boolean => {
  // `{ age: { $gte: 18 } }` is a query. `{ _id: { $oid: '...' }, age: 3 }` is not, as `$oid` isn't
  // one of the listed operators and 3 isn't a record. Empty content isn't a query either.
  const conditions = Object.entries(content);
  const isCondition = ([path, condition]: readonly [string, unknown]): boolean =>
    /^\$(?:and|or|nor|expr)$/.test(path) ||
    (isRecord(condition) && Object.keys(condition).some((name) => /^\$(?:exists|type|eq|ne|n?in|[gl]te?)$/.test(name)));
  return conditions.length > 0 && conditions.every(isCondition);
};

/** What a dump writes beside the documents of a collection. */
const isDumped = ({ options, indexes, ...content }: Values): boolean =>
  isRecord(options) && Array.isArray(indexes) && ['uuid', 'collectionName'].some((key) => key in content);

/** A dump writes each number as an object with its type. Long ones become marked texts, as in any document. */
const withPlainNumbers = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(withPlainNumbers);
  if (!isRecord(value)) return value;

  const { kind = '', sample } = readExtendedJson(value) ?? {};
  // Only numbers are unwrapped. Other typed values, such as dates, keep their form and are just
  // walked through member by member.
  if (isNumberKind(kind) && sample !== undefined) return markLongNumber(sample) ?? sample;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, withPlainNumbers(member)]));
};

/**
 * With `a` in `properties` and `required: ['a', 'b']`, `a` becomes a required field with its own
 * type, and `b` a required field that allows any type. Fields for name patterns and the choices
 * follow after them.
 */
const draftMembers = (schema: Values): readonly FieldDraft[] => {
  const required = listOrEmpty(schema['required']);
  const draftAll = (
    members: readonly (readonly [string, Values])[],
    valuesOf: (name: string) => Values,
  ): readonly FieldDraft[] =>
    members.map(([name, member]) => withValues({ ...draftValue(member), name }, valuesOf(name)));

  const patterns = listPatterns(schema).map(([name, member]) => [readFromPCRE2(name), member] as const);
  return withDependencies(schema, [
    ...draftAll(listOwnNamed(schema, 'properties'), (name) => ({ required: required.includes(name) })),
    ...findUndeclared(schema, required.map(String)).map(draftOnlyRequired),
    ...draftAll(patterns, () => ({ isPatternField: true })),
    ...draftChoices(schema, (subschema) => withRequiredOf(schema, subschema)),
  ]);
};

/**
 * `complete` lets the caller add to an alternative what only the schema around it says:
 * draftMembers passes the types of required fields, draftSchema the type itself.
 */
const draftChoices = (schema: Values, complete: (subschema: Values) => Values): readonly FieldDraft[] =>
  choiceKeywords
    .filter((choice) => choice in schema)
    .map((choice) => ({
      kind: 'choice',
      choice,
      children: withNoneOfOthers(listAlternatives(schema, choice)).map((subschema) => draftSchema(complete(subschema))),
    }));

/** A model has the fields that a field depends on by their ids. */
const withDependencies = (schema: Values, fields: readonly FieldDraft[]): readonly FieldDraft[] => {
  const lists = recordOrEmpty(schema['dependencies']);
  const names = new Set(Object.entries(lists).flatMap(([name, others]) => [name, ...listOrEmpty(others)]));
  // The ids exist before the fields are mapped, because a field may depend on one that comes
  // later. `{ card: ['address'] }` gives both names an id, and `card` gets the id of `address` in
  // its `dependencies`. Fields without a part in this have no id yet.
  const ids = new Map([...names].map((name) => [name, getNewGuid()]));

  return fields.map((field) => {
    const others = listOrEmpty(ownValue(lists, field.name ?? '')).flatMap((name) => ids.get(name) ?? []);
    const known = { ...field, id: ids.get(field.name) };
    return others.length > 0 ? withValues(known, { dependencies: others }) : known;
  });
};

const draftOnlyRequired = (name: string): FieldDraft => withValues({ ...draftValue({}), name }, { required: true });

/** A schema without a type allows any, not only the type that a target presumes. */
const draftValue = (schema: Values): FieldDraft => {
  const draft = draftSchema(schema);
  if (draft.kind !== 'any') return draft;

  // A field of kind `any` gets one child for the types in `kinds`, with the document among them
  // open to further fields. The recursion ends there, as this schema has neither members nor
  // items.
  const { children } = draftSchema({ bsonType: ['string', ...Object.keys(kinds)], additionalProperties: true });
  return { ...draft, children };
};

/** Empty schemas only hold the places of a choice's alternatives, and one for all items says nothing. */
const draftItems = (schema: Values): readonly FieldDraft[] => {
  const { items } = schema;
  // In a plain tuple such as `[{}, { bsonType: 'int' }]` the empty schema is kept, or the second
  // item would move to the first position. Beside a choice, or as the one schema for all items, an
  // empty schema is dropped.
  const keepsPlaces = !Array.isArray(items) || choiceKeywords.some((choice) => choice in schema);

  return listRows([items, schema['additionalItems']].flat())
    .filter((item) => !keepsPlaces || !isBlank(item))
    .map(draftValue);
};

/**
 * A subschema may require fields that only its parent describes. In a model, the field itself is marked as required.
 */
const withRequiredOf = ({ properties }: Values, subschema: Values): Values => {
  const { required, properties: own } = subschema;
  if (!isRecord(properties) || !Array.isArray(required)) return subschema;

  // With `a` described as `int` in the parent, the subschema `{ required: ['a'] }` gets `a` with
  // `bsonType: ['int']`. Without it, draftMembers would find `a` undeclared and allow any type.
  // Only the type is copied, and what the subschema itself says of a field wins.
  const types = mapValues(pick(properties, required.map(String)), (member) => ({ bsonType: getTypeNames(member) }));
  return { ...subschema, properties: { ...types, ...(isRecord(own) && own) } };
};

const draftSchema = (schema: Values): FieldDraft => {
  const { encrypt, encryptMetadata } = schema;
  // Of an encrypted field only the type is described. Keywords beside `encrypt` aren't read, apart
  // from those of the encryption itself.
  const described = isRecord(encrypt) ? pick(encrypt, ['bsonType']) : withItemsAsChoice(schema);
  const own = Object.entries(omit(described, structural)).filter(
    ([keyword, value]) => !keyword.startsWith('additional') || typeof value === 'boolean',
  );
  const { pattern } = described;
  const values = {
    ...Object.fromEntries(own),
    ...(typeof pattern === 'string' && { pattern: readFromPCRE2(pattern) }),
    ...readEncryption(encrypt ?? encryptMetadata, 'encrypt', 'encryptionOptions'),
  };

  // Type names that `kinds` doesn't have are dropped, and if none is left the kind is `any`. One
  // kind becomes the field itself, while `['int', 'null']` becomes a `multiple` with an `int32`
  // and a `null` below it.
  const named = getTypeNames(described).flatMap((type) => ownValue(kinds, type) ?? []);
  const drafts = (named.length > 0 ? named : (['any'] as const)).map((kind): FieldDraft => {
    if (kind === 'document')
      return { kind, values: { ...values, ...readDependentSchemas(described) }, children: draftMembers(described) };
    if (kind === 'array') return { kind, values, children: draftItems(described) };
    return named.length > 1 ? { kind, values: withOwnEntries(values, kind) } : { kind, values };
  });
  const [only] = drafts;
  const draft: FieldDraft = only && drafts.length === 1 ? only : { kind: 'multiple', values, children: drafts };
  // draftMembers has already drafted the choices of an object as its children, so adding them here
  // would repeat them.
  if (drafts.some(({ kind }) => kind === 'document')) return draft;

  // An alternative that names no type has the types of the schema around it.
  const bsonType = getTypeNames(described);
  const hasPlaceholders = listRows(described['items']).some(isBlank);
  const ofSameType = (subschema: Values) => {
    const own = hasPlaceholders ? withoutPlaceholders(subschema) : subschema;
    return getTypeNames(own).length > 0 ? own : { ...own, bsonType };
  };
  // Without a type of its own, `{ anyOf: [{ bsonType: 'int' }, { bsonType: 'null' }] }` already
  // got both kinds from getTypeNames. Such a choice is left out, as it would say the same again.
  const saidByTypes = ['anyOf', 'oneOf'].filter((choice) => listRows(described[choice]).every(isOnlyType));
  return { ...draft, choices: draftChoices(omit(described, saidByTypes), ofSameType) };
};

const isOnlyType = (schema: Values): boolean =>
  Object.keys(schema).every((key) => key === 'bsonType' || key === 'type');

/** For a field with several types: the values that belong to one of them. */
const withOwnEntries = (values: Values, kind: ValueKind): Values => {
  // Values in JSON don't tell one kind of number from another. For the types `string`, `int` and
  // `double` and the enum `['a', 1]`, the text stays with the string, and 1 with both number
  // kinds.
  const type = isNumberKind(kind) ? 'number' : kind;

  return Array.isArray(values['enum'])
    ? { ...values, enum: values['enum'].filter((entry) => getKindOfValue(entry) === type) }
    : values;
};

/**
 * Keywords that draftSchema doesn't copy into the values of a field. Types return as its kind,
 * members as its children, `encrypt` as a flag with options, and `dependencies` as lists of ids.
 */
const structural = ['type', 'bsonType', 'properties', 'required', 'name', 'code', 'id', 'encrypt', 'dependencies'];

/** If a schema names no type, its members, values or alternatives tell the type. */
const getTypeNames = (schema: unknown): readonly string[] => {
  if (!isRecord(schema)) return [];

  // An explicit type wins over anything that could be inferred. Else `items` means an array,
  // members mean an object, and only then do values and alternatives count: `{ enum: ['a', 1] }`
  // gives `string` and `number`.
  const named = schema['bsonType'] ?? schema['type'];
  if (named !== undefined) return [named].flat().map(String);
  if ('items' in schema) return ['array'];
  if (['properties', 'patternProperties', 'required'].some((key) => key in schema)) return ['object'];

  const entries = Array.isArray(schema['enum']) ? schema['enum'].map(getKindOfValue) : [];
  return [
    ...new Set([
      ...entries,
      ...listRows([schema['oneOf'], schema['anyOf'], schema['allOf']].flat()).flatMap(getTypeNames),
    ]),
  ];
};

const readEncryption = (encryption: unknown, flag: string, optionsKeyword: string): Values => {
  if (!isRecord(encryption)) return {};

  const { keyId, algorithm } = encryption;
  // Several keys end up in one text, separated by commas. Without keys and algorithm only the flag
  // is set, and no options record is made.
  const keys = [fromExtendedJson(keyId) ?? []].flat().map((key) => toKeyText(key));
  const options = { ...(keys.length > 0 && { keyId: keys.join(', ') }), ...(algorithm !== undefined && { algorithm }) };
  return {
    [flag]: true,
    ...(Object.keys(options).length > 0 && { [optionsKeyword]: { id: getNewGuid(), ...options } }),
  };
};

/** A key is a UUID, or a pointer to the field that holds its name. */
const toKeyText = (key: unknown): string => String(isRecord(key) ? (key['$uuid'] ?? key) : key);

/**
 * Holds names from BSON and from JSON Schema, so `bool` and `boolean` both lead to one kind. The
 * keys also serve draftValue as the list of types for a field without one: an entry added here
 * widens those fields too.
 */
const kinds: Readonly<Record<string, ValueKind>> = {
  object: 'document',
  array: 'array',
  string: 'string',
  bool: 'boolean',
  boolean: 'boolean',
  null: 'null',
  int: 'int32',
  long: 'int64',
  double: 'double',
  number: 'number',
  decimal: 'decimal',
  date: 'dateTime',
  timestamp: 'timestamp',
  objectId: 'objectId',
  binData: 'binary',
  regex: 'regex',
  javascript: 'code',
  javascriptWithScope: 'codeWithScope',
  symbol: 'symbol',
  minKey: 'minKey',
  maxKey: 'maxKey',
};
