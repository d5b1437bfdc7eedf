/*
 * Checks that 'prod_1' beside 'prod' is copied as 'prod_2', not 'prod_1_1', and that the copy has
 * no id.
 */
import { expect, test } from 'vitest';
import { asNewConnection } from './storedConnections.ts';

test('the copy of a copied connection is counted on', () => {
  const original = { id: 'a', name: 'prod' };
  const copy = { id: 'b', name: 'prod_1' };
  expect(asNewConnection(copy, [original, copy])).toEqual({ name: 'prod_2' });
});
