/*
 * Sends values through Extended JSON and real BSON bytes and compares what arrives. Covered are
 * database values of the current and of older libraries, numbers that lose their wrapper, and
 * plain objects that merely resemble one. The last test calls `toExtendedJson` directly, to tell a
 * cycle from an object that is used twice.
 */
import {
  Binary,
  Code,
  DBRef,
  Decimal128,
  Double,
  Int32,
  Long,
  MinKey,
  ObjectId,
  Timestamp,
  deserialize,
  serialize,
} from 'bson';
import { expect, test } from 'vitest';
import { fromExtendedJson, toExtendedJson } from './extendedJson.ts';

/** As it crosses between processes: as one BSON document. */
const send = (value: unknown): unknown => {
  // BSON needs a document at the top, so the value travels as a member of one; lists can then be
  // sent as well.
  const bytes = serialize({ value: toExtendedJson(value) });
  return fromExtendedJson(deserialize(bytes)['value']);
};

test('database values arrive as they were sent', () => {
  const id = new ObjectId('507f1f77bcf86cd799439011');
  // 9007199254740993 is 2^53 + 1, the first integer that a plain number would round. It also
  // stands in the scope of the code, which has to be wrapped on its own.
  const value = {
    id,
    date: new Date('2016-04-08T15:06:21.595Z'),
    before1970: new Date(-5),
    big: Long.fromString('9007199254740993'),
    price: Decimal128.fromString('24.455'),
    bytes: new Binary(new Uint8Array([1, 2, 3]), 5),
    time: new Timestamp({ t: 5, i: 1 }),
    least: new MinKey(),
    code: new Code('f()', { big: Long.fromString('9007199254740993') }),
    reference: new DBRef('orders', id, 'shop'),
    list: [1.5, null, { text: 'a' }],
  };
  expect(send(value)).toEqual(value);
});

test('numbers become plain numbers; functions and missing values are dropped', () => {
  const numbers = { long: Long.fromNumber(5), int: new Int32(6), double: new Double(1.5), big: 7n };
  // The strict comparison matters here: `toEqual` would overlook a member `no` that arrives as
  // undefined.
  expect(send({ ...numbers, act: () => 1, no: undefined })).toStrictEqual({ long: 5, int: 6, double: 1.5, big: 7 });
});

test('a schema that describes fields with names of wrappers stays a schema', () => {
  // `$ref` makes a reference only together with `$id`, and `$oid` doesn't hold an id here.
  const schema = { $oid: { type: 'string' }, $ref: '#/definitions/a', properties: { $minKey: { type: 'number' } } };
  expect(send(schema)).toEqual(schema);
  // `soon` is no date, so reading and writing it again doesn't give the same text, and the object
  // stays.
  expect(send({ $date: 'soon' })).toEqual({ $date: 'soon' });
});

test('values of an older library keep their content', () => {
  // These objects carry a type name but no version mark, so they are rebuilt before they are
  // wrapped.
  const old = {
    id: { _bsontype: 'ObjectID', id: new ObjectId('507f1f77bcf86cd799439011').id },
    time: { _bsontype: 'Timestamp', low_: 1, high_: 5 },
    big: { _bsontype: 'Long', low_: 1, high_: 2097152 },
    bytes: { _bsontype: 'Binary', buffer: new Uint8Array([1, 2, 0, 0]), position: 2, sub_type: 0 },
    code: { _bsontype: 'Code', code: 'f()', scope: { a: 1 } },
  };
  expect(send(old)).toEqual({
    id: new ObjectId('507f1f77bcf86cd799439011'),
    time: new Timestamp({ t: 5, i: 1 }),
    big: Long.fromString('9007199254740993'),
    bytes: new Binary(new Uint8Array([1, 2])),
    code: new Code('f()', { a: 1 }),
  });
});

test('a value that contains itself is refused, one that is used twice is not', () => {
  const shared = { a: 1 };
  // An object counts as an ancestor only while its own members are being wrapped, so its second
  // use in the list is no cycle.
  expect(toExtendedJson([shared, shared])).toEqual([shared, shared]);
  const loop: Record<string, unknown> = {};
  loop['self'] = loop;
  expect(() => toExtendedJson(loop)).toThrow('contains itself');
});
