/*
 * Pins down which marker string or plain value comes out for a type and its data. The rows run
 * from numbers and typed texts to whole documents, where the type is left out.
 */
import { expect, test } from 'vitest';
import { encode } from './encode.ts';

// NaN becomes the text `Double(NaN)`, which the parser refuses, hence the empty text. `Int32(1)`
// under the type `string` stays untouched, because that type isn't one of the extended ones.
test.each([
  [{ type: 'integer32', data: 12 }, '$__int32_12'],
  [{ type: 'integer64', data: 15 }, '$__int64_15'],
  [{ type: 'double', data: 1e21 }, '$__double_1e+21'],
  [{ type: 'decimal128', data: 24.455 }, '$__dec128_24.455'],
  [{ type: 'double', data: Number.NaN }, ''],
  [{ data: 5 }, 5],
  [{ type: 'objectId', data: 'abc' }, 'abc'],
  [{ type: 'objectId', data: 'ObjectId("507f")' }, '$__oid_507f'],
  [{ type: 'date', data: 'ISODate("2016-04-08T15:06:21.595Z")' }, '$__date_2016-04-08T15:06:21.595Z'],
  [{ type: 'regex', data: '/a+/' }, '$__rgxp_/a+/'],
  [{ type: 'JavaScript', data: 'say "hi"\n' }, 'say "hi"\n'],
  [{ type: 'string', data: 'Int32(1)' }, 'Int32(1)'],
  [{ type: 'objectId', data: true }, true],
  [{ data: ' { "a": Int32(1) } ' }, { a: '$__int32_1' }],
  [{ data: '{ "$minKey": 1 }' }, '$__minKey_1'],
  [{ data: '{ "$minKey": 1 }', excludeDecorators: true }, { $minKey: 1 }],
  [{ data: '{ "$minKey": { "type": "string" } }' }, { $minKey: { type: 'string' } }],
  [{ data: '{ "_bsontype": "Code", "code": "f()" }' }, '$__js_f()'],
  [{ data: '{ "_bsontype": "Code", "code": "f()", "scope": [] }' }, '$__jswscope_f()'],
])('encodes %j', (encoding, value) => {
  expect(encode(encoding)).toEqual(value);
});
