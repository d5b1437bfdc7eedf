/*
 * Packs nested data in which one long text stands twice, and unpacks it again.
 */
import { expect, test } from 'vitest';
import { packTexts, unpackTexts } from './packedTexts.ts';

test('data comes back as it was, and a repeated text has crossed once', () => {
  const schema = '{"a":"😀"}'.repeat(50);
  const other = '\n'.repeat(300);
  const data = { own: schema, related: [other, { schema }, 'short', 0, null] };
  const packed = packTexts(data);

  expect(unpackTexts(packed)).toEqual(data);
  // 500 and 300 characters, both over the limit of 200.
  expect(packed.texts).toBe(schema + other);
});
