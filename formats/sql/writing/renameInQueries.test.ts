/*
 * Checks how the queries of views follow tables and columns that are renamed or moved to another
 * schema. Each test builds a model as it was, derives a changed one in which the ids stay the
 * same, and hands both to `renameInQueries`, which finds out by those ids what has another name
 * now. The expected SQL shows what has to change and, just as important, what has to stay:
 * aliases, functions, types, namesakes elsewhere and names that may mean several things.
 */
import { expect, test } from 'vitest';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { renameInQueries } from './renameInQueries.ts';

/**
 * The id equals the first name. Tests that change only the name afterwards thus still describe the
 * same column.
 */
const field = (name: string) => ({ id: name, name, type: 'string' });
/**
 * The names are chosen to collide: `orders` is a table and a column, `date` may be a type and
 * `day` a function, `order` is a keyword, and `id` exists in `clients` as well.
 */
const orders = {
  id: 'orders',
  collectionName: 'orders',
  properties: ['id', 'date', 'order', 'day', 'client', 'orders'].map(field),
};
const clients = { id: 'clients', collectionName: 'clients', properties: ['id', 'name'].map(field) };

// Each row has a query, the query expected after the renames and, in some, a new name for `id`. In
// `SELECT day(day) AS day FROM orders ORDER BY day` only the argument becomes `placed_at`: the
// first `day` is a function, the third names the result, and ORDER BY means that result. Quotes
// follow the new name and the style of the query: `order id` needs them because of its space, and
// a query with `[day]` gets `[key]`.
test.each([
  ['SELECT id, day FROM orders WHERE day > 1', 'SELECT id, placed_at FROM purchases WHERE placed_at > 1'],
  ['SELECT orders.day FROM s.orders', 'SELECT purchases.placed_at FROM s.purchases'],
  [
    "SELECT o.id, c.id AS day, 'day' FROM orders o JOIN clients AS c ON o.client = c.id",
    `SELECT o."order id", c.id AS day, 'day' FROM purchases o JOIN clients AS c ON o.client = c.id`,
    'order id',
  ],
  // It may mean the id of either.
  ['SELECT id FROM orders, clients', 'SELECT id FROM purchases, clients', 'order_id'],
  // In MySQL and PostgreSQL, `date` may be a type.
  [
    "SELECT o.date FROM orders o WHERE id::date > date '2020-01-01'",
    "SELECT o.placed_on FROM purchases o WHERE id::date > date '2020-01-01'",
  ],
  ['SELECT day(day) AS day FROM orders ORDER BY day', 'SELECT day(placed_at) AS day FROM purchases ORDER BY day'],
  // Tables are often called like one of their columns, and queries inside of others have columns of their own.
  [
    'SELECT orders.orders, o.day FROM s.orders AS orders JOIN (SELECT day, id FROM orders) o USING (id)',
    'SELECT purchases.bought, o.placed_at FROM s.purchases AS purchases JOIN (SELECT placed_at, id FROM purchases) o USING (id)',
  ],
  [
    'WITH o AS (SELECT max(day) AS day FROM orders) SELECT o.day FROM o UNION SELECT name FROM clients o',
    'WITH o AS (SELECT max(placed_at) AS day FROM purchases) SELECT o.day FROM o UNION SELECT name FROM clients o',
  ],
  [
    'SELECT day AS day, rank() OVER (ORDER BY day) AS id FROM orders ORDER BY day',
    'SELECT placed_at AS day, rank() OVER (ORDER BY placed_at) AS id FROM purchases ORDER BY day',
  ],
  [
    'WITH o (day) AS (SELECT day FROM orders) SELECT o.day, c.id FROM o, (VALUES (1)) AS c (id), orders',
    'WITH o (day) AS (SELECT placed_at FROM purchases) SELECT o.day, c.id FROM o, (VALUES (1)) AS c (id), purchases',
  ],
  [
    'WITH orders AS (SELECT orders.day, date AS date FROM s.orders) SELECT orders.day, orders.date FROM orders',
    'WITH orders AS (SELECT purchases.placed_at, placed_on AS date FROM s.purchases) SELECT orders.placed_at, orders.date FROM orders',
  ],
  [
    'SELECT orders.day FROM (SELECT day FROM orders) orders UNION SELECT orders.day FROM s.orders',
    'SELECT orders.placed_at AS day FROM (SELECT placed_at FROM purchases) orders UNION SELECT purchases.placed_at FROM s.purchases',
  ],
  // A query names its columns for its own ORDER BY and for queries around it, and not for those that it reads.
  [
    'SELECT x.day AS day FROM (SELECT day FROM orders) x ORDER BY day',
    'SELECT x.placed_at AS day FROM (SELECT placed_at FROM purchases) x ORDER BY day',
  ],
  [
    'WITH a AS (SELECT day FROM orders), b AS (SELECT day FROM a) SELECT day AS day, upper(b.day) FROM b',
    'WITH a AS (SELECT placed_at FROM purchases), b AS (SELECT placed_at FROM a) SELECT placed_at AS day, upper(b.placed_at) FROM b',
  ],
  [
    'SELECT x.id AS day FROM (SELECT id FROM orders ORDER BY day LIMIT 9) x',
    'SELECT x.id AS day FROM (SELECT id FROM purchases ORDER BY placed_at LIMIT 9) x',
  ],
  [
    'SELECT x.day AS date FROM (SELECT day FROM orders UNION ALL SELECT name AS day FROM clients) x',
    'SELECT x.day AS date FROM (SELECT placed_at AS day FROM purchases UNION ALL SELECT name AS day FROM clients) x',
  ],
  [
    'SELECT x.day, x.date AS date FROM (SELECT y.day, y.date FROM (SELECT date AS day, date FROM orders) y) x',
    'SELECT x.day, x.placed_on AS date FROM (SELECT y.day, y.placed_on FROM (SELECT placed_on AS day, placed_on FROM purchases) y) x',
  ],
  ['SELECT id FROM orders', 'SELECT "key" FROM purchases', 'key'],
  ['SELECT id, [day] FROM [orders]', 'SELECT [key], [placed_at] FROM [purchases]', 'key'],
  [
    'WITH a AS (SELECT id FROM orders), b AS (SELECT id FROM clients) SELECT x.id, b.id FROM a x JOIN b ON b.id = x.id',
    'WITH a AS (SELECT nr FROM purchases), b AS (SELECT id FROM clients) SELECT x.nr, b.id FROM a x JOIN b ON b.id = x.nr',
    'nr',
  ],
  [
    'SELECT listagg(c.name) WITHIN GROUP (ORDER BY o.day) FROM orders o, clients c WHERE o.client = c.id AND o.day(+) > 1',
    'SELECT listagg(c.name) WITHIN GROUP (ORDER BY o.placed_at) FROM purchases o, clients c WHERE o.client = c.id AND o.placed_at(+) > 1',
  ],
  [
    "SELECT o.day.value('(/a)[1]', 'int'), day.exist('/a'), day.count(1) FROM orders o",
    "SELECT o.placed_at.value('(/a)[1]', 'int'), placed_at.exist('/a'), day.count(1) FROM purchases o",
  ],
  ['SELECT "order" FROM orders ORDER BY "order"', 'SELECT place FROM purchases ORDER BY place'],
  ['SELECT day, name FROM clients', 'SELECT day, name FROM clients'],
])('%s follows a table and its columns that get other names', (selectStatement, expected, newId = 'id') => {
  const before: Model = {
    id: 'm',
    appTarget: 'PLAINSQL',
    modelName: 'm',
    collections: [orders, clients],
    views: [{ id: 'v', name: 'v', selectStatement }],
  };
  // Without a third entry in the row, `newId` is `id`, and that column keeps its name.
  const names: Readonly<Record<string, string>> = {
    day: 'placed_at',
    date: 'placed_on',
    order: 'place',
    orders: 'bought',
    id: newId,
  };
  // `client` has no entry among the names and stays as it is. The ids come along with the spread,
  // so each column can be found again.
  const renamed = {
    ...orders,
    collectionName: 'purchases',
    properties: mapList(orders.properties, (each) => ({ ...each, name: names[each.name] ?? each.name })),
  };
  expect(renameInQueries({ ...before, collections: [renamed, clients] }, before).views).toEqual([
    { id: 'v', name: 'v', selectStatement: expected },
  ]);
});

