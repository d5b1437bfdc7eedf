/*
 * Checks that files come in after those that they refer to, and that a cycle goes last.
 */
import { expect, test } from 'vitest';
import { inReferenceOrder } from './referenceOrder.ts';

// In the second row d has no references and c names no waiting file, so they precede a and b,
// which wait for each other.
test.each([
  [{ a: ['c'], b: [], c: ['b'] }, 'bca'],
  [{ a: ['b'], b: ['a'], c: ['elsewhere'], d: [] }, 'dcab'],
])('files that refer to %j come in as %s', (given, order) => {
  const files = Object.entries(given).map(([name, references]) => ({
    path: name,
    format: 'plugin' as const,
    result: { references, parts: { collections: [{ id: name, type: 'object' as const, collectionName: name }] } },
  }));

  expect(
    inReferenceOrder(files)
      .map(({ path }) => path)
      .join(''),
  ).toBe(order);
});
