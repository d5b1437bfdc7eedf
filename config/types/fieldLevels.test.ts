import { describe, expect, test } from 'vitest';
import type { DependencyContext } from '../descriptors/checkDependency.ts';
import type { FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import { filterConfig } from '../descriptors/filterConfig.ts';
import { couchbaseFieldLevel } from './couchbase/fieldLevel.ts';
import { dynamoDbFieldLevel } from './dynamoDb/fieldLevel.ts';
import { jsonFieldLevel } from './json/fieldLevel.ts';
import { mongoDbFieldLevel } from './mongoDb/fieldLevel.ts';

/** What the pane shows of a field: its properties in order, by keyword. */
const shown = (level: FieldLevelConfig, field: { readonly type: string }, context?: DependencyContext) =>
  filterConfig({ descriptors: level.structure[field.type] ?? [], item: field, context });

const keywords = (...request: Parameters<typeof shown>) => shown(...request).map(({ fieldKeyword }) => fieldKeyword);
const property = (keyword: string, ...request: Parameters<typeof shown>) =>
  shown(...request).find(({ fieldKeyword }) => fieldKeyword === keyword);

const levels = {
  JSON: jsonFieldLevel,
  MONGODB: mongoDbFieldLevel,
  DYNAMODB: dynamoDbFieldLevel,
  COUCHBASE: couchbaseFieldLevel,
};

describe.each(Object.entries(levels))('fields of %s', (_, level) => {
  const types = Object.keys(level.options);

  test('every type that is offered has properties, a template and a mark', () => {
    expect(types.filter((type) => !level.structure[type]?.length)).toEqual([]);
    expect(types.filter((type) => !level.defaultsValue[type])).toEqual([]);
    expect(types.filter((type) => !level.abbreviations[type])).toEqual([]);
  });

  test('a new field is of the type that was chosen, in the family that the type belongs to', () => {
    for (const type of types) {
      const template = level.defaultsValue[type];
      expect(template?.['childType'] ?? template?.['type']).toBe(type);
      expect(template?.['type']).toBe(level.parentChildMap.childOf[type] ?? type);
    }
  });

  test('whatever the draft, a keyword is asked for once', () => {
    for (const dbVersion of ['draft-04', 'draft-06', 'draft-07', '2019-09', '2020-12']) {
      for (const type of Object.keys(level.structure)) {
        const list = keywords(level, { type }, { model: { dbVersion } }).filter(Boolean);
        expect(list).toEqual([...new Set(list)]);
      }
    }
  });
});

test('JSON: the draft decides on the kind of an exclusive bound, and a whole number asks for its sample first', () => {
  const old = { model: { dbVersion: 'draft-04' } };
  expect(property('exclusiveMinimum', jsonFieldLevel, { type: 'number' }, old)?.fieldType).toBe('checkbox');
  expect(
    property('exclusiveMinimum', jsonFieldLevel, { type: 'number' }, { model: { dbVersion: '2020-12' } })?.fieldType,
  ).toBe('numeric');

  const order = (type: string) =>
    keywords(jsonFieldLevel, { type }, old).filter((keyword) => keyword === 'sample' || keyword === 'fakerFunction');
  expect(order('integer')).toEqual(['sample', 'fakerFunction']);
  expect(order('number')).toEqual(['fakerFunction', 'sample']);
});

test('MongoDB: an array can be a foreign master only, and says how long it may get', () => {
  expect(property('relationshipType', mongoDbFieldLevel, { type: 'array' })?.options).toEqual(['', 'Foreign Master']);
  expect(property('relationshipType', mongoDbFieldLevel, { type: 'string' })?.options).toContain('Foreign Key');
  expect(keywords(mongoDbFieldLevel, { type: 'array' })).toContain('quantification');
});

test('DynamoDB: a key attribute shows that it is one, any other string may hold JSON', () => {
  const plain = { type: 'string' };
  const key = { type: 'string', partitionKey: true };

  expect(property('partitionKey', dynamoDbFieldLevel, key)?.disabled).toBe(true);
  expect(property('subtype', dynamoDbFieldLevel, key)).toBeUndefined();
  expect(property('partitionKey', dynamoDbFieldLevel, plain)).toBeUndefined();
  expect(property('subtype', dynamoDbFieldLevel, plain)).toBeDefined();
});

test('DynamoDB: a JSON text has types of its own, with all that other types have', () => {
  const { structure, options, defaultsValue, parentChildMap } = dynamoDbFieldLevel;
  const inner = parentChildMap.subtypes['string']?.['object']?.childValueType ?? [];

  expect(inner).toEqual(parentChildMap.contain['jsonArray']);
  expect(inner.every((type) => structure[type] && options[type] && defaultsValue[type])).toBe(true);
});

test('Couchbase: the field that holds the document key follows the bucket, and only a string has segments', () => {
  const key = { type: 'string', key: true, primaryKey: true };
  const locked = shown(couchbaseFieldLevel, key).filter(({ disabled }) => disabled);

  expect(locked.map(({ fieldKeyword }) => fieldKeyword)).toEqual(
    expect.arrayContaining(['name', 'type', 'required', 'primaryKey', 'foreignCollection', 'relationshipName']),
  );
  expect(keywords(couchbaseFieldLevel, key)).toContain('primaryKeyStructure');
  expect(keywords(couchbaseFieldLevel, { ...key, type: 'number' })).not.toContain('primaryKeyStructure');
});
