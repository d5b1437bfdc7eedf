/*
 * Pins down both ways to get an id: drawn from a replaceable source, or derived from two texts.
 */
import { expect, test } from 'vitest';
import { getAssociatedId, getNewGuid, withIdSource } from './ids.ts';

const uuid = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

test('new ids are UUIDs that a test can foretell', () => {
  let count = 0;

  expect(getNewGuid()).toMatch(uuid);
  expect(
    withIdSource(
      () => `id-${++count}`,
      () => [getNewGuid(), getNewGuid()],
    ),
  ).toEqual(['id-1', 'id-2']);
  // The source is restored in a `finally`, so ids are random again once the task ends.
  expect(getNewGuid()).toMatch(uuid);
});

test('an associated id depends on its two texts alone', () => {
  const entity = '3a1e0c5e-6f0b-4b8e-9d8b-0f6f2f0f4f11';

  expect(getAssociatedId('style', entity)).toBe(getAssociatedId('style', entity));
  expect(getAssociatedId('style', entity)).not.toBe(getAssociatedId('shape', entity));
  // A text that is no UUID is first hashed into one, as only a UUID can be the namespace.
  expect(getAssociatedId('style', 'no UUID')).toMatch(uuid);
  // The cast gets past the compiler to reach the check at run time.
  expect(() => getAssociatedId('style', undefined as unknown as string)).toThrow(
    'getAssociatedId: Id for generation of association id must be "string", but got "undefined". ' +
      'Namespace: "style", id: "undefined"',
  );
});
