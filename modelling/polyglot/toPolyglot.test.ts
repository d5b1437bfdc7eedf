import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { jsonTarget as target, vodaravoTarget } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { convertToPolyglot } from './toPolyglot.ts';

test('a model of definitions alone gives an entity for each, with what they refer to and what joins them', () => {
  const pathOf = (...ids: readonly string[]) => ['model', 'block', ...ids];
  const document = (id: string, field: Field): Field => ({
    id,
    name: id.toUpperCase(),
    type: 'document',
    properties: [field],
  });
  const properties = [
    document('address', { id: 'a', name: 'street', type: 'string' }),
    document('person', {
      id: 'b',
      name: 'home',
      type: 'reference',
      refType: 'model',
      ref: 'address',
      refIdPath: pathOf('address'),
    }),
  ];
  const ends = { parentField: [pathOf('address', 'a')], childField: [pathOf('person', 'b')] };
  const model = {
    ...getEmptyModel(target),
    id: 'model',
    definitions: { id: 'block', properties },
    relationships: [{ id: 'r', name: 'lives', parentCollection: 'address', childCollection: 'person', ...ends }],
  };
  const { polyglotModel, objectIds } = atOnce(
    convertToPolyglot({
      target,
      polyglotTarget: vodaravoTarget,
      model,
      withViews: false,
    }),
  );

  expect(polyglotModel).toMatchObject({
    buckets: [{ name: 'New container', collectionIds: [objectIds['address'], objectIds['person']] }],
    collections: [
      { collectionName: 'ADDRESS', properties: [{ name: 'street', childType: 'varchar' }] },
      { collectionName: 'PERSON', properties: [{ name: 'home', properties: [{ name: 'street' }] }] },
    ],
    relationships: [{ parentField: [[objectIds['address'], 'a']], childField: [[objectIds['person'], 'b']] }],
    definitions: { properties: [] },
  });
});
