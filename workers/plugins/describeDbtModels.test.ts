import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { examplePluginFolder } from '../../testing/examplePlugin.ts';
import { describeDbtModels } from './describeDbtModels.ts';

const orders = JSON.stringify({
  collectionName: 'orders',
  description: 'What people bought',
  properties: {
    shop: { type: 'varchar', length: 20, compositePrimaryKey: true },
    number: { type: 'int', compositePrimaryKey: true, description: 'Counts from 1' },
  },
  required: ['number'],
});
const order = { name: 'orders', description: 'What people bought' };

test('a plugin says what dbt calls its types, and which constraints there are', async () => {
  expect(await describeDbtModels(examplePluginFolder, { schemas: [orders] })).toEqual({
    version: 2,
    models: [
      {
        ...order,
        constraints: [{ type: 'primary_key', columns: ['shop', 'number'] }],
        columns: [
          { name: 'shop', data_type: 'varchar(20)' },
          { name: 'number', description: 'Counts from 1', data_type: 'int', constraints: [{ type: 'not_null' }] },
        ],
      },
    ],
  });
});

test('without its help, columns keep their types and have no constraints', async () => {
  expect(await describeDbtModels(tmpdir(), { schemas: [orders] })).toEqual({
    version: 2,
    models: [
      {
        ...order,
        columns: [
          { name: 'shop', data_type: 'varchar' },
          { name: 'number', description: 'Counts from 1', data_type: 'int' },
        ],
      },
    ],
  });
});
