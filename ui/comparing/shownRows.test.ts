/*
 * Checks which rows the tree lists before anybody has folded or unfolded a row. Both tests compare
 * two variants of the example shop, hand the root of the result to listShownRows with an empty map
 * of folds, and look at the rows that come back. With no folds, the filter alone decides what is
 * open.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { listShownRows } from './shownRows.ts';

const [customers, orders] = shopModel.collections!;
const [first, ...others] = orders!.properties!;
/**
 * Just the first column of orders differs, by its description. So that column is the one expected
 * difference, and the other columns of orders are the expected matches.
 */
const changed: Model = {
  ...shopModel,
  collections: [customers!, { ...orders!, properties: [{ ...first!, description: 'New' }, ...others] }],
};

test.each([
  ['differences', [`orders/${first!.id}`]],
  ['matches', others.map(({ id }) => `orders/${id}`)],
] as const)('a filter opens the tree down to the %s', (filter, expected) => {
  const sides = { left: { model: shopModel, layout }, right: { model: changed, layout } };
  const { root } = atOnce(compareModelObjects({ target: mongoDbTarget, ...sides }));
  const keys = listShownRows(root, { filter, folds: new Map() }).map(({ row }) => row.key);
  // Keeps the direct children of orders: "orders/a" passes, while "orders" and "orders/a/b" do
  // not.
  expect(keys.filter((key) => /^orders\/[^/]+$/.test(key))).toEqual(expected);
});

test('a person who is asked about a table that becomes a definition sees the columns that go', () => {
  const definitions = { id: 'shared', type: 'definitions', properties: [{ id: 'order', type: 'document' }] } as const;
  const reference = { type: 'reference', refType: 'model', ref: 'order' } as const;
  const refIdPath = [shopModel.id, 'shared', 'order'];
  // The right side has a reference and no columns of its own, so the columns of orders exist on
  // the left alone.
  const replaced = { ...orders!, ...reference, refIdPath, properties: [] };
  const left = { model: { ...shopModel, definitions }, layout };
  const right = { model: { ...left.model, collections: [customers!, replaced] }, layout };
  const options = { guidsToTreatAsGitConflicts: ['orders'] };
  const { root } = atOnce(compareModelObjects({ target: mongoDbTarget, left, right, options }));
  const shown = listShownRows(root, { filter: 'differences', folds: new Map() }).map(({ row }) => row.left?.name);
  // Other rows may be in sight too, and the order is free. What counts is that no column of the
  // left side is missing.
  expect(shown).toEqual(expect.arrayContaining(orders!.properties!.map(({ name }) => name)));
});
