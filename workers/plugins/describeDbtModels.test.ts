/*
 * Checks the dbt properties that come from JSON schemas, with the example plugin and without any.
 * The temporary folder stands for a plugin that has no dbt provider. Most cases pass one schema as
 * text and compare the resulting model, its columns and its constraints.
 */
import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { examplePluginFolder } from '../../testing/examplePlugin.ts';
import { describeDbtModels } from './describeDbtModels.ts';

/**
 * Both columns form the primary key, but only `number` is required. So `number` alone gets
 * `not_null` below, and `shop` doesn't get it from being in the key.
 */
const content = {
  description: 'What people bought',
  primaryKey: [{ compositePrimaryKey: [{ name: 'shop' }, { name: 'number' }] }],
  properties: {
    shop: { type: 'varchar', length: 20, primaryKey: true, compositePrimaryKey: true },
    number: { type: 'int', primaryKey: true, compositePrimaryKey: true, description: 'Counts from 1' },
  },
  required: ['number'],
};
const orders = JSON.stringify({ ...content, collectionName: 'orders' });
const order = { name: 'orders', description: 'What people bought' };

test('a plugin says what dbt calls its types, and which constraints there are', async () => {
  expect(await describeDbtModels(examplePluginFolder, { schemas: [orders], dialect: 'mssql' })).toEqual({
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

/**
 * The shape that remains when neither keys nor `required` are turned into constraints; just the
 * type of `shop` differs between its users.
 */
const withoutConstraints = (shopType: string) => ({
  version: 2,
  models: [
    {
      ...order,
      columns: [
        { name: 'shop', data_type: shopType },
        { name: 'number', description: 'Counts from 1', data_type: 'int' },
      ],
    },
  ],
});

// No dialect is given here either, so the type stays `varchar` and its length of 20 isn't written.
test('without its help, columns keep their types and have no constraints', async () => {
  expect(await describeDbtModels(tmpdir(), { schemas: [orders] })).toEqual(withoutConstraints('varchar'));
});

test('a view has none of the keys of the table that it shows', async () => {
  // `name` in place of `collectionName` marks the schema as a view. The primary key and `required`
  // are still in it and must have no effect.
  const view = JSON.stringify({ ...content, name: 'orders' });

  expect(await describeDbtModels(examplePluginFolder, { schemas: [view], dialect: 'mssql' })).toEqual(
    withoutConstraints('varchar(20)'),
  );
});

test('dbt is told to quote names that no query could do without quotes, and takes no text for a template', async () => {
  // `{{name}}` would be evaluated by dbt, so its opening braces become an expression that prints
  // them. The call of `doc` is meant for dbt and stays.
  const column = { type: 'int', description: 'Dear {{name}}, {{ doc("names") }}' };
  const table = JSON.stringify({ collectionName: 't', properties: { 'First name': column } });

  expect(await describeDbtModels(tmpdir(), { schemas: [table] })).toMatchObject({
    models: [
      { columns: [{ name: 'First name', quote: true, description: `Dear {{ '{{' }}name}}, {{ doc("names") }}` }] },
    ],
  });
});

test.each([
  ['mssql', 'nvarchar(9)', '[First "name"]'],
  ['snowflake', 'varchar(9)', '"First ""name"""'],
  ['redshift', 'varchar(9)', '"First ""name"""'],
] as const)('%s: types and the names in a key are those of the scripts', async (dialect, type, name) => {
  // The second name holds quotes: brackets keep them as they are, while quoted names double them.
  // `id` needs no quoting and stays bare.
  const key = [{ compositeUniqueKey: [{ name: 'id' }, { name: 'First "name"' }] }];
  const properties = { id: { type: 'nvarchar', length: 9 } };
  const table = JSON.stringify({ collectionName: 't', properties, uniqueKey: key, required: ['id'] });

  expect(await describeDbtModels(examplePluginFolder, { schemas: [table], dialect })).toMatchObject({
    models: [{ constraints: [{ type: 'unique', columns: ['id', name] }], columns: [{ data_type: type }] }],
  });
});
