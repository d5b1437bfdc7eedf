/*
 * Runs the Couchbase writers on one model full of special cases. The generated N1QL is read back
 * by the project's own parser, so the first tests check both the exact text and whether the
 * grammar accepts it. The Ottoman module is executed instead, and its exports are compared.
 */
import { expect, it } from 'vitest';
import { couchbaseTarget as target } from '../../config/builtInTargets.ts';
import { awkwardName, entity, field, itemOf, modelOf } from '../../testing/documentModels.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { parseIndexesFromN1qlStatements } from '../statements/n1ql/parseIndexes.ts';

/**
 * With the sample "Ulm" for the city, the four segments give "order", "::", "Ulm" and "-77", as
 * the pattern asks for two sevens.
 */
const primaryKeyStructure = [
  { segmentType: 'constant', segmentValue: 'order' },
  { segmentType: 'separator', segmentValue: '::' },
  { segmentType: 'field', segmentKey: [{ keyId: 'city' }] },
  { segmentType: 'pattern', segmentRegex: '-7{2}' },
];
/**
 * The number sample is 2^53 + 1, which a JavaScript number can't hold, so it is given as text and
 * must reach the script digit by digit. The deactivated field must appear neither in the samples
 * nor among the index keys.
 */
const orders = entity('orders', [
  field('key', 'string', { key: true, primaryKey: true, primaryKeyStructure }),
  field('address', 'document', {
    properties: [field('city', 'string', { sample: 'Ulm', maxLength: 20, required: true })],
  }),
  field(awkwardName, 'number', { sample: '9007199254740993' }),
  field('note', 'string', { sample: 'no $__oid_1' }),
  field('hidden', 'string', { isActivated: false }),
]);
const key = (...path: string[]) => ({ path: ['orders', ...path] });
const withOptions = { defer_build: true, num_replica: 0, nodes: [{ nodeName: 'a:8091' }, { nodeName: 'b:8091' }] };
const indexes = [
  { indxName: 'all', indxType: 'Primary' },
  {
    indxName: 'by city',
    indxType: 'Secondary',
    indxKey: [{ ...key('address', 'city'), type: 'descending' }, key('hidden'), key('key')],
    functionExpr: 'LOWER(name)',
    partitionByHash: 'Keys',
    partitionByHashKeys: [key('address', 'city')],
    whereClause: 'paid = true',
    usingGSI: true,
    withOptions,
  },
  { indxName: 'tags', indxType: 'Array', arrayExpr: 'DISTINCT ARRAY t FOR t IN tags END' },
  { indxName: awkwardName, indxType: 'Secondary', indxKey: [key(awkwardName)] },
  { indxName: 'off', indxType: 'Secondary', indxKey: [key(awkwardName)], isActivated: false },
  { indxName: 'hidden', indxType: 'Secondary', indxKey: [key('hidden')] },
  { indxName: 'empty', indxType: 'Secondary' },
  { indxType: 'Primary', withOptions: { defer_build: true } },
  { indxType: 'Secondary', indxKey: [key('address', 'city')] },
];
const model = modelOf([orders], { dbVersion: 'v6.0', buckets: [{ id: 'sales', name: 'my sales', indexes }] });

it('writes indexes and samples that the grammar takes', async () => {
  const options = { additionalOptions: { includeSamples: true }, numberOfDocuments: 2 };
  const script = await scriptOf({ target, model, kindKey: 'Couchbase Script', options });

  // Five of the nine rows are read back. The deactivated index, the one whose only key is a
  // deactivated field, the one without keys and the secondary one without a name don't count as
  // statements.
  expect(parseIndexesFromN1qlStatements(script)).toMatchObject([
    { bucketName: 'my_sales', indxName: 'all', indxType: 'Primary' },
    { indxName: 'by_city', whereClause: 'paid = true', partitionByHash: 'Keys', usingGSI: true, withOptions },
    { indxName: 'tags', arrayExpr: 'DISTINCT ARRAY t FOR t IN tags END' },
    { indxKey: [{ type: 'ascending' }] },
    { indxName: '#primary', indxType: 'Primary' },
  ]);
  // These are the two indexes with defer_build, and the primary one without a name is listed as
  // #primary.
  expect(script).toContain('BUILD INDEX ON `my_sales` (`by_city`, `#primary`);');
  expect(script).toContain('/* This index has no keys.\nCREATE INDEX `empty`');
  expect(script).toContain('/* Only a primary index can do without a name.\nCREATE INDEX\n');
  expect(script).toContain('CREATE PRIMARY INDEX `all`\n\tON `my_sales` ;');
  // The document's key isn't part of its content, so the key field is indexed as META().id. The
  // deactivated field between the two keys is gone, and the function expression comes last.
  expect(script).toContain('(`address`.`city` DESC,META().id,LOWER(name))');
  // Both documents get the same sample key, so the second takes a suffix.
  expect(script.match(/VALUES \("[^"]*"/g)).toEqual(['VALUES ("order::Ulm-77"', 'VALUES ("order::Ulm-77-2"']);
  expect(script).toContain(': 9007199254740993,');
  // The double quotes matter: they limit the check to field names in the JSON samples.
  expect(script).not.toContain('"hidden"');
});

it('an index on a field in an array has all its values', async () => {
  const lines = field('lines', 'array', { properties: [itemOf('line', 'string')] });
  const phone = itemOf('phone', 'document', { properties: [field('number', 'string'), lines] });
  const people = entity('people', [field('phones', 'array', { properties: [phone] })]);
  // The path goes through the array's item as well, whose name "phone" gives way to a variable
  // such as item1 in the statement.
  const number = { path: ['people', 'phones', 'phone', 'number'] };
  const line = { path: ['people', 'phones', 'phone', 'lines', 'line'] };
  // The server refuses the last one.
  const keys = [[number], [line], [number, line]];
  const rows = keys.map((indxKey, place) => ({ indxName: `i${place}`, indxType: 'Secondary', indxKey }));
  const script = await scriptOf({
    target,
    model: modelOf([people], { buckets: [{ id: 'sales', name: 'sales', indexes: rows }] }),
    kindKey: 'Couchbase Script',
  });

  // Matching a list also compares its length, so this shows that the third index, with keys from
  // two levels of arrays, isn't read as a statement.
  expect(parseIndexesFromN1qlStatements(script)).toMatchObject([
    { arrayExpr: 'DISTINCT ARRAY item1.`number` FOR item1 IN `phones` END' },
    { arrayExpr: 'DISTINCT ARRAY (DISTINCT ARRAY item2 FOR item2 IN item1.`lines` END) FOR item1 IN `phones` END' },
  ]);
});

it('writes a module for Ottoman', async () => {
  const script = await scriptOf({ target, model, kindKey: 'Ottoman' }, { level: 'entity', id: 'orders' });
  // The module runs with a fake require. Object hands back the definition that it is given, and
  // Array collects the arguments of model in a list, so the exports show what the script passed
  // on.
  const module = {};
  // oxlint-disable-next-line no-new-func, no-implied-eval
  new Function('require', 'module', script)(() => ({ Schema: Object, model: Array }), module);

  // The key field is named by idKey and isn't among the properties, and the deactivated field is
  // left out.
  expect(module).toEqual({
    exports: [
      'orders',
      {
        address: { city: { type: String, maxLength: 20, required: true } },
        [awkwardName]: { type: Number },
        note: { type: String },
      },
      { scopeName: '_default', collectionName: '_default', idKey: 'key' },
    ],
  });
});
