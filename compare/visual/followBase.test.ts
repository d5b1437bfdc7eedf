/*
 * Checks three-way merging: two models that come from a common base are compared with it, and the
 * outcome is merged without any further decision by a person. Each test builds a base, a left and
 * a right document from small helpers and passes them to `followBase`. The comparison and
 * decisions that it yields go on to `mergeModels`, whose model or layout is then checked.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import { emptyLayout } from '../../model/layout.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { followBase } from './followBase.ts';
import { mergeModels } from './mergeModels.ts';

/**
 * The change is spread last, so it can replace any default, the fields included. Without one, two
 * calls with the same id give equal entities, which then count as unchanged.
 */
const entity = (id: string, change: Partial<Entity> = {}): Entity => ({
  id,
  type: 'object',
  collectionName: id,
  properties: [{ id: `${id}Id`, name: 'id', type: 'string' }],
  ...change,
});
/**
 * The other lists are emptied and the layout is shared, so documents built here differ only in
 * their collections.
 */
const shopOf = (collections: readonly Entity[]): Document => ({
  model: {
    ...shopModel,
    buckets: [],
    views: [],
    relationships: [],
    diagramViews: [],
    decorativeSymbols: [],
    collections,
  },
  layout: shopLayout,
});

test('each side’s changes are taken from it, and only what both have changed is in conflict', () => {
  const base = shopOf(['a', 'b', 'c', 'd', 'e'].map((id) => entity(id)));
  // Renames a, deletes b, adds own, describes d, deletes e.
  const left = shopOf([
    entity('a', { collectionName: 'A' }),
    entity('c'),
    entity('d', { description: 'ours' }),
    entity('own'),
  ]);
  // Describes a, deletes c, adds other, describes d and e.
  const right = shopOf([
    entity('a', { description: 'theirs' }),
    entity('b'),
    entity('d', { description: 'theirs' }),
    entity('e', { description: 'theirs' }),
    entity('other'),
  ]);
  const { comparison, decisions } = atOnce(followBase({ target: mongoDbTarget, left, right }, base));
  const { model } = atOnce(mergeModels(comparison, decisions));

  // Both sides describe d differently, and e is deleted on the left but described on the right.
  // The rename and the description of a touch different properties, so they don't collide.
  expect(comparison.differences.filter(({ isConflict }) => isConflict).map(({ item }) => item.id)).toEqual(['d', 'e']);
  // One deletion is enough to remove b and c, as the other side left them as they were. In the
  // conflicts the right side's content comes first, so e returns despite its deletion.
  expect(model.collections?.map(({ id, collectionName, description }) => [id, collectionName, description])).toEqual([
    ['a', 'A', 'theirs'],
    ['d', 'd', 'theirs'],
    ['own', 'own', undefined],
    ['e', 'e', 'theirs'],
    ['other', 'other', undefined],
  ]);
});

test('each box stands where it was put by whoever moved it', () => {
  const collections = ['a', 'b', 'c'].map((id) => entity(id));
  // All three documents have the same model, so only the x of the boxes can differ.
  const shopWith = (places: readonly (readonly [id: string, x: number])[]): Document => ({
    model: shopOf(collections).model,
    layout: { ...emptyLayout, erd: places.map(([id, x]) => ({ id, x, y: 0, width: 100, height: 100 })) },
  });
  const base = shopWith([
    ['a', 0],
    ['b', 200],
    ['c', 400],
  ]);
  const left = shopWith([
    ['a', 10],
    ['b', 200],
    ['c', 410],
  ]);
  const right = shopWith([
    ['a', 0],
    ['b', 220],
    ['c', 420],
  ]);
  const { comparison, decisions } = atOnce(followBase({ target: mongoDbTarget, left, right }, base));
  const { layout } = atOnce(mergeModels(comparison, decisions));
  // A moved box alone makes no row that differs, yet the merged layout has to follow it.
  expect(comparison.differences).toEqual([]);
  // Only the left side moved a, from 0 to 10, and only the right side moved b, from 200 to 220.
  // Both moved c, and the left one's 410 wins over 420.
  expect(layout.erd.map(({ id, x }) => [id, x])).toEqual([
    ['a', 10],
    ['b', 220],
    ['c', 410],
  ]);
});

test('a type that one side has changed is the type; an entity stays in the container that it was put into', () => {
  // The container is recorded twice, in the entity's `bucketId` and in the bucket's
  // `collectionIds`, and both must agree.
  const inContainer = (bucketId: string, type: string) => {
    const properties = [{ id: 'sum', name: 'sum', type }];
    const { model, layout } = shopOf([entity('a', { bucketId, properties })]);
    const buckets = ['one', 'two'].map((id) => ({ id, name: id, collectionIds: bucketId === id ? ['a'] : [] }));
    return { model: { ...model, buckets }, layout };
  };
  const request = { target: mongoDbTarget, left: inContainer('two', 'string'), right: inContainer('one', 'numeric') };
  // Against the base, the left side changed only the container and the right side only the type,
  // so the merged entity has one change from each.
  const { comparison, decisions } = atOnce(followBase(request, inContainer('one', 'string')));
  const [merged] = atOnce(mergeModels(comparison, decisions)).model.collections!;

  expect([merged?.bucketId, merged?.properties?.[0]?.type]).toEqual(['two', 'numeric']);
});
