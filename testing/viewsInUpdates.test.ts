import { expect, test } from 'vitest';
import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import type { Model } from '../model/model.ts';
import { getNameInDatabase } from '../modelling/items/idToNames.ts';
import { changeFieldTechnicalName } from '../ui/editing/fields/fieldNames.ts';
import { removeFields } from '../ui/editing/fields/removeFields.ts';
import type { Thunk } from '../ui/store/store.ts';
import { modelOfDdl, writeDdl } from './exampleDdl.ts';
import { openWindowOfViews } from './openViews.ts';
import { startDatabase } from './standInDatabase.ts';
import { writeAlter } from './writeAlter.ts';

// Its start takes longer than a test may.
const database = await startDatabase('redshift');

const tables = `CREATE SCHEMA s;
  CREATE TABLE s.customer (id int, name varchar(9), status varchar(9), city varchar(9));
  CREATE TABLE s.supplier (id int, name varchar(9), state varchar(9), city varchar(9));
  CREATE TABLE s.orders (id int, customer_id int, status varchar(9), total int);`;

/** A view that takes a column for another one shows other rows. */
const rows = `
  INSERT INTO s.customer VALUES (1, 'Ann', 'paid', 'Gent'), (2, 'Bob', 'open', 'Lier'), (3, 'Cid', 'paid', 'Lier');
  INSERT INTO s.supplier VALUES (1, 'Sun', 'open', 'Gent'), (2, 'Ann', 'gone', 'Brug');
  INSERT INTO s.orders VALUES (1, 2, 'paid', 10), (2, 1, 'open', 20), (3, 3, 'gone', 30), (4, 3, 'open', 5);`;

const queries = [
  "SELECT name FROM s.customer WHERE id IN (SELECT customer_id FROM s.orders WHERE status = 'paid')",
  "SELECT name, (SELECT max(total) FROM s.orders WHERE customer_id = customer.id AND status = 'open') AS top FROM s.customer",
  'SELECT c.name, total FROM s.customer c JOIN s.orders o ON customer_id = c.id WHERE total > 5',
  'SELECT name, city FROM s.customer UNION SELECT name, city FROM s.supplier ORDER BY name',
  "SELECT u.status FROM (SELECT status FROM s.customer UNION (SELECT state FROM s.supplier)) u WHERE u.status <> 'open'",
  'WITH u AS (SELECT name, id FROM s.supplier UNION SELECT name, id FROM s.customer) SELECT name FROM u',
];

type Edit = (path: IdPath, table: TreeItem) => Thunk<unknown>;

const edits: Readonly<Record<string, Edit>> = {
  'a new name': (path) => changeFieldTechnicalName({ path, value: 'renewed' }),
  'a name that another table has': (path, { properties = [] }) => {
    const taken = new Set(properties.map(getNameInDatabase));
    return changeFieldTechnicalName({ path, value: ['status', 'state'].find((name) => !taken.has(name))! });
  },
  'no place any more': (path) => removeFields({ paths: [path] }),
};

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
          const isGone = !indexById(indexById(edited.collections).get(table.id)?.properties).has(field.id);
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
