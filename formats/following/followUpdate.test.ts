/*
 * Checks that followUpdate carries a changed key type across a relationship into a column that the
 * polyglot model doesn't know. The test derives a model, adds a table and a foreign key to it,
 * derives again after the polyglot key has changed, and hands over the result with the model
 * before.
 */
import { expect, test } from 'vitest';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { deriveOrUpdate, polyglotShop, table } from '../../testing/polyglotShop.ts';
import { followUpdate } from './followNames.ts';

test('a column of a derived model’s own table gets the new type of the key that it refers to', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const [customers] = model.collections!;
  const own = table('visits', [{ id: 'visitor', name: 'visitor', type: 'numeric', childType: 'int' }]);
  const joined = { ...model, collections: [...model.collections!, { ...own, bucketId: customers!.bucketId! }] };
  const parentField = [[customers!.id, customers!.ref!, 'customerId']];
  const relationships = joinFields({ target, model: joined, parentField, childField: [['visits', 'visitor']] });
  // The comparison needs this state, with the added table and its relationship already in it.
  const before: Model = { ...joined, relationships: [...model.relationships!, ...relationships] };

  // Only the polyglot key changes, so the bigint can reach visitor, still an int, through the
  // relationship alone.
  const collections = polyglotShop.collections!.map((entity) =>
    mapFieldsBelow(entity, (field) => (field.id === 'customerId' ? { ...field, mode: 'bigint' } : field)),
  );
  const updated = deriveOrUpdate({ target, model: before, polyglotModel: { ...polyglotShop, collections } });
  const followed = followUpdate({ target, model: updated.model, before }).model;
  expect(followed.collections?.at(-1)?.properties).toMatchObject([{ id: 'visitor', childType: 'bigint' }]);
});
