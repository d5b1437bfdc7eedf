/*
 * Converts one record with a nested, self-referencing type and compares the whole JSON Schema,
 * from the order of combined types to the list of required fields.
 */
import { expect, test } from 'vitest';
import { convertAvroSchema } from './avroSchema.ts';

test('a record becomes an object, and a type that is used again a definition', () => {
  const part = {
    type: 'record',
    name: 'Part',
    fields: [{ name: 'parts', type: { type: 'array', items: ['null', 'Part'] } }],
  };
  // State is used just once and therefore stays inline, while Part becomes a definition because
  // its own list names it. The default of "sizes" is an object, which the result leaves out, but
  // it still makes the field optional.
  const fields = [
    { name: 'at', type: { type: 'long', logicalType: 'timestamp-millis' }, doc: 'When' },
    { name: 'note', type: ['null', 'string', 'long'] },
    { name: 'sizes', type: { type: 'map', values: ['null', 'int'] }, default: {} },
    { name: 'state', type: { type: 'enum', name: 'State', symbols: ['NEW'] }, default: 'NEW' },
    { name: 'part', type: part },
  ];
  const $ref = '#/definitions/shop.Part';
  // Null stands beside the reference, which has no type of its own to extend.
  const items = { anyOf: [{ $ref }, { type: 'null' }] };

  expect(convertAvroSchema({ type: 'record', name: 'Order', namespace: 'shop', fields })).toEqual({
    $schema: 'http://json-schema.org/draft-07/schema#',
    type: 'object',
    properties: {
      at: { type: 'string', format: 'date-time', description: 'When' },
      note: { type: ['string', 'integer'], format: 'int64' },
      sizes: { type: 'object', patternProperties: { '^.*$': { type: ['integer', 'null'] } } },
      state: { type: 'string', enum: ['NEW'], default: 'NEW' },
      part: { $ref },
    },
    required: ['at', 'part'],
    definitions: {
      'shop.Part': { type: 'object', properties: { parts: { type: 'array', items } }, required: ['parts'] },
    },
  });
});
