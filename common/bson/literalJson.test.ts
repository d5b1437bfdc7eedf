/*
 * Tests through `bsonParse` which literals and loose JSON can be read, and which are refused with
 * an empty text and one logged error. Further tests check the place given in an error, the order
 * in which decorators see values, and that very long or broken texts come to an end.
 */
import { expect, test } from 'vitest';
import { bsonParse } from './bsonParse.ts';
import type { ValueKind } from './literalJson.ts';

// Names of literals may be written in any case, while their content keeps its spelling. The
// `__proto__` row takes its expected value from `JSON.parse`, since an object literal would set
// the prototype instead of a member. Its trailing comma makes the built-in parser fail, so the
// literal parser has to do the work.
test.each([
  ['ObjectId("507F")', '$__oid_507F'],
  ['OBJECTID("5")', '$__oid_5'],
  ['ISODate("2016-04-08T15:06:21.595Z")', '$__date_2016-04-08T15:06:21.595Z'],
  ['isodate("2016-04-08t15:06z")', '$__date_2016-04-08t15:06z'],
  ['ISODate("2016-04-08 15:06:21")', '$__date_2016-04-08 15:06:21'],
  ['ISODate("2016-04-08")', '$__date_2016-04-08'],
  ['ISODate("1460127718")', '$__date_1460127718'],
  ['Timestamp(1460127718,1)', '$__tmstmp_1460127718,1'],
  ['Timestamp(7)', '$__tmstmp_7'],
  ['BinData(0,"aGk=")', '$__bindata_0_aGk='],
  ['/([A-Z]+)/i', '$__rgxp_/([A-Z]+)/i'],
  ['/a\\/"b/', '$__rgxp_/a\\/"b/'],
  ['Int32 ( /* why */ -1.5 )', '$__int32_-1.5'],
  ['Long(15)', '$__int64_15'],
  ['Double(1e3)', '$__double_1e3'],
  ['Decimal128("24.455")', '$__dec128_24.455'],
  ['{ "a": [Int32(1), 2,], } // done', { a: ['$__int32_1', 2] }],
  ['[True, NULL, fAlSe]', [true, null, false]],
  ['// first\n"a\\u0041\\n"', 'aA\n'],
  ['[1E+05, 1e-007, -0.5,]', [100000, 1e-7, -0.5]],
  ['{ "__proto__": [1,] }', JSON.parse('{ "__proto__": [1] }')],
])('reads %s', (text, value) => {
  expect(bsonParse(text)).toEqual(value);
});

// Spaces are refused within the parentheses of ids, timestamps and binary data, though `Int32`
// above allows them around its number.
test.each([
  '',
  'ObjectId( "507f")',
  "ObjectId('507f')",
  'ObjectId("xyz")',
  'ISODate("2016-04-08T15:06:21+02:00")',
  'ISODate("00001-04-08")',
  'Timestamp(1460127718, 1)',
  'BinData(0, "aGk=")',
  'Decimal128(1)',
  'NumberLong(1)',
  '{,}',
  '[,]',
  '[1,,]',
  "{ 'a': 1 }",
  '{ a: 1 }',
  '"\\x"',
  '007',
  '+1',
  'NaN',
  '2016-04-08',
  '1 2',
  '[1 /* open',
])('refuses %s', (text) => {
  const errors: unknown[] = [];
  // The empty text alone wouldn't prove a refusal, since `""` is valid JSON with the same value.
  // The log tells them apart.
  expect(bsonParse(text, [], { log: (error) => errors.push(error) })).toBe('');
  expect(errors).toHaveLength(1);
});

test('a syntax error tells its place', () => {
  const errors: unknown[] = [];
  bsonParse('{\n  "a": wrong }', [], { log: (error) => errors.push(error) });
  // Lines count from 1 and columns from 0: `w` is the eighth character of the second line.
  expect(errors).toMatchObject([{ message: 'Unexpected "w"', line: 2, column: 7 }]);
});

// The first text needs the literal parser, the second is plain JSON for the built-in one. Both
// must call the decorators in the same order.
test.each(['{ "a": [Int32(5)] }', '{ "a": [5] }'])('decorators meet inner values first: %s', (text) => {
  const kinds: ValueKind[] = [];
  const double = (_kind: ValueKind, value: unknown) => (typeof value === 'object' ? value : `${value}${value}`);
  const record = (kind: ValueKind, value: unknown) => {
    kinds.push(kind);
    return value;
  };
  // Decorators receive the finished marker, not the 5 inside it, so the whole marker is doubled.
  const value = text.includes('Int32') ? '$__int32_5$__int32_5' : '55';
  expect(bsonParse(text, [double, record])).toEqual({ a: [value] });
  // The first kind belongs to the innermost value, which differs between the two texts, and is
  // left out.
  expect(kinds.slice(1)).toEqual(['array', 'object']);
});

test('long texts are no burden', () => {
  const data = 'a'.repeat(20_000_000);
  // The trailing comma keeps the built-in parser from taking over.
  expect(bsonParse(`[BinData(0,"${data}"), "${data}",]`)).toEqual([`$__bindata_0_${data}`, data]);
  expect(bsonParse(`[${'/**/ // a\n'.repeat(200_000)}`)).toBe('');
});

// The first text never closes its string; the second contains `\d`, which is no escape in JSON.
test.each([`{"a": "${'x'.repeat(80)}`, String.raw`{"path": "The folder of all reports of all the years is C:\data"}`])(
  'a broken text is refused at once: %s',
  (text) => {
    const errors: unknown[] = [];
    expect(bsonParse(text, [], { log: (error) => errors.push(error) })).toBe('');
    expect(errors).toHaveLength(1);
  },
);
