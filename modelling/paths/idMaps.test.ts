/*
 * Checks on small data how ids are carried over when entities or definitions are replaced, and how
 * a selection is split. The tests cover the ends of relationships, the references to a former
 * definition, and entities sorted by container. Each test builds its own input, so none depends on
 * another.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { replaceCollectionIdsOfRelationships, setDefinitionRefsToInnerFields, splitNewEntities } from './idMaps.ts';

test('relationships move to the entities that took the place of their own', () => {
  const relationship = { id: 'r', name: 'r', parentCollection: 'a', parentField: [['a', 'x']], childCollection: 'b' };
  const request = {
    idMap: { a: 'new', b: 'definition' },
    relationships: [relationship],
    modelDefinitionIds: ['definition'],
  };

  // The path `['a', 'x']` first becomes `['new', 'x']`, then the former entity id goes in second
  // place. `b` stays, since its new id is a model definition, and such ids are dropped from the
  // map unless they are supported.
  expect(replaceCollectionIdsOfRelationships(request)).toEqual([
    { ...relationship, parentCollection: 'new', parentField: [['new', 'a', 'x']], childField: [] },
  ]);
  expect(
    replaceCollectionIdsOfRelationships({ ...request, supportDefinitionRelationships: true })[0]?.childCollection,
  ).toBe('definition');
});

test('the fields of a former definition know who referred to them', () => {
  const reference: Field = {
    id: 'ref',
    type: 'reference',
    refType: 'model',
    refIdPath: ['model', 'block', 'address', 'city'],
  };
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    collections: [{ id: 'person', collectionName: '', properties: [reference] }],
  };
  const attribute: Field = {
    id: 'new',
    type: 'document',
    properties: [
      { id: 'town', type: 'string' },
      { id: 'zip', type: 'string' },
    ],
  };

  // Below the definition the reference has the path `['city']`, which the map turns into
  // `['town']`. So `town` gets the reference, and `zip` an empty list.
  const { properties } = setDefinitionRefsToInnerFields({
    model,
    attribute,
    definitionPath: ['model', 'block', 'address'],
    idMap: { city: 'town' },
  });

  expect(properties?.map(({ definitionRefs }) => definitionRefs)).toEqual([[['person', 'ref']], []]);
});

test('an entity that the model has in another container is new where it is selected', () => {
  const buckets = [{ id: 'shop', name: 'Shop' }];
  const entities = [
    { id: 'order', collectionName: 'Order', bucketId: 'shop' },
    { id: 'log', collectionName: 'Log' },
  ];

  // `log` has no container, so under `shop` it counts as new although the model has it. `other` is
  // no known container, so its list is passed on unsplit.
  expect(splitNewEntities({ shop: ['order', 'log'], noBucket: ['log'], other: ['order'] }, buckets, entities)).toEqual({
    new: { other: ['order'] },
    old: { shop: { new: ['log'], old: ['order'] }, noBucket: { new: [], old: ['log'] } },
  });
});
