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
  const right = shopWith([{ ...customers!, properties: [home({ type: 'document', properties: [orderId, buyer] })] }]);
  const comparison = atOnce(compareModelObjects({ target, left, right }));

  for (const [decisions, lost] of [
    [takeSide(comparison, 'left'), []],
    [new Map(takeSide(comparison, 'left')).set('orders', { resolution: false }), ['orders']],
  ] as const) {
    const { model } = atOnce(mergeModels(comparison, decisions));
    expect(listLost(comparison, decisions, model).map(({ item }) => item.id)).toEqual(lost);
  }
});
