/*
 * Checks type conversion between targets, from single fields up to a whole model. Single fields go
 * through convertFieldType, lists with children through convertFieldTypes, and models through
 * convertTypesToTarget, whose sliced work atOnce runs to its result. The expectations rest on the
 * configurations of the built-in targets and of an example relational plugin, so a change there
 * can alter them.
 */
import { describe, expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import {
  builtInTargets,
  couchbaseTarget,
  dynamoDbTarget,
  jsonTarget,
  mongoDbTarget,
  polyglotTarget,
} from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Extended, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { getFieldByType } from '../items/newFields.ts';
import { field, itemOf, referTo } from '../../testing/documentModels.ts';
import { convertTypesToTarget } from './convertModel.ts';
import { convertFieldType, convertFieldTypes } from './convertTypes.ts';

/**
 * Creates a new field of the source type, lets the given values override its defaults, and sums up
 * the converted field as type, mode and format. Empty parts are left out, so "timestamp_ntz
 * datetime" is a type with a mode, while "string date-time" is a type with a format.
 */
const convert = (
  from: TargetConfigs,
  to: TargetConfigs,
  type: string,
  values: Partial<Extended<Field>> = {},
): string => {
  const field = { id: 'a', ...getFieldByType({ target: from, type }), ...values };
  const converted = convertFieldType({ from, to }, field);
  return [typeOf(converted), converted.mode, converted.format].filter(Boolean).join(' ');
};

test.each([
  [mongoDbTarget, 'date', {}, 'string date-time', 'string date-time', 'timestamp_ntz datetime'],
  [mongoDbTarget, 'numeric', { mode: 'integer32' }, 'integer', 'number', 'integer int'],
  [mongoDbTarget, 'numeric', { mode: 'decimal128' }, 'number', 'number', 'number decimal'],
  [mongoDbTarget, 'objectId', {}, 'string', 'string', 'varchar varchar'],
  [mongoDbTarget, 'document', {}, 'object', 'map', 'object'],
  [mongoDbTarget, 'binary', {}, 'string', 'binary', 'binary varbinary'],
  [polyglotTarget, 'date', {}, 'string date', 'string date', 'date'],
  [polyglotTarget, 'integer', { mode: 'bigint' }, 'integer', 'number', 'integer bigint'],
  [polyglotTarget, 'boolean', {}, 'boolean', 'boolean', 'boolean'],
  [dynamoDbTarget, 'stringSet', {}, 'array', 'stringSet', 'array'],
])('%#. a field of one target finds its type in others', (from, type, values, json, dynamoDb, vodaravo) => {
  // The order of these targets must match the last three columns of the table.
  const types = [jsonTarget, dynamoDbTarget, polyglotTarget].map((to) => convert(from, to, type, values));
  expect(types).toEqual([json, dynamoDb, vodaravo]);
});

// These JSON fields have no mode, so one in the result was chosen during the conversion, such as
// integer64 for an integer. A format can decide the type as well: a string with the format date
// becomes a date, and the format is gone.
test.each([
  ['string', { format: 'date' }, 'date'],
  ['string', {}, 'string'],
  ['integer', {}, 'numeric integer64'],
  ['number', {}, 'numeric double'],
  ['object', {}, 'document'],
])("JSON's %s %j becomes %s of MongoDB", (type, values, expected) => {
  expect(convert(jsonTarget, mongoDbTarget, type, values)).toBe(expected);
});

describe('a JSON text', () => {
  // A string whose subtype says that it holds an object, with the content described by children
  // that have JSON types.
  const text: Field = {
    id: 'text',
    type: 'string',
    childType: 'string',
    subtype: 'object',
    properties: [{ id: 'size', type: 'jsonNumber', name: 'size' }],
  };

  test('is what it holds where a target has documents', () => {
    const [converted] = convertFieldTypes({ from: dynamoDbTarget, to: mongoDbTarget }, [text]);
    expect(converted).toMatchObject({ type: 'document', properties: [{ type: 'numeric', name: 'size' }] });
  });

  // Children of a parent that holds JSON are converted by their JSON kind instead of by the
  // target's ordinary types, so the number stays a jsonNumber.
  test('keeps types of its own inside', () => {
    const [converted] = convertFieldTypes({ from: dynamoDbTarget, to: dynamoDbTarget }, [text]);
    expect(converted).toMatchObject({
      subtype: 'object',
      properties: [{ type: 'jsonNumber', physicalType: 'string' }],
    });
  });
});

// Both alternatives become number in Couchbase. Duplicates are dropped by type, which leaves one
// alternative, and the field takes over its type but keeps its own id and name.
test('types that are one in the other target leave an ordinary field', () => {
  const field: Field = {
    id: 'a',
    type: 'multiple',
    name: 'size',
    multipleTypes: [
      { id: 'b', type: 'numeric', childType: 'integer' },
      { id: 'c', type: 'numeric', childType: 'number' },
    ],
  };
  const converted = convertFieldType({ from: jsonTarget, to: couchbaseTarget }, field);
  expect(converted).toMatchObject({ id: 'a', name: 'size', type: 'numeric', childType: 'number' });
  expect(converted).not.toHaveProperty('multipleTypes');
});

describe('a whole model', () => {
  // The definition and the reference point at one another by ids, so the conversion must leave
  // both links intact.
  const address = field('address', 'document', {
    definitionRefs: [['person', 'home']],
    properties: [field('zip', 'string', { required: true })],
  });
  const home = referTo('address', 'home');
  const model: Model = {
    id: 'model',
    appTarget: 'MONGODB',
    modelName: 'People',
    dbVendor: 'MongoDB',
    dbVersion: 'v7.x',
    collections: [
      {
        id: 'person',
        collectionName: 'person',
        properties: [
          field('_id', 'objectId', { primaryKey: true }),
          field('born', 'date'),
          field('tags', 'array', { properties: [itemOf('tag', 'string')] }),
          home,
        ],
        definitions: { id: 'own', type: 'definitions', properties: [field('size', 'numeric')] },
      },
    ],
    definitions: { id: 'definitions', type: 'definitions', properties: [address] },
  };

  test.each(builtInTargets.map((to) => [to.target.name, to] as const))('has only types of %s', (_name, to) => {
    const converted = atOnce(convertTypesToTarget({ from: mongoDbTarget, to }, model));
    const types: string[] = [];
    // Returns the field unchanged, because mapProperties serves just to visit the fields at every
    // depth. References are skipped, as they have no type of the target.
    const collect = (field: Field): Field => {
      if (field.type !== 'reference') types.push(typeOf(field));
      return field;
    };
    const [person] = converted.collections ?? [];
    for (const block of [person, person?.definitions, converted.definitions]) mapProperties(block?.properties, collect);

    expect(converted.appTarget).toBe(to.target.link);
    // Four fields of person with the item of tags, one in its own definitions, and address with
    // its zip make seven. The count shows that no nested field was lost or missed.
    expect(types).toHaveLength(7);
    // Comparing the leftover types with an empty list makes a failure name the types that the
    // target lacks.
    expect(types.filter((type) => !Object.hasOwn(to.fieldConfiguration.options, type))).toEqual([]);
    expect(person?.properties?.map(({ id, name }) => [id, name])).toEqual(
      model.collections?.[0]?.properties?.map(({ id, name }) => [id, name]),
    );
    expect(person?.properties?.at(-1)).toEqual(home);
    expect(converted.definitions?.properties).toMatchObject([{ id: 'address', definitionRefs: [['person', 'home']] }]);
  });
});

describe('in a relational target', () => {
  const lines: Field = { id: 'lines', type: 'array', properties: [{ id: 'line', type: 'string', arrayItem: true }] };
  const address: Field = { id: 'address', type: 'document', properties: [{ id: 'since', type: 'date' }] };
  const describeField = (field: Field): unknown => [
    typeOf(field),
    field.subtype,
    ...(field.properties ?? []).map(typeOf),
  ];

  // Without normalization, the children become jsonString because their converted parent holds
  // JSON. The date since does so too, as a type without a JSON kind of its own counts as a string.
  // With normalization, the parents keep their types and the children get column types such as
  // datetime2.
  test('documents and arrays become JSON, unless they are to become tables', () => {
    const change = { from: mongoDbTarget, to: exampleTarget };

    expect(convertFieldTypes(change, [lines, address]).map(describeField)).toEqual([
      ['json', 'array', 'jsonString'],
      ['json', 'object', 'jsonString'],
    ]);
    expect(convertFieldTypes({ ...change, normalization: true }, [lines, address]).map(describeField)).toEqual([
      ['array', undefined, 'varchar'],
      ['document', undefined, 'datetime2'],
    ]);
  });

  test('a family becomes its default type, unless it is to be kept', () => {
    const change = { from: mongoDbTarget, to: exampleTarget };
    const field = { id: 'photo', type: 'binary' };

    expect(typeOf(convertFieldType(change, field))).toBe('varbinary');
    // The map is keyed by the type of the old field, so other families would still get their
    // defaults.
    expect(typeOf(convertFieldType({ ...change, keepParentTypeConfig: { binary: true } }, field))).toBe('binary');
  });
});

test('converted definitions know where they come from', () => {
  // A converted field is built anew from its type and takes over just a list of known properties.
  // The link, kind and relative path must be among them, or the definition would lose its source.
  const external = { id: 'money', type: 'string', link: 'money.json', kind: 'file', fieldRelativePath: '#/amount' };
  const own = { id: 'own', properties: [{ id: 'count', type: 'numeric', childType: 'integer' }] };
  // The definitionEntityType makes this an entity, so its type object stays even though MongoDB
  // would call it a document. The fields in its own definitions are converted: the integer count
  // gets the mode integer64.
  const polyglot = { id: 'product', type: 'object', definitionEntityType: 'collection', definitions: own };
  const model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    externalDefinitions: { id: 'external', properties: [external] },
    vodaravoDefinitions: { id: 'polyglot', properties: [polyglot] },
  } as Model;

  expect(atOnce(convertTypesToTarget({ from: jsonTarget, to: mongoDbTarget }, model))).toMatchObject({
    externalDefinitions: { properties: [external] },
    vodaravoDefinitions: { properties: [{ ...polyglot, definitions: { properties: [{ mode: 'integer64' }] } }] },
  });
});
