/*
 * Checks that texts which an import brings take on the names that the model has for tables and
 * columns, while texts that a person has edited stay. Most cases read a source into an empty
 * model, rename things as a person would, and read a changed source into the result. The number or
 * letter in a condition tells the two reads apart: with the same one the import has nothing new to
 * say, with another its text must win, but under the names of the model. SQL scripts come first,
 * then what servers deliver.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, ownValue } from '../../model/objects.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { importFile, mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { readBuckets } from '../couchbase/readBuckets.ts';
import { followNames } from '../following/followNames.ts';
import { readDatabases } from '../mongoDb/readDatabases.ts';
import { readDdl } from '../sql/readDdl.ts';

/**
 * Without a model the script goes into an empty one. With one, the script is merged into it, as in
 * a second import of the same file.
 */
const read = async (text: string, model: Model = getEmptyModel(exampleTarget)): Promise<Model> => {
  const result = await readText(readDdl, { text, target: exampleTarget, model, options: { dialect: 'postgres' } });
  return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
};

/** A person gives collections and fields other names, and all texts follow. */
const rename = (target: TargetConfigs, before: Model, names: Readonly<Record<string, string>>): Model => {
  // Each name is looked up once in the names from before, so { total: 'id', id: 'total' }
  // exchanges two columns instead of turning both into one.
  const renamed = mapFields(before, (field) => ({ ...field, name: ownValue(names, field.name ?? '') ?? field.name! }));
  const collections = renamed.collections?.map((entity) => ({
    ...entity,
    collectionName: ownValue(names, entity.collectionName) ?? entity.collectionName,
  }));
  // Up to here only the names have changed. followNames compares them with the model from before
  // and carries them into the texts.
  return followNames({ target, model: { ...renamed, collections: collections ?? [] }, before });
};

/**
 * The order matters to the expectations: for each table its checks, the filters of its indexes and
 * the expressions of its columns, then the queries of all views.
 */
const listTexts = ({ collections = [], views = [] }: Model): readonly unknown[] => [
  ...collections.flatMap((table) => [
    ...listRows(getProperty(table, 'chkConstr')).map((row) => row['constrExpression']),
    ...listRows(getProperty(table, 'Indxs')).map((row) => row['indxFilterExpression']),
    ...listRows(table.properties).flatMap(({ expression = [] }) => expression),
  ]),
  ...views.map(({ selectStatement }) => selectStatement),
];

/**
 * The limit stands in the check, the generated column, the index and the view, so that another
 * limit makes all four texts differ while the names stay the same.
 */
const dump = (limit: number): string => `
  CREATE TABLE orders (id int, total int, gross int GENERATED ALWAYS AS (total + ${limit}) STORED,
    CHECK (total > ${limit}));
  CREATE INDEX large ON orders (id) WHERE total > ${limit};
  CREATE VIEW big AS SELECT id, total FROM orders WHERE total > ${limit};`;

test.each([
  ['other names', { orders: 'sales', total: 'amount' }, ['amount', 'id', 'sales']],
  ['exchanged their names', { total: 'id', id: 'total' }, ['id', 'total', 'orders']],
])('where tables or columns have %s, all that a dump says anew has those of the model', async (_, names, expected) => {
  // These are the names that the model has for the columns total and id and the table orders. In
  // the second case total is called id, so the check becomes "id > 2".
  const [total, id, table] = expected;
  const renamed = rename(exampleTarget, await read(dump(1)), names);

  expect(listTexts(await read(dump(2), renamed))).toEqual([
    `${total} > 2`,
    `${total} > 2`,
    `${total} + 2`,
    `SELECT ${id}, ${total} FROM ${table} WHERE ${total} > 2`,
  ]);
});

