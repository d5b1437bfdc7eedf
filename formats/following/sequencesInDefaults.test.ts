/*
 * Checks that a default which draws from a sequence follows new names of the sequence and its
 * schema. The same document is built twice with equal ids and different names, and followNames has
 * to rewrite the text from the first naming to the second. Values that count with no known
 * sequence must come back unchanged.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { followNames } from './followNames.ts';

const withDefault = (value: unknown, names: readonly [string, string, string]): Model => {
  const [sales, orderNo, other] = names;
  // The sequence borrows its schema's id, so both versions match by id whatever they are called.
  const schema = (id: string, name: string, sequence: string) => ({ id, name, sequences: [{ id, name: sequence }] });
  return modelOf([entity('orders', [field('no', 'numeric', { default: value })])], {
    buckets: [schema('sales', sales, orderNo), schema('hr', other, 'order_no')],
  });
};

test.each([
  ['NEXT VALUE FOR sales.order_no', 'NEXT VALUE FOR shop.invoice_no'],
  ['(NEXT VALUE FOR [sales].[order_no])', '(NEXT VALUE FOR [shop].[invoice_no])'],
  ["nextval('sales.order_no'::regclass)", "nextval('shop.invoice_no'::regclass)"],
  ['sales.order_no.NEXTVAL', 'shop.invoice_no.NEXTVAL'],
  // Without a schema, it is the one beside the table.
  ['next value for order_no', 'next value for invoice_no'],
  ['NEXT VALUE FOR hr.order_no', 'NEXT VALUE FOR staff.order_no'],
  ['NEXT VALUE FOR elsewhere.order_no', 'NEXT VALUE FOR elsewhere.order_no'],
  ['sales.order_no', 'sales.order_no'],
  [7, 7],
])('the default %s counts with the same sequence under its new name', (value, expected) => {
  const before = withDefault(value, ['sales', 'order_no', 'hr']);
  // Only the schemas come from the renamed version. The default still has its old words when
  // followNames gets it.
  const { buckets = [] } = withDefault(value, ['shop', 'invoice_no', 'staff']);
  const { collections } = followNames({ target, model: { ...before, buckets }, before });
  expect(collections?.[0]?.properties?.[0]?.default).toBe(expected);
});
