/*
 * Checks the marks that fields show for their keys, how key lists follow their fields, and the
 * names under which keys appear. The tests share plain fields, an entity whose keys name them by
 * id, and a target whose descriptors say which lists are composite keys. Variants are spread into
 * new objects, so the shared ones keep their values for later tests.
 */
import { describe, expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Extended, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { field, referTo } from '../../testing/documentModels.ts';
import { removeFromCompositeKeys, reorganizeCompositeKeys, sortCompositeKeys } from './compositeKeys.ts';
import { getFieldNameHelper } from './keyFieldNames.ts';
import { getFieldKey } from './keyMarks.ts';

/**
 * Without `abbr` a list is marked PK. The blank one given for `compositeUniqueKey` below is
 * trimmed to nothing and falls back to UK.
 */
const keyList = (fieldKeyword: string, more: object = {}): PropertyDescriptor => ({
  fieldKeyword,
  fieldType: 'tagInput',
  isCompositeKey: true,
  ...more,
});
/** A relational target: constraints with several columns, and a partition key. */
const target: TargetConfigs = {
  ...jsonTarget,
  collectionLevelConfigJSON: [
    {
      tabName: 'Details',
      structure: [
        { fieldKeyword: 'primaryKey', fieldType: 'group', structure: [keyList('compositePrimaryKey')] },
        keyList('compositePartitionKey', { abbr: 'PK', types: [{ name: 'range', abbr: 'R' }] }),
        keyList('compositeUniqueKey', { abbr: ' ' }),
      ],
    },
  ],
};

const [a, b, c] = ['a', 'b', 'c'].map((id): Field => ({ id, type: 'string', name: id })) as [Field, Field, Field];
/**
 * c stands before a, against the order of the fields, so that key order and field order give
 * different results.
 */
const constraint = { id: 'constraint', compositePrimaryKey: [{ keyId: 'c' }, { keyId: 'a' }] };
const entity: Entity = {
  id: 'entity',
  collectionName: 'Entity',
  properties: [a, b, c],
  primaryKey: [constraint],
  compositePartitionKey: [{ keyId: 'b', type: 'range' }],
};

describe('the marks of a field', () => {
  const relationship = (id: string, ends: Partial<RelationshipRecord>): RelationshipRecord => ({
    id,
    name: id,
    relationshipType: 'Foreign Key',
    ...ends,
  });
  // The first and third both have a as parent, which must give one RK. The second has a as child
  // of a master, hence MC instead of FK.
  const relationships = [
    relationship('1', { parentField: [['entity', 'a']], childField: [['x', 'y']] }),
    relationship('2', { childField: [['entity', 'a']], relationshipType: 'Foreign Master' }),
    relationship('3', { parentField: [['entity', 'a']] }),
  ];
  // The entity's row for b has the type `range`, abbreviated R. Mark and type form one group, so
  // "PK, R" stays whole even where only the first group is shown.
  const inPartition = { compositeKey: ['compositePartitionKey'], compositePartitionKey: true };
  const several = { ...target, featuresConfigJSON: { enableKeysMultipleAbrr: true } };

  // No relationship ends at b, so these texts come from keys alone. Without the feature only the
  // first group stays: `ptk` before `uk` gives PTK. A keyword without a descriptor counts as PK.
  test.each<[TargetConfigs, Partial<Extended<Field>>, string]>([
    [target, {}, ''],
    [target, { primaryKey: true, unique: true }, 'PK'],
    [several, { primaryKey: true, unique: true }, 'PK, UK'],
    [target, { partitionKey: true, unique: true }, 'PTK'],
    [target, inPartition, 'PK, R'],
    [target, { compositeKey: ['compositeUniqueKey'], compositeUniqueKey: true }, 'UK'],
    [target, { compositeKey: ['unknown'], unknown: true }, 'PK'],
  ])('%#', (targetOfField, marks, text) => {
    const field = { ...b, ...marks };

    expect(getFieldKey(targetOfField, { field, entity, relationships, path: ['entity', 'b'] })).toBe(text);
  });

  test('tell what refers to it, and what it refers to, each once', () => {
    expect(getFieldKey(target, { field: a, entity, relationships, path: ['entity', 'a'] })).toBe('RK, MC');
    const field = { ...a, primaryKey: true };
    expect(getFieldKey(target, { field, entity, relationships, path: ['entity', 'a'] })).toBe('PK, RK, MC');
  });
});

test('fields of keys come first, in the order of the keys', () => {
  expect(sortCompositeKeys({ target, fields: [a, b, c], owner: entity })).toEqual([c, a, b]);
});

test('a constraint goes with its last field', () => {
  const remove = (from: Entity, keyId: string) => removeFromCompositeKeys(target, from, new Set([keyId]));

  // The constraint keeps its id while a is left in it. Once a goes too, the whole row is dropped,
  // not kept with an empty list.
  const once = remove(entity, 'c');

  expect(once.primaryKey).toEqual([{ id: 'constraint', compositePrimaryKey: [{ keyId: 'a' }] }]);
  expect(remove(once, 'a').primaryKey).toEqual([]);
});

test('keys follow fields that were spread over several entities', () => {
  const moved: Entity = { id: 'other', collectionName: 'Other', properties: [c] };

  // The constraint is split: each entity gets the part whose field it has, under the same id. b
  // hasn't moved, so neither has the partition key.
  const [first, second] = reorganizeCompositeKeys(target, [{ ...entity, properties: [a, b] }, moved]);

  expect(first?.primaryKey).toEqual([{ id: 'constraint', compositePrimaryKey: [{ keyId: 'a' }] }]);
  expect(first?.compositePartitionKey).toEqual(entity.compositePartitionKey);
  expect(second?.primaryKey).toEqual([{ id: 'constraint', compositePrimaryKey: [{ keyId: 'c' }] }]);
});

test('a key is shown with the names around its field, also inside of a definition', () => {
  const home = referTo('address', 'home');
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    idToNameHashTable: { gone: 'old name' },
    definitions: {
      id: 'definitions',
      properties: [field('address', 'document', { name: 'Address', properties: [c, home] })],
    },
  };
  const name = (keyId: string) => getFieldNameHelper({ fields: [a, home], keyId, model });

  // c is reached through the reference, hence the prefix. `gone` is no field any more and takes
  // its name from the hash table, while `never` is in neither.
  expect([name('a'), name('c'), name('gone'), name('never')]).toEqual(['a', 'home.c', 'old name', '']);
});

test('a key is found behind definitions that multiply without end', () => {
  // Each definition refers twice to the next, so 40 of them make 2^40 paths, about a trillion. A
  // search that follows every path would not finish.
  const properties = Array.from({ length: 40 }, (_, at) =>
    field(`d${at}`, 'document', {
      properties: [referTo(`d${at + 1}`, `left${at}`), referTo(`d${at + 1}`, `right${at}`)],
    }),
  );
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    definitions: { id: 'definitions', properties },
  };

  expect(getFieldNameHelper({ fields: [referTo('d0', 'first'), a], keyId: 'a', model })).toBe('a');
});
