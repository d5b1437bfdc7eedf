/*
 * Checks how relationships are written into fields, which ones are valid or allowed, and how they
 * are made from what a database holds. Many tests share one small model, in which a customer's
 * number is joined to a field that an order reaches only through a reference to a definition.
 * Tests that need another shape spread the model into a new object, so they don't depend on their
 * order.
 */
import { describe, expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { FeaturesConfig } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { linkFields, withRelationships } from './fieldLinks.ts';
import { getRelationshipsFromDB, relationshipDbRef } from './reverseEngineered.ts';
import { checkFieldsAllowRelationshipType, findFieldWithoutKey, isValid } from './rules.ts';

const text = (id: string): Field => ({ id, type: 'string' });

/**
 * The child path passes through a reference: after `buyer` comes the id of the definition,
 * `address`, and then the definition's own field.
 */
const places: RelationshipRecord = {
  id: 'places',
  name: 'places',
  relationshipType: 'Foreign Key',
  parentCollection: 'customer',
  parentField: [['customer', 'number']],
  childCollection: 'order',
  childField: [['order', 'buyer', 'address', 'customerNumber']],
};

/**
 * The field `old` carries links to a relationship that isn't in the list, so linking the fields
 * has to remove them.
 */
const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: 'Shop',
  collections: [
    { id: 'customer', collectionName: 'Customer', properties: [text('number')] },
    {
      id: 'order',
      collectionName: 'Order',
      properties: [
        { id: 'buyer', type: 'reference', refType: 'model', ref: 'address', refIdPath: ['model', 'block', 'address'] },
        { ...text('old'), parentRelationship: 'gone', foreignField: ['gone', 'gone'] },
      ],
    },
  ],
  definitions: {
    id: 'block',
    properties: [{ id: 'address', type: 'document', properties: [text('customerNumber')] }],
  },
  relationships: [places],
};

describe('fields repeat their relationships', () => {
  // Links both entities each time and returns the fields of one: index 0 is the customer, 1 the
  // order.
  const regenerate = (index: number) =>
    linkFields(model, new Set(['customer', 'order'])).collections?.[index]?.properties;

  test('a parent field lists them', () => {
    expect(regenerate(0)).toEqual([{ ...text('number'), childRelationships: ['places'] }]);
  });

  test('a child field names its parent, and the reference does so for what is inside of it', () => {
    // The link stands on `buyer`, the last field on the path that the order itself owns, because
    // `customerNumber` belongs to the definition. `old` comes back without its outdated link;
    // `toEqual` would also accept keys that are left as undefined.
    expect(regenerate(1)).toEqual([
      {
        ...model.collections?.[1]?.properties?.[0],
        relationshipType: 'Foreign Key',
        parentRelationship: 'places',
        foreignCollection: 'customer',
        foreignField: ['customer', 'number'],
      },
      text('old'),
    ]);
  });
});

test('a polyglot entity keeps its relationships in its differences', () => {
  // The entity has no properties of its own. It takes them from the definition `person`, whose id
  // is therefore the second step in the paths of its fields.
  const buyer: Entity = {
    id: 'buyer',
    collectionName: 'Buyer',
    type: 'reference',
    refType: 'vodaravo',
    ref: 'person',
    refIdPath: ['model', 'polyglot', 'person'],
  };
  // The relationship has a parent end only, which is enough to fill `childRelationships`.
  const polyglot: Model = {
    ...model,
    collections: [buyer],
    vodaravoDefinitions: {
      id: 'polyglot',
      properties: [{ id: 'person', type: 'document', properties: [text('a'), text('b')] }],
    },
    relationships: [{ id: 'knows', name: 'knows', parentCollection: 'buyer', parentField: [['buyer', 'person', 'b']] }],
  };

  const populated = linkFields(polyglot, new Set(['buyer']));

  // The difference holds just the changed field `b` with its id and the new list. Neither `a` nor
  // the type of `b` is repeated.
  expect(populated.collections?.[0]).toEqual({
    ...buyer,
    referenceDiff: { properties: [{ id: 'b', childRelationships: ['knows'] }] },
  });
  // Without relationships the whole `referenceDiff` must go, since an empty one left behind would
  // not equal the original entity.
  expect(withRelationships(populated, []).collections).toEqual([buyer]);
});

