/*
 * Tests the validation from outside: a schema and a value go in, and the returned errors are
 * compared. The first test fixes a whole error, while the keyword table compares names of failed
 * keywords and thereby their order.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Schema } from './evaluation.ts';
import { validateByVelmarix } from './velmarix.ts';

const quorvelanParams = { target: mongoDbTarget };
const validate = (schema: Schema, instance: unknown) => validateByVelmarix({ instance, schema, quorvelanParams });

test('an error names the place in the schema and in the instance', () => {
  // The long title makes the JSON text longer than one 64-byte block of SHA-1, so the hash in the
  // path is compared with Node's over several blocks.
  const schema = {
    title: 'x'.repeat(70),
    properties: { addresses: { items: { properties: { city: { maxLength: 1 } } } } },
  };
  const hash = createHash('sha1').update(JSON.stringify(schema)).digest('hex');
  expect(validate(schema, { addresses: [{ city: '😀' }] })).toEqual([
    {
      kind: 'StringValidationError',
      resolutionScope: `anon-schema://${hash}/#/properties/addresses/items/properties/city`,
      instanceContext: '#/addresses[0]/city',
      constraintName: 'maxLength',
      constraintValue: 1,
      testedValue: 2,
    },
  ]);
});

/**
 * Makes as many references in a row as `length` says: the root leads to 1, each entry to the next,
 * and the last is an empty schema. So 9 stays within the limit and 10 reaches it.
 */
const chain = (length: number): Schema => ({
  $ref: '#/to/1',
  to: Object.fromEntries(
    Array.from({ length }, (_, index) => [index + 1, index + 1 < length ? { $ref: `#/to/${index + 2}` } : {}]),
  ),
});

// A row holds a schema, a value and the keywords expected to fail, in order. The `allOf` row leads
// back to its own root without end, and the overflow of the stack is reported as a `$ref` error.
test.each<[Schema, unknown, string[]]>([
  [{ type: 'string', enum: ['a'] }, 1, ['type']],
  [{ type: 'objectId', maxLength: 1 }, '$__oid_5f', []],
  [{ type: 'objectId' }, '5f', ['type']],
  [{ type: 'numeric', maximum: 1 }, '$__int64_7', []],
  [
    { type: 'object', required: ['a', 'b'], additionalProperties: false, minProperties: 2 },
    { c: 1 },
    ['minProperties', 'required', 'additionalProperties'],
  ],
  [{ maximum: 1, exclusiveMaximum: true }, 2, ['maximum', 'exclusiveMaximum']],
  [{ multipleOf: 0.1 }, 0.3, ['multipleOf']],
  [{ uniqueItems: true }, [{ a: 1 }, { a: 1 }, { a: 1 }], ['uniqueItems', 'uniqueItems']],
  [{ anyOf: [{}, { $ref: 'nowhere' }], oneOf: [{}, {}] }, 1, ['oneOf']],
  [{ dependencies: { a: ['b'] }, patternProperties: { '^a': { not: {} } } }, { a: 1 }, ['dependencies', 'not']],
  [chain(9), 1, []],
  [chain(10), 1, ['$ref']],
  [{ allOf: [{ $ref: '#' }] }, 1, ['$ref']],
  [{ $ref: 'http://json-schema.org/draft-04/schema#' }, { minLength: -1 }, ['minimum']],
])('%j judges %j', (schema, instance, keywords) =>
  expect(validate(schema, instance).map(({ constraintName }) => constraintName)).toEqual(keywords),
);

// `filter` keeps the order, so one comparison shows both that the right texts pass and that the
// wrong ones fail.
test.each([
  ['date', ['2024-02-29'], ['2023-02-29', '2024-13-01']],
  ['date-time', ['2024-02-29T10:00:00', '2024-02-29 23:59:60.5-01:00'], ['2024-02-29T10:00:00+24:00']],
  ['time', ['10:00:00.1234567'], ['10:00:00.12345678']],
  ['email', ['a.b@c-d.e'], ['a..b@c', 'a@-c', 'a@b.1c']],
  ['hostname', ['a.b1'], ['a.1b']],
  ['ipv4', ['01.2.3.255'], ['001.2.3.4']],
  ['ipv6', ['::1', '::', 'fe80::1:2', '::ffff:1.2.3.4'], ['1::2::3', ':1']],
  ['uri', ['http://[::1]/a?b#c'], ['a b']],
])('the format %s', (format, right, wrong) =>
  expect([...right, ...wrong].filter((text) => validate({ format }, text).length > 0)).toEqual(wrong),
);

test('long values and references that are no address are judged like others', () => {
  // Comparing these in pairs would take over a billion steps.
  const distinct = Array.from({ length: 50_000 }, (_, index) => ({ index }));
  expect(validate({ uniqueItems: true }, distinct)).toEqual([]);
  expect(validate({ format: 'duration' }, `${'1'.repeat(200_000)}!`)).toMatchObject([{ constraintName: 'format' }]);
  expect(validate({ $ref: 'http://[bad' }, 1)).toMatchObject([{ desc: 'schema not available: http://[bad#' }]);
});
