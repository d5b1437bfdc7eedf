/*
 * Checks what is left in views and definitions when objects that they depend on are removed from a
 * model. The models hold just the parts that the removal reads, hence the casts.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { graphTarget } from '../../testing/unusualTargets.ts';
import { withoutObjects } from './withoutObjects.ts';

const shown = {
  id: 'shown',
  name: 'since',
  type: 'reference',
  refType: 'collectionReference',
  refIdPath: ['knows', 'since'],
};
const model = {
  id: 'model',
  graphConnections: [
    { id: 'knows', properties: [{ id: 'since', name: 'since', type: 'numeric', childType: 'count' }] },
  ],
  views: [{ id: 'friends', properties: [shown] }],
} as unknown as Model;

// With the level `model`, the field still points into the removed edge and is dropped with it.
// Without a level, it first takes `type` and `childType` from the edge's field, loses its
// reference and stays.
test.each([
  [{ viewLevel: 'model' }, []],
  [{}, [{ id: 'shown', name: 'since', type: 'numeric', childType: 'count' }]],
])('what views of %j showed of an edge that is removed', (views, properties) => {
  const target = { ...graphTarget, featuresConfigJSON: { views } };
  expect(withoutObjects(target, model, new Set(['knows'])).views).toEqual([{ id: 'friends', properties }]);
});

test('a field of a definition forgets the relationship that goes with an entity', () => {
  const path = ['model', 'definitions', 'address', 'city'];
  // The path of the child begins with the model's id, because the field lies in a definition and
  // not in an entity.
  const ends = { parentField: [['cities', 'id']], childField: [path] };
  const linked = { id: 'city', name: 'city', type: 'string' };
  const address = { id: 'address', type: 'document', properties: [{ ...linked, parentRelationship: 'lies' }] };
  const shop = {
    id: 'model',
    collections: [{ id: 'cities', properties: [{ id: 'id', type: 'string' }] }],
    definitions: { id: 'definitions', type: 'definitions', properties: [address] },
    relationships: [{ id: 'lies', parentCollection: 'cities', childCollection: 'model', ...ends }],
  } as unknown as Model;
  // Only the entity is named. The relationship goes because `cities` is its parent, and the mark
  // on the field goes with it.
  const { definitions } = withoutObjects(graphTarget, shop, new Set(['cities']));
  expect(definitions?.properties?.[0]?.properties).toEqual([linked]);
});
