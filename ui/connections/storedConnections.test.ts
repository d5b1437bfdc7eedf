import { expect, test } from 'vitest';
import { asNewConnection } from './storedConnections.ts';

test('the copy of a copied connection is counted on', () => {
  const [original, copy] = [
    { id: 'a', name: 'prod' },
    { id: 'b', name: 'prod_1' },
  ];
  expect(asNewConnection(copy, [original, copy])).toEqual({ name: 'prod_2' });
});
