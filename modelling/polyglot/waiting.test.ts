/*
 * Takes changes from a polyglot source while one object is left out, and checks that new objects
 * and relationships depending on it wait, too. The growth test then takes the rest from the
 * partial result, which must complete the model.
 */
import { expect, test } from 'vitest';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import type { Model } from '../../model/model.ts';
import { polyglotShop, table, takeFrom, text } from '../../testing/polyglotShop.ts';
import { getName } from '../items/idToNames.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { getObjects, objectKinds } from './links.ts';

const [customers, orders] = polyglotShop.collections!;
/**
 * The new parts build on each other: staff is in people, team shows staff, and sold joins staff to
 * the new field seller in orders.
 */
const grown: Model = {
  ...polyglotShop,
  buckets: [...polyglotShop.buckets!, { id: 'people', name: 'people' }],
  collections: [
    customers!,
    { ...orders!, properties: [...orders!.properties!, text('seller')] },
    { ...table('staff', [text('staffId', { primaryKey: true })]), bucketId: 'people' },
  ],
  views: [...polyglotShop.views!, { id: 'team', name: 'team', bucketId: 'sales', viewOn: 'staff' }],
  relationships: [
    ...polyglotShop.relationships!,
    {
      id: 'sold',
      name: 'sold',
      parentCollection: 'staff',
      parentField: [['staff', 'staffId']],
      childCollection: 'orders',
      childField: [['orders', 'seller']],
    },
  ],
};
const { model } = takeFrom({ target, model: getEmptyModel(target) });
const listNames = (shown: Model) => objectKinds.flatMap((kind) => getObjects(shown, kind).map(getName)).toSorted();

// Leaving out people holds back staff, which is new and in it, and then team and sold. Leaving out
// orders holds back only sold, as seller is in just one version of orders.
test.each([
  ['orders', ['people', 'staff', 'team']],
  ['staff', ['people']],
  ['people', []],
])('without %s, only %j is new, and the rest comes later', (leftOut, taken) => {
  const part = takeFrom({ target, model, polyglotModel: grown, skipped: new Set([leftOut]) }).model;
  expect(listNames(part)).toEqual([...listNames(model), ...taken].toSorted());

  const whole = takeFrom({ target, model: part, polyglotModel: grown }).model;
  expect(listNames(whole)).toEqual([...listNames(model), 'people', 'sold', 'staff', 'team'].toSorted());
});

test('an entity that the source has lost keeps its relationships where the person leaves it as it is', () => {
  // With orders gone from the source, the relationship has an end in only one version, so it waits
  // with orders instead of being removed.
  const polyglotModel = { ...polyglotShop, collections: [customers!], relationships: [] };
  const after = takeFrom({ target, model, polyglotModel, skipped: new Set(['orders']) }).model;

  expect(after.relationships).toEqual(model.relationships);
});