// The view and both tables start in `shop`, and only `clients` moves. A written schema is
// replaced, or dropped if the table has none any more, also in front of a column:
// `shop.clients.id` becomes `clients.id`. A bare `clients` was found in `shop` beside the view, so
// it needs `crm.` from now on, while `orders` goes on without a schema.
test.each([
  ['SELECT c.id FROM shop.clients c JOIN shop.orders o ON o.client = c.id', 'crm', 'crm.clients c JOIN shop.orders o'],
  ['SELECT shop.clients.id FROM shop.clients', undefined, 'SELECT clients.id FROM clients'],
  ['SELECT clients.id FROM clients, orders', 'crm', 'SELECT clients.id FROM crm.clients, orders'],
])(
  '%s follows a table to another schema, and reads the others where they are',
  (selectStatement, bucketId, expected) => {
    const before: Model = {
      id: 'm',
      appTarget: 'PLAINSQL',
      modelName: 'm',
      buckets: ['shop', 'crm'].map((name) => ({ id: name, name })),
      collections: [orders, clients].map((table) => ({ ...table, bucketId: 'shop' })),
      views: [{ id: 'v', name: 'v', bucketId: 'shop', selectStatement }],
    };
    // An undefined `bucketId` leaves the key out, and `clients` then belongs to no schema at all.
    const collections = [
      { ...orders, bucketId: 'shop' },
      { ...clients, ...(bucketId && { bucketId }) },
    ];
    // The first row expects only a part of the query, hence `toContain`.
    expect(renameInQueries({ ...before, collections }, before).views?.[0]?.selectStatement).toContain(expected);
  },
);

