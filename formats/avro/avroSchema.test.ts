/*
 * Converts whole Avro records and compares the complete JSON Schema, so that each field of the
 * first test stands for one rule of the converter. The second test covers a malformed record, both
 * when converting it and when deciding whether a file is a schema at all.
 */
import { expect, test } from 'vitest';
import { convertAvroSchema, isAvroSchema } from './avroSchema.ts';

test('a record becomes an object, and a type that is used again a definition', () => {
  const part = {
    type: 'record',
    name: 'Part',
    fields: [{ name: 'parts', type: { type: 'array', items: ['null', 'Part'] } }],
  };
  // State is declared in one field and named again in a later one, so both places must end up as
  // references. Only "at" and "part" have neither a default nor null among their types, which
  // makes them the required ones.
  const fields = [
    { name: 'at', type: { type: 'long', logicalType: 'timestamp-millis' }, doc: 'When' },
    { name: 'note', type: ['null', 'string', 'long'] },
    { name: 'sizes', type: { type: 'map', values: ['null', 'int'] }, default: {} },
    { name: 'state', type: { type: 'enum', name: 'State', symbols: ['NEW'] }, default: 'NEW' },
    { name: 'part', type: part },
    { name: 'was', type: ['null', 'State'], default: null },
    { name: 'kind', type: ['null', { type: 'enum', name: 'Kind', symbols: ['A'] }] },
    { name: 'lines', type: [{ type: 'array', items: 'string' }, 'null'] },
  ];
  const $ref = '#/definitions/shop.Part';
  // Part names itself inside its own list, and a reference has no type that null could join, hence
  // anyOf.
  const items = { anyOf: [{ $ref }, { type: 'null' }] };

  expect(convertAvroSchema({ type: 'record', name: 'Order', namespace: 'shop', fields })).toEqual({
    $schema: 'http://json-schema.org/draft-07/schema#',
    type: 'object',
    properties: {
      at: { type: 'string', format: 'date-time', description: 'When' },
      note: { type: ['string', 'integer', 'null'], format: 'int64' },
      sizes: { type: 'object', patternProperties: { '^.*$': { type: ['integer', 'null'] } } },
      state: { $ref: '#/definitions/shop.State', default: 'NEW' },
      part: { $ref },
      was: { anyOf: [{ $ref: '#/definitions/shop.State' }, { type: 'null' }] },
      kind: { type: ['string', 'null'], enum: ['A', null] },
      lines: { type: ['array', 'null'], items: { type: 'string' } },
    },
    required: ['at', 'part'],
    definitions: {
      'shop.State': { type: 'string', enum: ['NEW'] },
      'shop.Part': { type: 'object', properties: { parts: { type: 'array', items } }, required: ['parts'] },
    },
  });
});

test('a damaged record is named, and not read as a document', () => {
  // The misspelt key leaves the field without a name. The record sits inside another one, so the
  // message must name Address, not Order.
  const damaged = { type: 'record', name: 'Address', fields: [{ nme: 'city', type: 'string' }] };
  const order = { type: 'record', name: 'Order', fields: [{ name: 'home', type: damaged }] };

  expect(() => convertAvroSchema(order)).toThrow('In the Avro record "Address", each field needs a name and a type.');
  expect(['address.avsc', 'address.json'].map((fileName) => isAvroSchema(damaged, fileName))).toEqual([true, false]);
});
