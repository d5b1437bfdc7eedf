/*
 * Checks the names, quotes and escaped texts that models get in dbt. The first test goes through
 * the writer of files, with a callback in place of the plugin, and the other two call
 * `describeModels` directly.
 */
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import { mapTexts } from '../../../common/records.ts';
import type { Model } from '../../../model/model.ts';
import { entity, field, modelOf } from '../../../testing/documentModels.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import { writeScriptFiles } from '../scriptFiles.ts';
import { createDbtProvider } from './dbtProvider.ts';
import { describeModels, type DbtProperties } from './describeModels.ts';

/**
 * Writes one file per container and reads the YAML back, so that the result has a list of model
 * names for each file. The set keeps a warning once, even if several containers give it.
 */
const write = async (model: Model) => {
  const warnings = new Set<string>();
  const files = await writeScriptFiles(
    {
      target: exampleTarget,
      model,
      kindKey: 'dbt',
      // Only the schemas are used here. The dialect that the writer also sends has no effect on
      // these names.
      callPlugin: async (_method, data) =>
        describeModels(createDbtProvider(), (data as { readonly schemas: readonly string[] }).schemas),
      warn: (warning) => void warnings.add(warning),
    },
    { level: 'container' },
  );
  const names = files.map(({ text }) => (parse(text as string) as DbtProperties).models.map(({ name }) => name));
  return { names, warnings: [...warnings] };
};

test('each table has a name of its own for dbt, and who reads the files knows what they lack', async () => {
  const columns = [field('id', 'int')];
  const table = (id: string, collectionName: string, bucketId: string) =>
    entity(id, columns, { collectionName, bucketId });
  // `customer` and `Customer` differ only in case, which counts as the same name, so both get
  // their schema in front. `orders` is unique and stays short.
  const model = modelOf(
    [table('a', 'customer', 'sales'), table('b', 'orders', 'sales'), table('c', 'Customer', 'crm')],
    {
      buckets: [
        { id: 'sales', name: 'sales' },
        { id: 'crm', name: 'crm' },
      ],
      relationships: [{ id: 'r', name: 'r', parentCollection: 'a', childCollection: 'b' }],
    },
  );

  expect(await write(model)).toEqual({
    names: [['sales_customer', 'orders'], ['crm_Customer']],
    warnings: [
      expect.stringContaining('longer ones: sales_customer, crm_Customer.'),
      expect.stringContaining('The relationships of the model'),
    ],
  });
  // Without a namesake or a relationship, there is neither a longer name nor a warning.
  const others = modelOf([table('a', 'customer', 'sales')]);
  expect(await write(others)).toEqual({ names: [['customer']], warnings: [] });
});

test('names of columns have quotes where the chosen database needs them', () => {
  // `order` is reserved in each case below, `language` only for Redshift, and `first name` needs
  // quotes for its space.
  const properties = { id: {}, order: {}, language: {}, 'first name': {} };
  const listQuoted = (dialect?: 'snowflake' | 'redshift', isCaseSensitive = false) =>
    describeModels(createDbtProvider({}, dialect), [JSON.stringify({ properties, isCaseSensitive })])
      .models[0]?.columns?.filter(({ quote }) => quote)
      .map(({ name }) => name);

  expect(listQuoted()).toEqual(['order', 'first name']);
  expect(listQuoted('redshift')).toEqual(['order', 'language', 'first name']);
  expect(listQuoted('snowflake')).toEqual(['order', 'first name']);
  // In a table marked as case-sensitive, even `id` has quotes.
  expect(listQuoted('snowflake', true)).toEqual(Object.keys(properties));
});

test('dbt runs nothing that a model says', () => {
  // The last part has three braces in a row: the first two are escaped, and the third is then
  // plain text.
  const hostile = `{{ doc('a') ~ env_var('SECRET') }} {% do x %} {{ doc(env_var('SECRET')) }} {{{ doc('b') }}`;
  // As dbt does, from the left.
  const printed = (text: string) =>
    text.replaceAll(/\{\{(.*?)\}\}|\{%.*?%\}/g, (template, expression = '') => {
      // A quoted literal prints what is in the quotes and a plain `doc` reference prints a mark.
      // Any other expression counts as run, which would show up in the result.
      const [, quoted, doc] = /^ (?:'([^']+)'|(doc\('\w+'\))) $/.exec(expression) ?? [];
      return quoted ?? (doc ? `<${doc}>` : `ran ${template}`);
    });
  const schema = {
    collectionName: hostile,
    description: `See {{ doc('orders') }}. ${hostile}`,
    properties: { [hostile]: { type: hostile, description: hostile } },
  };
  const provider = createDbtProvider({ getColumnConstraints: () => [{ type: 'check', expression: hostile }] });
  const [model] = describeModels(provider, [JSON.stringify(schema)]).models;

  const column = { name: hostile, data_type: hostile, description: hostile };
  // Printing must give back the texts of the model. For example, `{%` is written as `{{ '{%' }}`
  // and prints as `{%` again.
  expect(mapTexts(model, printed)).toMatchObject({
    name: hostile,
    description: `See <doc('orders')>. ${hostile}`,
    columns: [{ ...column, constraints: [{ expression: hostile }] }],
  });
});
