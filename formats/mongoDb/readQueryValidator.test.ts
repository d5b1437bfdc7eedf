/*
 * Checks how a query validator is read back into a schema: by a round trip through its writer, by
 * the ways to write an expression, and by conditions that have no keyword.
 */
import { expect, test } from 'vitest';
import { readQueryValidator } from './readQueryValidator.ts';
import { writeQueryValidator } from './writeQueryValidator.ts';

test('a query that was written of a schema gives that schema again', () => {
  const query = writeQueryValidator({
    required: ['total'],
    properties: {
      total: { type: 'number', minimum: 0, exclusiveMinimum: true },
      note: { type: ['string', 'null'] },
      address: { type: 'object', properties: { zip: { type: 'number', maximum: 9999 } } },
    },
  });

  // The meaning survives, not the spelling: each `type` returns as a `bsonType` list, and the
  // nested object gains an empty `required`.
  expect(readQueryValidator(query as Record<string, unknown>)).toEqual({
    isWhole: true,
    schema: {
      required: ['total'],
      properties: {
        total: { bsonType: ['number'], minimum: 0, exclusiveMinimum: true },
        note: { bsonType: ['string', 'null'] },
        address: { bsonType: ['object'], required: [], properties: { zip: { bsonType: ['number'], maximum: 9999 } } },
      },
    },
  });
});

// Slashes and flags are stripped only around a whole expression, so the slash within `^a/b` stays.
test.each([
  ['/^abc$/i', '^abc$'],
  ['^a/b', '^a/b'],
  [{ $regularExpression: { pattern: 'abc', options: 'i' } }, 'abc'],
])('the expression %j is the pattern %s', ($regex, pattern) => {
  expect(readQueryValidator({ name: { $regex } }).schema).toMatchObject({ properties: { name: { pattern } } });
});

test('what no keyword can say is left out, and told', () => {
  expect(readQueryValidator({ $or: [{ a: 1 }, { b: 2 }], c: { $ne: 3 } })).toEqual({ schema: {}, isWhole: false });
});
