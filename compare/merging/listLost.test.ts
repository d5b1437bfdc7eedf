/*
 * Checks that listLost reports what both sides have but the merge drops. Each test builds two
 * variants of the example shop with the same ids in different places, compares them, and merges
 * them by chosen decisions. The ids expected at the end are those of rows on the left side.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import { shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { takeSide } from '../visual/decisions.ts';
import { listLost } from './listLost.ts';
import { mergeModels } from './mergeModels.ts';

test('a column is lost if neither the table that one side has it in was taken nor the field that it is in on the other', () => {
  const [customers, orders] = shopModel.collections!;
  const [orderId, buyer] = orders!.properties!;
  const home = (change: object) => ({ id: 'home', name: 'home', ...change }) as Field;
  const shopWith = (collections: typeof shopModel.collections) => ({ model: { ...shopModel, collections }, layout });
  const left = shopWith([{ ...customers!, properties: [home({ type: 'string' })] }, orders!]);
  // The two fields keep their ids inside home, and this side has no orders table, so they stand
  // elsewhere on each side.
  const right = shopWith([{ ...customers!, properties: [home({ type: 'document', properties: [orderId, buyer] })] }]);
  const comparison = atOnce(compareModelObjects({ target, left, right }));

  // Taking left turns home into a string without fields, but orders still holds them. Leaving out
  // orders too removes their last place.
  for (const [decisions, lost] of [
    [takeSide(comparison, 'left'), []],
    [new Map(takeSide(comparison, 'left')).set('orders', { resolution: false }), ['orders']],
  ] as const) {
    const { model } = atOnce(mergeModels(comparison, decisions));
    // Both lost fields lead to the same left row, so orders is listed once.
    expect(listLost(comparison, model).map(({ item }) => item.id)).toEqual(lost);
  }
});

test('a definition is lost if it was taken in a table whose content was not', () => {
  const [customers, orders] = shopModel.collections!;
  // Left has this block in orders, right in customers, so size has one id in two places.
  const definitions = {
    id: 'own',
    type: 'definitions',
    properties: [{ id: 'size', name: 'size', type: 'string' }],
  } as const;
  const refIdPath = ['shop', 'files', 'person'];
  const reference = { id: 'customers', collectionName: 'customers', type: 'reference', ref: 'person', refIdPath };
  const externalDefinitions = { id: 'files', properties: [{ id: 'person', name: 'person', type: 'document' }] };
  const shopWith = (collections: typeof shopModel.collections) => ({
    model: { ...shopModel, collections, externalDefinitions },
    layout,
  });
  const left = shopWith([
    { ...reference, refType: 'external' },
    { ...orders!, definitions },
  ]);
  const right = shopWith([{ ...customers!, definitions }, orders!]);
  const comparison = atOnce(compareModelObjects({ target, left, right }));
  const moved = comparison.differences.filter(({ item }) => item.id === 'size');
  const decisions = new Map(takeSide(comparison, 'left'));
  // Takes size only in customers, where right has it. But customers stays the reference of the
  // left side, so size ends up in neither table.
  for (const { key, right: isThere } of moved) decisions.set(key, { resolution: Boolean(isThere) });

  const { model } = atOnce(mergeModels(comparison, decisions));
  expect(listLost(comparison, model).map(({ item }) => item.id)).toEqual(['size']);
});
