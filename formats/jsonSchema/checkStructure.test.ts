/*
 * Runs `findStructureFaults` on small schemas and compares its reports with the expected ones. The
 * table plants one subschema as the property `a` and looks only at fault paths. The last test
 * passes whole schemas, as text or objects, and looks only at messages.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget, jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { orderSchema } from '../../testing/exampleSchemas.ts';
import { findStructureFaults } from './checkStructure.ts';

/**
 * Goes into the root, where the draft is read: under draft-07 `exclusiveMaximum` must be a number,
 * so `true` is a fault.
 */
const later = { $schema: 'http://json-schema.org/draft-07/schema#' };

// Places are relative to `a`, so an empty one means the subschema itself. Two wrong values are
// listed in the order of their keywords.
test.each<[unknown, readonly string[], object?, TargetConfigs?]>([
  [{ type: 'objectId', default: '$__oid_5f' }, []],
  [{ type: 'text' }, ['/type']],
  [{ type: [] }, ['/type']],
  [{ type: ['string', 'text'] }, ['/type']],
  [{ description: 'no type' }, ['']],
  [{ description: 'any type' }, [], {}, jsonTarget],
  [{ description: ['a', 'b'], oneOf: [{ type: 'string' }] }, ['/description']],
  [5, ['']],
  [{ type: 'string', minLength: '3', default: 3 }, ['/minLength', '/default']],
  [{ type: 'number', maximum: 1, exclusiveMaximum: true }, []],
  [{ type: 'number', exclusiveMaximum: true }, ['/exclusiveMaximum'], later],
  [{ type: 'array', items: [{ type: 'string' }, { type: 'text' }] }, ['/items/1/type']],
  [{ type: 'numberSet', items: { type: 'string' } }, [''], {}, dynamoDbTarget],
  [{ $ref: '#model/definitions/b' }, []],
  [{ $ref: 'other.json#/b' }, []],
  [{ $ref: '#/definitions/b' }, ['/$ref']],
  [{ $ref: '#/properties/a' }, ['/$ref']],
])('%j is wrong at %j', (a, places, root = {}, target = mongoDbTarget) => {
  const faults = findStructureFaults({ target, schema: { ...root, properties: { a } } });

  expect(faults.map(({ namePath }) => namePath)).toEqual(places.map((place) => `/properties/a${place}`));
});

test('texts, roots and normalization', () => {
  const check = (schema: unknown, normalization = false) =>
    findStructureFaults({ target: jsonTarget, schema, normalization }).map(({ errorMessage }) => errorMessage);

  expect(check(JSON.stringify(orderSchema))).toEqual([]);
  expect(check('{ "type": ')).toEqual(['System Error: Schema can`t be validated']);
  // A wrong root type ends the check early, so the faulty `a` adds no second message.
  expect(check({ type: 'string', properties: { a: 5 } })).toEqual([expect.stringContaining('"object" or "array"')]);
  // Normalization returns before a single type name is looked up, so `text` passes.
  expect(check({ properties: { a: { type: 'text' } } }, true)).toEqual([]);
});