test('an entity that stands for a definition keeps them also if that refers to another one', () => {
  const refer = (id: string, ref: string): Field => ({
    id,
    type: 'reference',
    refType: 'external',
    ref,
    refIdPath: ['model', 'external', ref],
  });
  // Two references follow one another here: `buyer` refers to `customer`, which refers to the
  // document `person`.
  const buyer = { ...refer('buyer', 'customer'), collectionName: 'Buyer' } as Entity;
  // Each reference adds the id of its definition to the path, so `home` is reached through
  // `customer` and `person`, and `city` through `address` after that.
  const home = ['buyer', 'customer', 'person', 'home'];
  const linked = linkFields(
    {
      ...model,
      collections: [buyer],
      externalDefinitions: {
        id: 'external',
        properties: [
          refer('customer', 'person'),
          { id: 'person', type: 'document', properties: [text('a'), refer('home', 'address')] },
          { id: 'address', type: 'document', properties: [text('city')] },
        ],
      },
      relationships: [
        { id: 'knows', name: 'knows', parentCollection: 'buyer', parentField: [['buyer', 'customer', 'person', 'a']] },
        { id: 'lives', name: 'lives', parentCollection: 'buyer', parentField: [[...home, 'address', 'city']] },
      ],
    },
    new Set(['buyer']),
  );

  // The differences are nested like the references: the outer one belongs to `customer`, the inner
  // one to `person`. `lives` ends at `city`, but is noted at `home`, where the next reference
  // begins.
  expect(linked.collections?.[0]?.referenceDiff).toEqual({
    referenceDiff: {
      properties: [
        { id: 'a', childRelationships: ['knows'] },
        { id: 'home', childRelationships: ['lives'] },
      ],
    },
  });
});

test('fields are joined when all their types allow it', () => {
  // Counts as both of its alternatives, a string and a boolean.
  const several: Field = { id: 'a', type: 'multiple', multipleTypes: [text('b'), { id: 'c', type: 'boolean' }] };
  const document: Field = { id: 'd', type: 'document', childType: 'object' };
  const allow = (...fields: readonly Field[]) =>
    checkFieldsAllowRelationshipType({ target: jsonTarget, fields, relationshipType: 'Foreign Key' });

  expect(allow(text('e'), text('f'))).toBe(true);
  // One type that refuses is enough. Since two strings were allowed above, it is the boolean
  // alternative that rules out `several`.
  expect([allow(text('e'), document), allow(text('e'), several)]).toEqual([false, false]);
});

// The last column is the id of the first field that breaks the rule, or undefined when none does.
// `number` has a type but no primary key, so it fails the second row and passes the third.
test.each<[string, FeaturesConfig, string | undefined]>([
  ['nothing without composite relationships', {}, undefined],
  ['a primary key with them', { compositeRelationships: true }, 'number'],
  ['what the target lists', { compositeRelationships: { allowRelationshipsByProperties: ['type'] } }, undefined],
  [
    'nothing where all fields will do',
    { compositeRelationships: { allowRelationshipsForNonPrimaryKey: true } },
    undefined,
  ],
])('parent fields must be %s', (_rule, relationships, id) => {
  const target = { ...jsonTarget, featuresConfigJSON: { relationships } };

  expect(findFieldWithoutKey({ target, model, paths: [['customer', 'number']] })?.id).toBe(id);
});

test('a relationship that lost an end is not valid, and joins nothing', () => {
  // Both entities still exist, so it is the path that fails: `order` has no field `gone`. The
  // third case below fails because it has no child field at all.
  const broken = { ...places, childField: [['order', 'gone']] };

  expect([isValid(places, model), isValid(broken, model), isValid({ ...places, childField: [] }, model)]).toEqual([
    true,
    false,
    false,
  ]);
});

test('finds the references that documents hold to one another', () => {
  const id = { ...text('id'), name: '$id' };
  const reference = {
    id: 'buyer',
    type: 'document',
    dbRef: true,
    properties: [{ ...text('ref'), name: '$ref', sample: 'Customer' }, id],
  };
  // `payer` has the same parts as `buyer` and differs in its id only, so two relationships with
  // different paths are expected.
  const entities: Entity[] = [
    { id: 'order', collectionName: 'Order', dbRef: true, properties: [reference, { ...reference, id: 'payer' }] },
    { id: 'customer', collectionName: 'Customer', properties: [{ ...text('_id'), name: '_id' }] },
  ];

  // The sample of `$ref`, "Customer", leads to the parent entity and its `_id`. The child path
  // ends at the `$id` part, not at the document around it. Both ask for the same default name, so
  // the second gets a suffix.
  expect(relationshipDbRef(mongoDbTarget, entities)).toMatchObject([
    {
      relationshipType: 'Foreign Key',
      parentCollection: 'customer',
      parentField: [['customer', '_id']],
      childCollection: 'order',
      childField: [['order', 'buyer', 'id']],
      childCardinality: '1..n',
    },
    { name: 'New Relationship_1', childField: [['order', 'payer', 'id']] },
  ]);
});

test('what a database says about a relationship is sorted into known and custom properties', () => {
  // `description` is a property that the target configures for relationships, `weight` is not. The
  // second record brings its own name, which must be kept.
  const found = [{ id: 'a', relationshipInfo: { description: 'buys', weight: 3 } }, { name: 'knows' }];

  expect(getRelationshipsFromDB({ target: jsonTarget, found, bucketsByName: new Map() })).toMatchObject({
    relationships: [
      { id: 'a', name: 'New Relationship', description: 'buys', customProperties: { weight: 3 } },
      { name: 'knows' },
    ],
  });
});
