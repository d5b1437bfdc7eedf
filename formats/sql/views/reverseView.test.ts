/*
 * Tests how `reverseView` makes a view's fields from a statement, a schema or both, with
 * references to the column of a small model. The calls differ only in the package that they pass.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import type { Model } from '../../../model/model.ts';
import { reverseView, type ViewPackage } from './reverseView.ts';

const model: Model = {
  id: 'model',
  appTarget: 'MONGODB',
  modelName: 'shop',
  buckets: [{ id: 'sales', name: 'Sales' }],
  collections: [
    {
      id: 'orders',
      collectionName: 'All orders',
      code: 'orders',
      bucketId: 'sales',
      properties: [{ id: 'price', name: 'Price paid', code: 'price', type: 'numeric' }],
    },
  ],
};

/**
 * The fixed id matters, since the ids of references are derived from it.
 */
const reverse = (viewData: ViewPackage) =>
  reverseView({ target, model, bucketId: 'sales', viewData: { id: 'v', ...viewData } });

const ddl = { type: 'snowflake', script: 'CREATE VIEW v AS SELECT PRICE, price * 2 AS twice FROM SALES.ORDERS' };
const jsonSchema = JSON.stringify({
  properties: {
    twice: { type: 'number' },
    paid: { $ref: '#collection/definitions/orders/price' },
    lost: { $ref: '#collection/definitions/gone/a' },
  },
});

// `twice` tells the two sources apart: the statement leaves it a string, and the schema makes it
// numeric. `lost` points to a collection that the model doesn't have, so it becomes the view's own
// field.
test.each([
  ['the statement goes before the schema', { ddl, jsonSchema }, ['PRICE price', 'twice string']],
  [
    'without columns it gives way',
    { ddl: { ...ddl, script: '' }, jsonSchema },
    ['twice numeric', 'paid price', 'lost string'],
  ],
  [
    'both together, in the order of a document',
    { ddl, jsonSchema, mergeSchemas: true, documentTemplate: { paid: 1 } },
    ['paid price', 'PRICE price', 'twice numeric', 'lost string'],
  ],
])('%s', async (_, viewData, columns) => {
  const { viewOn, properties = [] } = await reverse(viewData);
  expect(viewOn).toBe('orders');
  expect(properties.map(({ name, ref, type }) => `${name} ${ref ?? type}`)).toEqual(columns);
});

test('a view that is made again has the same references', async () => {
  const [first, second] = await Promise.all([reverse({ ddl }), reverse({ ddl })]);
  // Only the reference is compared: a computed column such as `twice` has no `$ref` from which a
  // lasting id could be made.
  expect(second.properties?.[0]).toEqual(first.properties?.[0]);
});