test('a query follows the table of the schema that it names, and no namesake in another one or another database', () => {
  const selectStatement = 'SELECT c.name, o.name FROM crm.clients c, past.crm.clients o';
  const original = { ...clients, bucketId: 'crm' };
  // The same table name and the same column ids, but another table id and schema. Only the schema
  // in the query tells the two apart.
  const copy = { ...clients, id: 'copy', bucketId: 'old' };
  // Both schemas lie in the database `Present`. So `past.crm.clients` means none of these tables,
  // even though its schema and name fit the original.
  const before: Model = {
    id: 'm',
    appTarget: 'PLAINSQL',
    modelName: 'm',
    buckets: ['crm', 'old'].map((name) => ({ id: name, name, databaseName: 'Present' })),
    collections: [original, copy],
    views: [{ id: 'v', name: 'v', selectStatement }],
  };
  // The column keeps the id `name` and is called `called` now, which makes it a rename and not a
  // new column.
  const rename = { collectionName: 'people', properties: [{ ...field('name'), name: 'called' }] };
  const write = (collections: Model['collections']) =>
    renameInQueries({ ...before, collections }, before).views?.[0]?.selectStatement;
  expect(write([{ ...original, ...rename }, copy])).toBe(
    'SELECT c.called, o.name FROM crm.people c, past.crm.clients o',
  );
  // The query names `crm`, so a change to the table in `old` must not reach it.
  expect(write([original, { ...copy, ...rename }])).toBe(selectStatement);

  // Without a schema, it would read the one beside it.
  const views = [{ id: 'v', name: 'v', bucketId: 'old', selectStatement }];
  // `clients` has lost its schema here, while the view lies in `old` beside the copy. A bare
  // `clients` in the query would mean that copy, so the table counts as having a namesake, and the
  // query keeps `crm.clients`.
  expect(renameInQueries({ ...before, views, collections: [clients, copy] }, { ...before, views }).views).toEqual(
    views,
  );
});

test('a query follows no table or column to a name that another one has', () => {
  const selectStatement = 'SELECT day, date FROM orders';
  const before: Model = {
    id: 'm',
    appTarget: 'PLAINSQL',
    modelName: 'm',
    collections: [orders, clients],
    views: [{ id: 'v', name: 'v', selectStatement }],
  };
  // Written with a capital on purpose: names are compared in small letters, so `Date` collides
  // with the column `date`. Following the rename would give `SELECT Date, date` and read one
  // column twice.
  const properties = mapList(orders.properties, (each) => (each.name === 'day' ? { ...each, name: 'Date' } : each));
  // The changes are tried one at a time. A table that takes the name `clients` is left out as a
  // whole, whereas a column with a taken name just keeps its old one in the query.
  for (const change of [{ collectionName: 'clients' }, { properties }])
    expect(renameInQueries({ ...before, collections: [{ ...orders, ...change }, clients] }, before)).toMatchObject({
      views: [{ selectStatement }],
    });
});
