/*
 * Writes a wrong kind of value into a field of a small model and checks that the violation names
 * its place and the kind that is needed, while a number written as digits passes.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { field } from '../../testing/documentModels.ts';
import { findSchemaViolation } from './findSchemaViolation.ts';

test.each([
  ['minLength', 'ten', 'must be number'],
  ['minLength', '12345678901234567890', undefined],
  ['enum', 'red', 'must be array'],
])('%s with the value %j', (key, value, description) => {
  const total = field('total', 'string', { [key]: value });
  const model = { ...shopModel, collections: [{ id: 'o', collectionName: 'orders', properties: [total] }] };
  const place = `collections/orders/properties/total/${key}`;
  // Without a description the expectation is undefined itself, so that row demands no violation.
  expect(findSchemaViolation(model, mongoDbTarget)).toEqual(
    description && { place, constraintName: 'type', description },
  );
});
