/*
 * Checks against a running database that views survive edits of the model. A test parses DDL with
 * one view into a model, edits it in a window store, rebuilds the unedited model with its rows in
 * the database, reads the view, runs the script that leads from one model to the other, and reads
 * the view again. All tests share one database, so create clears and refills it first, and the
 * wanted rows must be read before a script changes anything.
 */
import { expect, test } from 'vitest';
import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import type { Model } from '../model/model.ts';
import { getLostNames } from '../model/systemData.ts';
import { getNameInDatabase } from '../modelling/items/idToNames.ts';
import { addField } from '../ui/editing/fields/addFields.ts';
import { changeFieldTechnicalName } from '../ui/editing/fields/fieldNames.ts';
import { cutPasteDroppedFields } from '../ui/editing/fields/moveFields.ts';
import { removeFields } from '../ui/editing/fields/removeFields.ts';
import type { Thunk } from '../ui/store/store.ts';
import { modelOfDdl, writeDdl } from './exampleDdl.ts';
import { openWindowOfViews } from './openViews.ts';
import { startDatabase } from './standInDatabase.ts';
import { activate, writeAlter } from './writeAlter.ts';

// Its start takes longer than a test may.
const database = await startDatabase('redshift');

/**
 * The tables repeat names: id stands in all three, status in customer and orders, city in customer
 * and supplier. What an unqualified name means therefore depends on the FROM around it. No table
 * has both status and state, which the second of the edits relies on.
 */
const tables = `CREATE SCHEMA s;
  CREATE TABLE s.customer (id int, name varchar(9), status varchar(9), city varchar(9));
  CREATE TABLE s.supplier (id int, name varchar(9), state varchar(9), city varchar(9));
  CREATE TABLE s.orders (id int, customer_id int, status varchar(9), total int);`;

/** A view that takes a column for another one shows other rows. */
const rows = `
  INSERT INTO s.customer VALUES (1, 'Ann', 'paid', 'Gent'), (2, 'Bob', 'open', 'Lier'), (3, 'Cid', 'paid', 'Lier');
  INSERT INTO s.supplier VALUES (1, 'Sun', 'open', 'Gent'), (2, 'Ann', 'gone', 'Brug');
  INSERT INTO s.orders VALUES (1, 2, 'paid', 10), (2, 1, 'open', 20), (3, 3, 'gone', 30);`;

/**
 * In the first query status belongs to orders: the only paid order has customer_id 2, so the view
 * shows Bob. Read as the status of customer, it would show Ann and Cid. A script that mixes up the
 * two columns therefore changes the rows.
 */
const queries = [
  "SELECT name FROM s.customer WHERE id IN (SELECT customer_id FROM s.orders WHERE status = 'paid')",
  "SELECT name, (SELECT max(total) FROM s.orders WHERE customer_id = customer.id AND status = 'open') AS top FROM s.customer",
  'SELECT c.name, total FROM s.customer c JOIN s.orders o ON customer_id = c.id WHERE total > 5',
  'SELECT name, city FROM s.customer UNION SELECT name, city FROM s.supplier ORDER BY name',
  "SELECT u.status FROM (SELECT status FROM s.customer UNION (SELECT state FROM s.supplier)) u WHERE u.status <> 'open'",
  "SELECT *, upper(city) AS loud FROM s.customer WHERE id IN (SELECT id FROM s.supplier WHERE name <> 'Ann')",
  'WITH u AS (SELECT name, id FROM s.supplier UNION SELECT name, id FROM s.customer) SELECT name FROM u',
];

type Edit = (path: IdPath, table: TreeItem) => Thunk<unknown>;

const edits: Readonly<Record<string, Edit>> = {
  'a word of the language as its name': (path) => changeFieldTechnicalName({ path, value: 'select' }),
  'a name that another table has': (path, { properties = [] }) => {
    // Only names in the column's own table count as taken. For customer, which has status, the
    // value is state; for supplier, which has state, it is status. The new name is thus one that
    // another table in the same query may have too.
    const taken = new Set(properties.map(getNameInDatabase));
    return changeFieldTechnicalName({ path, value: ['status', 'state'].find((name) => !taken.has(name))! });
  },
  'no place any more': (path) => removeFields({ paths: [path] }),
};

/**
 * Takes the unedited model, because the INSERT statements name no columns and give four values by
 * position for each table. A model that has lost a column would not take these rows.
 */
const create = async (model: Model): Promise<void> => {
  await database.clear();
  await database.run(await writeDdl(model, { format: 'redshift' }));
  await database.run(rows);
};

/** What the view shows, whatever its columns are called. */
const readView = async () => (await database.readViews()).map(({ values }) => values);

/** The database refuses to lose a column that a view reads. */
const isRead = (table: TreeItem, field: TreeItem): Promise<boolean> =>
  database.run(`ALTER TABLE s.${getNameInDatabase(table)} DROP COLUMN ${getNameInDatabase(field)}`).then(
    () => false,
    () => true,
  );

test.each(Object.entries(edits))(
  'a view shows the same rows after an update that gives a column %s',
  async (_, edit) => {
    for (const query of queries) {
      const model = await modelOfDdl(`${tables} CREATE VIEW s.v AS ${query};`, 'redshift');
      for (const table of model.collections!) {
        for (const field of table.properties!) {
          const { dispatch, getState } = openWindowOfViews(model);
          await dispatch(edit([table.id, field.id], table));
          const { mainModel: edited } = getState();
          await create(model);
          const wanted = await readView();
          // The id decides here, so a column under a new name still counts as present.
          const isGone = !indexById(indexById(edited.collections).get(table.id)?.properties).has(field.id);
          // A column that the view reads is skipped, since the database itself refuses to drop it.
          // The attempt really drops the column when nothing needs it, so the next line builds the
          // database again before the script runs.
          if (isGone && (await isRead(table, field))) continue;
          if (isGone) await create(model);
          const script = await writeAlter(model, edited, { matching: 'id', format: 'redshift' });
          await database.run(script);
          expect(await readView(), script).toEqual(wanted);
        }
      }
    }
  },
);