test('a column that a new view can’t show, since people have moved it to a table that isn’t there, is named', async () => {
  const target = exampleTarget;
  const tables = 'CREATE TABLE orders (id int, total int); CREATE TABLE b (id int);';
  const model = await read(tables);
  const [orders, b] = model.collections!;
  // Moves total, the second column of orders, into b. The script read next still has it in orders.
  const edited = moveField({ target, model }, [orders!.id, orders!.properties![1]!.id], { parentPath: [b!.id] }).model;
  const text = `${tables} CREATE VIEW v AS SELECT id, total FROM orders; CREATE VIEW w AS SELECT id FROM orders;`;
  const result = await readText(readDdl, { text, target, model: edited, options: { dialect: 'postgres' } });
  const { missedNames } = await importFile(target, edited, { path: 'a.sql', format: 'ddl', result });
  // Both views are new, but w shows only id, which has stayed in orders, so it isn't reported.
  expect(missedNames).toEqual(['v.total']);
});

test('what a person has made of a text outlasts a dump that repeats it, under any name of its columns', async () => {
  const renamed = rename(exampleTarget, await read(dump(1)), { total: 'amount' });
  // Stands for a person's edit: "amount > 1" becomes "amount > 10" and "amount + 1" becomes
  // "amount + 10", wherever they occur in the model.
  const edited = JSON.parse(JSON.stringify(renamed).replace(/amount ([>+]) 1/g, 'amount $1 10')) as Model;

  // The script says "total > 1" once more, which is what it said at first, so the edited texts
  // have to remain as they are.
  expect(listTexts(await read(dump(1), edited))).toEqual(listTexts(edited));
});

test('a view that comes without its table finds that by its names in the database', async () => {
  const renamed = rename(exampleTarget, await read(dump(1)), { orders: 'sales', total: 'amount' });
  // The script has no CREATE TABLE, so orders and total can be found only in the model, where they
  // are called sales and amount. The limit of 9 makes the query differ from the earlier one.
  const { views } = await read('CREATE VIEW big AS SELECT id FROM orders WHERE total > 9;', renamed);

  expect(views).toMatchObject([{ selectStatement: 'SELECT id FROM sales WHERE amount > 9' }]);
});

/**
 * What both server readers need of a request besides target and model. No question is answered
 * with yes.
 */
const server = { earlier: [], options: {}, report: () => {}, ask: async () => false };

test('a pipeline and a filter of a server have the names of the model', async () => {
  const target = mongoDbTarget;
  // The total goes into the filter of the index and into the pipeline, so reading with 1 and then
  // with 2 changes both texts but no name.
  const readServer = (model: Model, total: number): Promise<Model> => {
    const fields = [{ name: 'total', kind: 'double' as const }];
    const indexes = [{ name: 'large', key: { total: 1 }, partialFilterExpression: { total } }];
    const collections = [{ draft: { id: 'orders', name: 'orders', fields }, options: {}, indexes }];
    const views = [{ name: 'big', options: { viewOn: 'orders', pipeline: [{ $match: { total } }] } }];
    const found = { databases: [{ name: 'shop', collections, views }], links: [], warnings: [] };
    const result = readDatabases({ ...server, target, model }, found);
    return mergeFile(target, model, { path: 'shop', format: 'instance', result });
  };
  const renamed = rename(target, await readServer(getEmptyModel(target), 1), { total: 'amount' });

  expect(await readServer(renamed, 2)).toMatchObject({
    collections: [{ indexes: [{ partialFilterExpression: '{"amount":2}' }] }],
    views: [{ pipeline: '[{"$match":{"amount":2}}]' }],
  });
});

test('so has the condition of an index in a bucket', async () => {
  const target = couchbaseTarget;
  // Only the condition varies between the two reads. The other values of the index repeat what the
  // model has already.
  const readServer = (model: Model, whereClause: string): Promise<Model> => {
    const entities = [{ id: 'hotel', name: 'hotel', fields: [{ name: 'city', kind: 'string' as const }] }];
    const index = {
      indxName: 'i',
      indxType: 'Secondary' as const,
      isActivated: true,
      bucketName: 'travel',
      whereClause,
    };
    const result = readBuckets({ ...server, target, model }, [{ name: 'travel', entities, indexes: [index] }]);
    return mergeFile(target, model, { path: 'travel', format: 'instance', result });
  };
  const renamed = rename(target, await readServer(getEmptyModel(target), 'city > "a"'), { city: 'town' });

  expect(await readServer(renamed, 'city > "b"')).toMatchObject({
    buckets: [{ indexes: [{ whereClause: 'town > "b"' }] }],
  });
});
