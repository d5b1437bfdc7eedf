/*
 * Checks that a schema keeps the target's own types down to a JSON text and has plain JSON types
 * below it.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget } from '../../config/builtInTargets.ts';
import { rewriteJSONTypes } from './schemaTypes.ts';

test('inside of a JSON text, a schema has the types of JSON', () => {
  const schema = {
    type: 'map',
    properties: {
      size: { type: 'number' },
      text: {
        type: 'jsonObject',
        description: 'As it came',
        properties: { width: { type: 'jsonNumber', minimum: 1, unheardOf: true } },
        oneOf: [{ type: 'jsonArray', items: { type: 'jsonString' } }],
      },
    },
  };

  // The `jsonArray` branch keeps its name because a choice describes the text itself, while
  // `unheardOf` goes, as it is no keyword of the types involved.
  expect(rewriteJSONTypes(dynamoDbTarget, schema)).toEqual({
    type: 'map',
    properties: {
      size: { type: 'number' },
      text: {
        type: 'jsonObject',
        description: 'As it came',
        properties: { width: { type: 'number', minimum: 1 } },
        oneOf: [{ type: 'jsonArray', items: [{ type: 'string' }] }],
      },
    },
  });
});