test.each([
  [
    'SELECT c.name, o.total FROM s.customer c JOIN s.orders o ON o.customer_id = c.id',
    ['orders.customer_id', 'customer.id'],
  ],
  ['SELECT c.name, total FROM s.customer c, s.orders WHERE customer_id = c.id', ['orders.customer_id', 'customer.id']],
  [
    "SELECT upper(city) AS city FROM s.orders o JOIN s.customer c ON customer_id = c.id WHERE o.status = 'open' ORDER BY total",
    ['orders.customer_id', 'customer.id'],
  ],
  [
    'SELECT name FROM s.customer c WHERE id IN (SELECT customer_id FROM s.orders WHERE total > 10)',
    ['orders.customer_id', 'orders.total', 'customer.id', 'customer.name'],
  ],
])('%s shows the same rows after a column has moved, or names it', async (query, named) => {
  const model = await modelOfDdl(`${tables} CREATE VIEW s.v AS ${query};`, 'redshift');
  const find = (name: string) => model.collections!.find((table) => getNameInDatabase(table) === name)!;
  const found: string[] = [];
  for (const [from, to, joined] of [
    ['orders', 'customer', 'orders.customer_id = customer.id'],
    ['customer', 'orders', 'customer.id = orders.customer_id'],
  ] as const) {
    for (const field of find(from).properties!) {
      const { dispatch, getState } = openWindowOfViews(model);
      const path = [find(from).id, field.id];
      await dispatch(cutPasteDroppedFields({ paths: [path], targetPath: [find(to).id], losses: 'known' }));
      const { mainModel: edited } = getState();
      const column = `${from}.${getNameInDatabase(field)}`;
      // A column whose move costs a view one of its names is only noted, and no script is run for
      // it.
      if (edited.views!.some((view) => getLostNames(view).length > 0)) {
        found.push(column);
        continue;
      }
      await create(model);
      const wanted = await readView();
      const script = await writeAlter(model, edited, { matching: 'id', format: 'redshift' });
      await database.run(script);
      // A person copies the values before the last lines delete them where they were.
      const moved = indexById(edited.collections).get(find(to).id)!.properties!.at(-1)!;
      // Each customer has exactly one order in the rows, so the subquery yields one value in both
      // directions. A second order for Bob would make it fail for customer. The name of the moved
      // column comes from the edited model, as id and status exist in both tables.
      await database.run(
        `UPDATE s.${to} SET ${getNameInDatabase(moved)} = (SELECT ${column} FROM s.${from} WHERE ${joined})`,
      );
      await database.run(activate(script));
      expect(await readView(), script).toEqual(wanted);
    }
  }
  // The order counts: columns of orders come first, then those of customer, each in the order of
  // its table.
  expect(found).toEqual(named);
});

test.each([
  ['5, 4', 'SELECT * FROM s.customer UNION SELECT id, name, state, city FROM s.supplier'],
  ['4, 5', 'SELECT * FROM s.supplier UNION ALL SELECT * FROM s.customer'],
])(
  'a view of combined queries with %s columns stays as it was, and is named, until its query fits',
  async (counts, query) => {
    const model = await modelOfDdl(`${tables} CREATE VIEW s.v AS ${query};`, 'redshift');
    const { dispatch, getState } = openWindowOfViews(model);
    // Only customer gets a fifth column, while supplier keeps four. The counts in the message
    // follow the order of the queries, hence 5, 4 when customer comes first and 4, 5 when supplier
    // does.
    await dispatch(addField({ path: [model.collections![0]!.id], fieldType: 'numeric' }));
    const { mainModel: edited } = getState();
    await create(model);
    const wanted = await readView();
    const script = await writeAlter(model, edited, { matching: 'id', format: 'redshift' });
    await database.run(script);
    await database.run(activate(script), { goesOn: true });
    expect(await readView()).toEqual(wanted);
    for (const text of [script, await writeDdl(edited, { format: 'redshift' })])
      expect(text).toContain(
        `view v: the database has no UNION of queries with different numbers of columns (${counts}).`,
      );

    const mended = await modelOfDdl(`${tables} CREATE VIEW s.v AS SELECT name FROM s.customer;`, 'redshift');
    await database.run(await writeAlter(edited, mended, { format: 'redshift' }));
    // One string holds the values of one column, so a view of names gives a single entry.
    expect(await readView()).toEqual(['Ann,Bob,Cid']);
  },
);

test('a view of combined queries stays until a person deletes the column that all of them lose', async () => {
  const query = 'SELECT * FROM s.customer UNION ALL SELECT * FROM s.supplier';
  const model = await modelOfDdl(`${tables} CREATE VIEW s.v AS ${query};`, 'redshift');
  const { dispatch, getState } = openWindowOfViews(model);
  const cities = model.collections!.slice(0, 2).map(({ id, properties }) => [id, properties!.at(-1)!.id]);
  await dispatch(removeFields({ paths: cities }));
  await create(model);
  const wanted = await readView();
  // Without applied drops, the first run leaves the view with all four columns. Running the
  // activated script then takes city away, which is the last entry of the wanted values.
  const options = { matching: 'id', format: 'redshift', applyDropStatements: false } as const;
  const script = await writeAlter(model, getState().mainModel, options);
  expect(script).not.toContain('leaves out');
  await database.run(script);
  expect(await readView()).toEqual(wanted);
  await database.run(activate(script));
  expect(await readView()).toEqual(wanted.slice(0, -1));
});
