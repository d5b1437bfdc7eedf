/*
 * Checks how scripts that alter, rename and drop things change a model which people may have
 * edited since an earlier reading. A text is read against the current model, and its parts are
 * then put into that model, either as chosen parts or as a file that is merged with what was read
 * before. The resulting model goes into the next reading, so the order of the readings matters.
 * Many tests read a script a second time and expect no further change, which fails if a statement
 * takes an already changed item for another one.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { importFile, mergeFile } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { followNames } from '../following/followNames.ts';
import { createTextFile } from '../reading/sourceFile.ts';
import { readDdl, readScripts } from '../sql/readDdl.ts';
import { getFileParts } from './fileParts.ts';
import { importParts } from './importParts.ts';

const read = async (
  model: Model,
  path: string,
  text: string,
  target: TargetConfigs = exampleTarget,
  dialect = 'postgres',
) => {
  // The model goes into the reading as well, because an ALTER statement has to find the table that
  // it means there.
  const result = await readText(readDdl, { text, target, model, options: { dialect } });
  const files = [getFileParts(target, model, { path, format: 'ddl', result })];
  // Any question about a conflict gets the answer to keep both, so a doubled item in a result
  // shows that something wasn't recognized as the same.
  return importParts({ target, model, files, choose: async () => 'keepBoth' });
};

/** The dump of a database, which is merged with what people have made of the last one. */
const readDump = async (model: Model, text: string, { dialect = 'postgres', path = 'V1.sql' } = {}) => {
  const target = exampleTarget;
  // The default path makes a further call a newer state of the same file V1.sql. Tests pass
  // another path where a script comes on top of it.
  const result = await readText(readDdl, { text, target, model, options: { dialect } });
  return importFile(target, model, { path, format: 'ddl', result });
};

/**
 * Has one of each thing that the migration below touches: a column to drop, two to rename, a key
 * from the table to itself, unique constraints on one and on two columns, a check and an index.
 */
const first = `CREATE TABLE customers (id int PRIMARY KEY, name varchar(80) NOT NULL, credit int DEFAULT 0, fax text,
    patron int CONSTRAINT fk_patron REFERENCES customers (id), mail text CONSTRAINT one_mail UNIQUE,
    CONSTRAINT solvent CHECK (credit >= 0), CONSTRAINT one_name UNIQUE (name, id));
  CREATE TABLE orders (id int PRIMARY KEY, buyer int); CREATE INDEX by_name ON customers (name);`;
/**
 * The statements build on each other: "limit" is changed under the name that it has only just got,
 * and the check and the index at the end need the column phone from the first line. The name is
 * quoted because LIMIT is a reserved word.
 */
const second = `ALTER TABLE customers ADD COLUMN phone varchar(30) NOT NULL;
  ALTER TABLE customers RENAME COLUMN name TO full_name; ALTER TABLE customers RENAME COLUMN credit TO "limit";
  ALTER TABLE customers ALTER COLUMN "limit" TYPE bigint, ALTER COLUMN "limit" DROP DEFAULT, DROP COLUMN fax;
  ALTER TABLE customers DROP CONSTRAINT fk_patron; ALTER TABLE customers DROP CONSTRAINT one_mail;
  ALTER TABLE customers DROP CONSTRAINT one_name, ADD CONSTRAINT reachable CHECK (phone <> '');
  ALTER TABLE orders ADD CONSTRAINT fk_buyer FOREIGN KEY (buyer) REFERENCES customers (id);
  CREATE INDEX by_phone ON customers (phone);`;

test.each([exampleTarget, mongoDbTarget])(
  'a migration changes the tables of a $target.link model as those of a database, with what people have written',
  async (target) => {
    const { model } = await read(getEmptyModel(target), 'V1.sql', first, target);
    // Descriptions stand for what people have written. The scripts don't contain them, so they can
    // only survive if the columns are recognized.
    const edited = mapFields(model, (field) => ({ ...field, description: `About ${field.name}` }));
    const migrated = await read(edited, 'V2.sql', second, target);

    // The measure is one reading of both scripts into an empty model, which must give the same
    // tables and relationships as reading them one after the other.
    const whole = (await read(getEmptyModel(target), 'V1.sql', `${first} ${second}`, target)).model;
    const outline = ({ collections, relationships }: Model) => outlineParts({ collections, relationships });
    expect(outline(migrated.model)).toEqual(outline(whole));
    const [customers] = migrated.model.collections!;
    // Descriptions still say the old names, because they belong to the columns: "About name" is
    // now at full_name and "About credit" at limit. The last column, phone, is new and has none,
    // and that of fax went with it.
    expect(customers!.properties!.map(({ description = '' }) => description)).toEqual([
      'About id',
      'About name',
      'About credit',
      'About patron',
      'About mail',
      '',
    ]);
    // Only the loss of a column is told. The constraints that the script drops by name cause no
    // warning.
    expect(migrated.warnings).toEqual([expect.stringContaining('customers.fax')]);
    // A migration that runs again has nothing to change.
    expect((await read(migrated.model, 'V2.sql', second, target)).model).toEqual(migrated.model);
  },
);

// The script goes on saying n, the name in the database, while the model says amount. Each
// statement has to find that column: the check d arrives as "amount < 9", and the unique key and
// the index end up at the same field.
test('a migration finds the columns that people have renamed, and its checks, keys and indexes name them as the model does', async () => {
  const { model } = await read(
    getEmptyModel(exampleTarget),
    'V1.sql',
    'CREATE TABLE a (n int, CONSTRAINT c CHECK (n > 0));',
  );
  const rename = (field: Field): Field => ({ ...field, name: 'amount' });
  const renamed = followNames({ target: exampleTarget, model: mapFields(model, rename), before: model });
  // Adding n if it doesn't exist must do nothing, since the renamed column is n. A second column
  // in the result would mean that it was searched by its present name only.
  const script = `ALTER TABLE a ALTER COLUMN n TYPE bigint; ALTER TABLE a ADD CONSTRAINT d CHECK (n < 9);
    ALTER TABLE a ADD COLUMN IF NOT EXISTS n int; ALTER TABLE a ADD CONSTRAINT u UNIQUE (n); CREATE INDEX i ON a (n);`;
  const { collections } = (await read(renamed, 'V2.sql', script)).model;
  expect(collections).toMatchObject([
    {
      properties: [{ name: 'amount', childType: 'bigint', unique: true }],
      Indxs: [{ indxName: 'i', indxKey: [{ keyId: model.collections![0]!.properties![0]!.id }] }],
      chkConstr: [{ constrExpression: 'amount > 0' }, { constrExpression: 'amount < 9' }],
    },
  ]);
});

// Each row has what people did, the columns of table a in the next dump, the expected tables and
// the dialect. In the first row, n became amount in the model and m in the database, so a dump
// with m still means amount.
test.each([
  ['renamed', 'm int', ['a { amount bigint }', 'b { id int }'], 'postgres'],
  ['moved', 'm int', ['a', 'b { id int, n bigint }'], 'postgres'],
  ['moved', 'm int', ['a', 'b { id int, n bigint }'], 'mysql'],
  ['renamed', 'n int', ['a { amount bigint }', 'b { id int }'], 'postgres'],
  ['moved', 'n int', ['a', 'b { id int, n bigint }'], 'postgres'],
])(
  'a column that people have %s and a migration has renamed is the same one in a dump with %s, a new or an old one',
  async (...given) => {
    const [edit, columns, expected, dialect] = given;
    const target = exampleTarget;
    // CHANGE in MySQL has to repeat the type. That int mustn't replace the bigint that people have
    // chosen.
    const migration = `ALTER TABLE a ${dialect === 'mysql' ? 'CHANGE n m int' : 'RENAME COLUMN n TO m'};`;
    const readTables = async (model: Model, list: string) =>
      (await readDump(model, `CREATE TABLE a (${list}); CREATE TABLE b (id int);`)).model;
    const first = await readTables(getEmptyModel(target), 'n int');
    const name = edit === 'renamed' ? 'amount' : 'n';
    // The other type is an edit, too: the dumps go on saying int, so bigint in the result shows
    // that the edit was kept.
    const before = mapFields(first, (field) => (field.name === 'n' ? { ...field, name, childType: 'bigint' } : field));
    const [a, b] = before.collections!;
    // A path has the ids from the table down to the field.
    const path = [a!.id, a!.properties![0]!.id];
    const edited =
      edit === 'moved' ? moveField({ target, model: before }, path, { parentPath: [b!.id] }).model : before;

    const { model } = await read(edited, 'V2.sql', migration, target, dialect);
    // After the first run the database's name is m, so the second finds no n to rename and must
    // leave the model as it is.
    expect((await read(model, 'V2.sql', migration, target, dialect)).model).toEqual(model);
    const next = await readTables(model, columns);
    // A dump with n is older than the migration and one with m is newer. Neither may add a column
    // to a, even when people have moved the column to b.
    expect(outlineParts({ collections: next.collections })).toEqual(expected);
    expect(await readTables(next, columns)).toEqual(next);
  },
);

// After n has moved to b, the check c would need columns of two tables, and the deletion would hit
// a column where people have put it on purpose. Both are left out and told, while d, which names
// only m, is read.
test('a migration names the checks and deletions of columns that people have put into another table', async () => {
  const target = exampleTarget;
  const { model } = await readDump(getEmptyModel(target), 'CREATE TABLE a (n int, m int); CREATE TABLE b ();');
  const [a, b] = model.collections!;
  const moved = moveField({ target, model }, [a!.id, a!.properties![0]!.id], { parentPath: [b!.id] }).model;
  const text = 'ALTER TABLE a ADD CONSTRAINT c CHECK (n > m), ADD CONSTRAINT d CHECK (m > 0), DROP COLUMN n;';
  const result = await readText(readDdl, { text, target, model: moved, options: { dialect: 'postgres' } });
  expect(result.parts.altered).toMatchObject([{ chkConstr: [{ chkConstrName: 'd' }] }]);
  expect(result.warnings?.map(({ skipped, names }) => [skipped, names])).toEqual([
    ['deletion of a column', ['a.n']],
    ['check', ['c']],
  ]);
  // The skipped deletion must leave b exactly as it was, with the moved column in it.
  expect((await readDump(moved, text, { path: 'V2.sql' })).model.collections?.[1]).toEqual(moved.collections![1]);
});

// The third row has a dump that still says orders after the migration to sales. The fourth renames
// twice in one script, from orders to a and from a to sales, so the second statement depends on
// the first.
test.each([
  ['before', 'RENAME TO sales', 'sales'],
  ['after', 'RENAME TO sales', 'sales'],
  ['before', 'RENAME TO sales', 'orders'],
  ['before', 'RENAME TO a; ALTER TABLE a RENAME TO sales', 'sales'],
  ['before', 'SET SCHEMA s', 's.orders'],
])('a table that people rename %s a migration says %s is the dump’s %s', async (time, change, name) => {
  const rename = (model: Model): Model => {
    const described = mapFields(model, (field) => ({ ...field, description: 'mine' }));
    const [table, ...others] = described.collections!;
    return { ...described, collections: [{ ...table!, collectionName: 'purchases', code: '' }, ...others] };
  };
  const { model } = await readDump(getEmptyModel(exampleTarget), 'CREATE TABLE orders (n int); CREATE TABLE b ();');
  const migrate = async (before: Model) => (await read(before, 'V2.sql', `ALTER TABLE orders ${change};`)).model;
  // Covers both orders of events: the migration has to find a table that people have already
  // renamed, or people rename the one that it has changed.
  const edited = time === 'before' ? await migrate(rename(model)) : rename(await migrate(model));
  const next = await readDump(edited, `CREATE TABLE ${name} (n int); CREATE TABLE b ();`);
  const table = { collectionName: 'purchases', properties: [{ name: 'n', description: 'mine' }] };
  // The people's name and description stay, and there is no second table. With no kept names, the
  // dump is taken to contain everything that the model has.
  expect(next).toMatchObject({ model: { collections: [table, { collectionName: 'b' }] }, keptNames: [] });
  // Once its database has it no more, that is told, although the migration has named it.
  expect((await readDump(next.model, 'CREATE TABLE b ();')).keptNames).toEqual([
    name.startsWith('s.') ? 's.purchases' : 'purchases',
  ]);
});

// Three ways in which a table called new becomes orders: the old one is dropped first, is dropped
// afterwards, or stays under the name old. Only the last leaves an additional table.
test.each([
  ['DROP TABLE orders; ALTER TABLE new RENAME TO orders;', []],
  ['ALTER TABLE orders RENAME TO old; ALTER TABLE new RENAME TO orders; DROP TABLE old;', []],
  ['ALTER TABLE orders RENAME TO old; ALTER TABLE new RENAME TO orders;', ['old { n int, x int }']],
])(
  'a table that takes the place of another one is the same, with all that people have written: %s',
  async (exchange, left) => {
    const dump = 'CREATE TABLE b (id int PRIMARY KEY); CREATE TABLE orders (n int REFERENCES b (id), x int);';
    const { model } = await readDump(getEmptyModel(exampleTarget), dump);
    const described = mapFields(model, (field) => ({ ...field, description: `About ${field.name}` }));
    // The model calls the table purchases, so the scripts' orders can't be found by the name that
    // is shown.
    const collections = described.collections!.map((table) =>
      table.collectionName === 'orders' ? { ...table, collectionName: 'purchases', code: '' } : table,
    );
    const creation = 'CREATE TABLE new (n int REFERENCES b (id), x bigint, y int);';
    const migrate = async (before: Model, ...scripts: readonly string[]) => {
      // Only the warnings of the last script are kept, as each pass replaces the whole result.
      let result = { model: before, warnings: [] as readonly string[] };
      // Numbers the files from V2.sql on, because V1.sql is the dump: place 0 gives V2.sql, and
      // place 1 gives V3.sql.
      for (const [place, text] of scripts.entries())
        result = await readDump(result.model, text, { path: `V${place + 2}.sql` });
      return result;
    };
    const edited = { ...described, collections };
    // Runs creation and exchange as one script, as two, and with the exchange repeated. The
    // repetition mustn't swap the tables back or drop the one that has taken over.
    for (const scripts of [[creation + exchange], [creation, exchange], [creation, exchange, exchange]]) {
      const migrated = await migrate(edited, ...scripts);
      const { collections: tables = [], relationships = [] } = migrated.model;
      expect(outlineParts({ collections: tables })).toEqual([
        'b { id!* int }',
        'purchases { n int, x bigint, y int }',
        ...left,
      ]);
      // The foreign key to b is still the first one and has its old id, although the script
      // declares it anew. Where the table old is left, it has a key of its own.
      expect(relationships.slice(0, 1)).toEqual(model.relationships);
      expect(relationships.slice(1)).toMatchObject(left.map(() => ({ childCollection: tables[2]!.id })));
      // The columns n and x are the same ones, x with its new type. Only y, which came with the
      // new table, has no description.
      expect(tables[1]!.properties!.map(({ description = '' }) => description)).toEqual(['About n', 'About x', '']);
      expect(migrated.warnings).toEqual([]);
    }
  },
);

// The new table has the same column as the old one, so it takes over purchases with the people's
// name amount. The one that made room arrives as old, with the database's names in its columns and
// its check.
test.each([
  ['(n int)', ['purchases { amount int }', 'old { n int }'], 'n > 0', []],
  // Nothing tells what the database calls the column.
  ['(LIKE old)', ['purchases { amount int }'], undefined, ['Left out: the table old']],
])('a table that makes room for a new one %s has the names of its database', async (columns, outline, check, told) => {
  const target = exampleTarget;
  const { model } = await readDump(getEmptyModel(target), 'CREATE TABLE orders (n int CHECK (n > 0));');
  const edited = mapFields(model, (field) => ({ ...field, name: 'amount' }));
  const collections = edited.collections!.map((table) => ({ ...table, collectionName: 'purchases', code: '' }));
  const renamed = followNames({ target, model: { ...edited, collections }, before: model });
  const text = `ALTER TABLE orders RENAME TO old; CREATE TABLE orders ${columns};`;
  const { warnings = [] } = await readText(readDdl, { text, target, model: renamed, options: { dialect: 'postgres' } });
  expect(warnings.map(({ message }) => message)).toEqual(told);
  const migrated = (await readDump(renamed, text, { path: 'V2.sql' })).model;
  expect(outlineParts({ collections: migrated.collections })).toEqual(outline);
  // In the second row there is no second table, hence no check to find.
  expect(listRows(getProperty(migrated.collections![1], 'chkConstr'))[0]?.['constrExpression']).toBe(check);
  expect((await readDump(migrated, text, { path: 'V2.sql' })).model.collections).toEqual(migrated.collections);
});

// The new orders has no column in common with the one that was there. So it doesn't take its
// place: purchases stays with the table that is now called old.
test('a table that gets the name of another one with other columns is another table', async () => {
  const { model } = await readDump(getEmptyModel(exampleTarget), 'CREATE TABLE orders (n int);');
  const renamed = { ...model, collections: [{ ...model.collections![0]!, collectionName: 'purchases', code: '' }] };
  const migration = 'ALTER TABLE orders RENAME TO old; CREATE TABLE orders (x int);';
  const migrated = (await read(renamed, 'V2.sql', migration)).model;
  // Shows that the model has remembered this: the column m of the dump's old goes to purchases,
  // and y goes to the new orders.
  const next = (await readDump(migrated, 'CREATE TABLE orders (x int, y int); CREATE TABLE old (n int, m int);')).model;
  const outline = [migrated, next].map(({ collections }) => outlineParts({ collections }));
  expect(outline).toEqual([
    ['purchases { n int }', 'orders { x int }'],
    ['purchases { n int, m int }', 'orders { x int, y int }'],
  ]);
});

// The new table comes either in a further script, V3.sql, or in a newer dump under the first path,
// V1.sql. The table that was there gives up its full name in either way, by another name or by
// another schema.
test.each([
  ['RENAME TO old', 'V3.sql', 'postgres'],
  ['RENAME TO old', 'V1.sql', 'postgres'],
  ['RENAME TO OLD', 'V3.sql', 'snowflake'],
  ['SET SCHEMA old', 'V3.sql', 'postgres'],
  ['SET SCHEMA old', 'V1.sql', 'postgres'],
])('after a table has had to %s, a new one of its name in %s is another one (%s)', async (change, path, dialect) => {
  const dump = 'CREATE TABLE orders (n int); CREATE TABLE b (id int);';
  const { model } = await readDump(getEmptyModel(exampleTarget), dump, { dialect });
  const described = mapFields(model, (field) => ({ ...field, description: 'mine' }));
  // The capital letter is deliberate: unquoted names are the same in any case, for PostgreSQL as
  // well as for Snowflake.
  const migration = `ALTER TABLE Orders ${change};`;
  const migrated = (await readDump(described, migration, { dialect, path: 'V2.sql' })).model;
  // An old dump means the renamed one.
  expect((await readDump(migrated, dump, { dialect })).model.collections).toEqual(migrated.collections);

  // A change of schema keeps the table's name, so the dump has to say it with the new schema in
  // front.
  const old = change.startsWith('SET') ? 'old.orders' : 'old';
  const all = `CREATE TABLE orders (n int, x int); CREATE TABLE ${old} (n int); CREATE TABLE b (id int);`;
  // A newer dump lists all tables, whereas a further script only creates the new one.
  const created = path === 'V1.sql' ? all : 'CREATE TABLE orders (n int, x int);';
  const next = (await readDump(migrated, created, { dialect, path })).model;
  const describe = ({ collections = [] }: Model) =>
    collections.map(({ properties = [] }) => properties.map(({ name, description = '' }) => `${name} ${description}`));
  // Sorted, since the order of the tables doesn't matter here. The described n belongs to the
  // renamed table, and the new orders has n and x without descriptions.
  expect(describe(next).toSorted()).toEqual([['id mine'], ['n ', 'x '], ['n mine']]);
  // The migration mustn't now hit the new table, which has the name that the old one had.
  for (const text of [migration, all])
    expect(describe((await readDump(next, text, { dialect, path: 'V2.sql' })).model)).toEqual(describe(next));
});

// The first column gives up the name n, so a later n is another column. The rows differ in whether
// it comes by a script or in a newer dump, and in whether people still call the first one n.
test.each([
  ['V3.sql', 'n', 'ALTER TABLE a ADD n varchar(9);'],
  ['V3.sql', 'amount', 'ALTER TABLE a ADD n varchar(9);'],
  ['V1.sql', 'n', 'CREATE TABLE a (m int, n varchar(9));'],
  ['V1.sql', 'amount', 'CREATE TABLE a (m int, n varchar(9));'],
])(
  'after a column has got another name, a new one of its name in %s arrives, whatever people call the first: %s',
  async (...given) => {
    const [path, name, script] = given;
    const { model } = await readDump(getEmptyModel(exampleTarget), 'CREATE TABLE a (n int);');
    const edited = mapFields(model, (field) => ({ ...field, name, description: 'mine' }));
    const migration = 'ALTER TABLE a RENAME COLUMN n TO m;';
    const migrated = (await readDump(edited, migration, { path: 'V2.sql' })).model;
    const next = await readDump(migrated, script, { path });
    // If people have left the name alone, it follows the migration from n to m. If they call the
    // column amount, that name stays.
    const renamed = { name: name === 'n' ? 'm' : name, childType: 'int', description: 'mine' };
    expect(next).toMatchObject({
      model: { collections: [{ properties: [renamed, { name: 'n', length: 9 }] }] },
      keptNames: [],
      returnedNames: [],
    });
    // There is an n again, but it isn't the one that the migration meant. Renaming it would give
    // the table two columns m.
    expect((await readDump(next.model, migration, { path: 'V2.sql' })).model.collections).toEqual(
      next.model.collections,
    );
  },
);

// The last row has a dump from before the migration, which still says orders and n. It must lead
// to the same table as the dumps that already say sales and m.
test.each([
  ['V1.sql', 'purchases', 'CREATE TABLE sales (m int, x int); CREATE VIEW w AS SELECT m FROM sales;'],
  ['V1.sql', 'orders', 'CREATE TABLE sales (m int, x int); CREATE VIEW w AS SELECT m FROM sales;'],
  ['V3.sql', 'purchases', 'CREATE TABLE sales (m int, x int); CREATE VIEW w AS SELECT m FROM sales;'],
  ['V1.sql', 'purchases', 'CREATE TABLE orders (n int, x int); CREATE VIEW v AS SELECT n FROM orders;'],
])('a migration that is read with a dump, %s, renames what the model has: %s, %s', async (path, name, dump) => {
  const target = exampleTarget;
  const first = 'CREATE TABLE orders (n int); CREATE VIEW v AS SELECT n FROM orders;';
  const { model } = await readDump(getEmptyModel(target), first);
  // The second row keeps the name orders, so there the table has to take the migration's name.
  const collections = model.collections!.map((table) => ({ ...table, collectionName: name, code: '' }));
  const migration = `ALTER TABLE orders RENAME TO sales; ALTER TABLE sales RENAME COLUMN n TO m;
    ALTER VIEW v RENAME TO w;`;
  // The dump stands first in the list even where its name is V3.sql, so the given order isn't that
  // of the file names.
  const chosen = Object.entries({ [path]: dump, 'V2.sql': migration });
  const readAll = async (before: Model): Promise<Model> => {
    const scripts = chosen.map(([file, text]) => ({ path: file, open: async () => createTextFile(file, text) }));
    // The two scripts are expected to be read as one, so just the first reading is taken.
    const [reading] = await readScripts(scripts, { target, options: { dialect: 'postgres' }, report: () => {} });
    const request = { target, model: before, earlier: [], options: { dialect: 'postgres' }, report: () => {} };
    const result = await reading!.read({ ...request, ask: async () => true });
    return mergeFile(target, before, { path: 'all', format: 'ddl', result });
  };
  const next = await readAll({ ...model, collections });
  // The column is m in each row, because people haven't renamed it. The table only becomes sales
  // where they haven't renamed that either.
  const expected = `${name === 'orders' ? 'sales' : name} { m int, x int }`;
  expect([outlineParts({ collections: next.collections }), next.views!.map((view) => view.name)]).toEqual([
    [expected],
    ['w'],
  ]);
  expect(await readAll(next)).toEqual(next);
});

// A schema that still has its first name s follows the migration to t. One that people call shop
// keeps that name.
test.each([
  ['s', 't'],
  ['shop', 'shop'],
])('a schema that people call %s is there once after a migration has renamed it, as %s', async (name, expected) => {
  const { model } = await readDump(getEmptyModel(exampleTarget), 'CREATE TABLE s.a (n int);');
  const buckets = model.buckets!.map((schema) => ({ ...schema, name, code: '' }));
  // The second statement already says t.a, so the new name of the schema has to count within the
  // same script.
  const migrated = await read(
    { ...model, buckets },
    'V2.sql',
    'ALTER SCHEMA s RENAME TO t; ALTER TABLE t.a ADD m int;',
  );
  // A dump that says t must find the schema that is shown as shop. Otherwise there would be two
  // schemas, and a second table a.
  const next = (await readDump(migrated.model, 'CREATE TABLE t.a (n int, m int, o int);')).model;
  expect(next.buckets!.map((schema) => schema.name)).toEqual([expected]);
  expect(outlineParts({ collections: next.collections })).toEqual(['a { n int, m int, o int }']);
});

// Oracle reads unquoted names in upper case, so the migration's a and n are "A" and "N" of the
// dumps. Since the second dump already has M, K and C, no statement has anything left to do.
test('a migration that a newer dump has already changes nothing, whatever the case of its names', async () => {
  const target = exampleTarget;
  const readNext = async (model: Model, text: string) => (await readDump(model, text, { dialect: 'oracle' })).model;
  const first = await readNext(getEmptyModel(target), 'CREATE TABLE "A" ("N" int); CREATE TABLE "B" ("ID" int);');
  const next = await readNext(first, 'CREATE TABLE "A" ("M" int, "K" int); CREATE TABLE "C" ("ID" int);');
  const migration = 'ALTER TABLE a RENAME COLUMN n TO m; ALTER TABLE a ADD (k int); ALTER TABLE b RENAME TO c;';
  const { collections } = (await read(next, 'V2.sql', migration, target, 'oracle')).model;
  expect(collections).toEqual(next.collections);

  // Both tables get the same name, so only what the model remembers of the database can tell which
  // one ALTER TABLE a means.
  const renamed = { ...first, collections: first.collections!.map((each) => ({ ...each, collectionName: 'Mine' })) };
  const { model } = await read(renamed, 'V2.sql', 'ALTER TABLE a ADD (k int);', target, 'oracle');
  expect(outlineParts({ collections: model.collections })).toEqual(['Mine { N int, k int }', 'Mine { ID int }']);
});

// The new column differs from the dropped one in the case of its name and in its type. A second
// run drops and adds it once more, and must arrive at the same model, with the same ids.
test('a migration that makes a column anew does that once, whatever the case of its names', async () => {
  const first = await readDump(getEmptyModel(exampleTarget), 'CREATE TABLE "A" ("N" text);', { dialect: 'oracle' });
  const readAgain = (model: Model) =>
    read(model, 'V2.sql', 'ALTER TABLE a DROP COLUMN n; ALTER TABLE a ADD (n int);', exampleTarget, 'oracle');
  const { model } = await readAgain(first.model);
  expect(outlineParts({ collections: model.collections })).toEqual(['A { n int }']);
  expect((await readAgain(model)).model).toEqual(model);
});

// People's n is in b now, and the script's n is a new column of a with another type. It must
// neither change the moved one nor be left out because of it.
test('a migration adds a column whose namesake people have moved to another table', async () => {
  const target = exampleTarget;
  const first = (await read(getEmptyModel(target), 'V1.sql', 'CREATE TABLE a (n int); CREATE TABLE b (id int);')).model;
  const [a, b] = first.collections!;
  const edit = moveField({ target, model: first }, [a!.id, a!.properties![0]!.id], { parentPath: [b!.id] });
  const { collections } = (await read(edit.model, 'V2.sql', 'ALTER TABLE a ADD COLUMN n date;')).model;
  expect(outlineParts({ collections })).toEqual(['a { n date }', 'b { id int, n int }']);
});

// The people's email is the database's mail. When the script adds an email of its own, that name
// is taken in the model, so the new column becomes email_1.
test('a column that a migration adds gets a free name where people have given its own to another, and stays the same one', async () => {
  const table = 'CREATE TABLE a (mail text, id int PRIMARY KEY);';
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', table);
  const rename = (field: Field): Field => (field.name === 'mail' ? { ...field, name: 'email' } : field);
  const renamed = followNames({ target: exampleTarget, model: mapFields(model, rename), before: model });
  const script = `ALTER TABLE a ADD COLUMN email int REFERENCES a (id); CREATE INDEX i ON a (email);
    ALTER TABLE a ADD CONSTRAINT c CHECK (email > 0 AND mail <> '');`;
  // The index and the check are written in the database's names, so their email means the new
  // column and their mail the old one. The check "email > 0 AND mail <> ''" therefore becomes
  // "email_1 > 0 AND email <> ''".
  const added = (await read(renamed, 'V2.sql', script)).model;
  const [, , { id = '' } = {}] = added.collections![0]!.properties!;
  expect(outlineParts({ collections: added.collections })).toEqual(['a { email varchar, id!* int, email_1 int }']);
  expect(added).toMatchObject({
    collections: [
      { Indxs: [{ indxKey: [{ keyId: id }] }], chkConstr: [{ constrExpression: "email_1 > 0 AND email <> ''" }] },
    ],
    relationships: [{ childField: [[expect.anything(), id]] }],
  });
  expect((await read(added, 'V2.sql', script)).model).toEqual(added);
  // The dump has both mail and email. They must be recognized as email and email_1, without a
  // third column.
  const { collections } = (await readDump(added, table.replace('PRIMARY KEY', 'PRIMARY KEY, email int'))).model;
  expect(outlineParts({ collections })).toEqual(outlineParts({ collections: added.collections }));
});

// No column is shown as email here, but one has it as its technical name. That is enough to make
// the new one email_1.
test('a column that a migration adds has a technical name of its own, also where people have given that to another one', async () => {
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', 'CREATE TABLE a (mail text);');
  const named = mapFields(model, (field) => ({ ...field, code: 'email' }));
  const script = 'ALTER TABLE a ADD COLUMN email int;';
  const added = (await read(named, 'V2.sql', script)).model;
  expect(outlineParts({ collections: added.collections })).toEqual(['a { mail varchar, email_1 int }']);
  expect((await read(added, 'V2.sql', script)).model).toEqual(added);
});

// Servers return a check in their own words: MySQL names it and adds backticks and brackets, and
// SQL Server puts square brackets around n and round ones around 0. Both still mean "n >= 0".
test.each([
  ['mysql', 'CONSTRAINT a_chk_1 CHECK ((`n` >= 0))'],
  ['mssql', 'CHECK (([n]>=(0)))'],
])('a check that a migration has added stays the only one in the words of a %s server', async (dialect, check) => {
  const table = (more: string) => `CREATE TABLE a (n int, id int${more});`;
  const first = (await readDump(getEmptyModel(exampleTarget), table(''), { dialect })).model;
  const script = 'ALTER TABLE a ADD CHECK (n >= 0);';
  const before = (await read(first, 'V2.sql', script, exampleTarget, dialect)).model;
  const rename = (field: Field): Field => (field.name === 'n' ? { ...field, name: 'm' } : field);
  // The model's check now says "m >= 0". So the dump's text has to be compared by way of the
  // database's name n, or the check would be there twice.
  const renamed = followNames({ target: exampleTarget, model: mapFields(before, rename), before });
  const { collections } = (await readDump(renamed, table(`, ${check}`), { dialect })).model;
  expect(listRows(getProperty(collections![0]!, 'chkConstr'))).toMatchObject([{ constrExpression: 'm >= 0' }]);
});

// The database has called the column m since V2.sql, although the model shows n again. The index
// on m must find it by what the earlier migration said.
test('a migration finds a column under the name that an earlier one has given it, also where people have taken that back', async () => {
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', 'CREATE TABLE a (n int);');
  const migrated = (await read(model, 'V2.sql', 'ALTER TABLE a RENAME COLUMN n TO m;')).model;
  const renamed = mapFields(migrated, (field) => ({ ...field, name: 'n' }));
  const { collections } = (await read(renamed, 'V3.sql', 'CREATE INDEX i ON a (m);')).model;
  // Taken from the first model: the column's id has to be the same through the migration and the
  // renaming.
  const keyId = model.collections![0]!.properties![0]!.id;
  expect(collections).toMatchObject([{ properties: [{ name: 'n' }], Indxs: [{ indxKey: [{ keyId }] }] }]);
});

// The column shown as email is mail in the database. Therefore the script's mail means it, and the
// script's email is the new column.
test('a migration finds columns by their technical names, also where a new one has the business name of another', async () => {
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', 'CREATE TABLE a (mail text, id int);');
  const named = mapFields(model, (field) =>
    field.name === 'mail' ? { ...field, name: 'email', code: 'mail' } : field,
  );
  const script = `ALTER TABLE a ADD COLUMN email int; ALTER TABLE a ADD CONSTRAINT u UNIQUE (mail);
    CREATE INDEX i ON a (email, mail); ALTER TABLE a ADD CONSTRAINT c CHECK (email > 0 AND mail <> '');`;
  const { collections: [table] = [] } = (await read(named, 'V2.sql', script)).model;
  const [mail, , email] = table!.properties!;
  // The new column has to give way only in the name that is shown, email_1. Its technical name
  // email is free, as the other one's is mail.
  expect([mail, email]).toMatchObject([
    { name: 'email', code: 'mail', unique: true },
    { name: 'email_1', code: 'email' },
  ]);
  // Texts use the technical names where there are any, so the check stays as the script has it,
  // although both columns are shown under other names.
  expect(table).toMatchObject({
    Indxs: [{ indxKey: [{ keyId: email!.id }, { keyId: mail!.id }] }],
    chkConstr: [{ constrExpression: "email > 0 AND mail <> ''" }],
  });
});

// The constraint on name and id is gone because the script drops it. The check is the same row
// with only its text changed, and the index by_name is unchanged, since its key refers to the
// column by id and not by name.
test('keys, checks and indexes of a table that a migration changes stay the same, and follow its columns', async () => {
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', first);
  const { collections } = (await read(model, 'V2.sql', second)).model;
  const [before, after] = [model, { collections }].map(({ collections: [table] = [] }) => table);
  const [solvent] = listRows(getProperty(before, 'chkConstr'));
  const [byName] = listRows(getProperty(before, 'Indxs'));
  expect(after).toMatchObject({
    uniqueKey: [],
    chkConstr: [{ ...solvent, constrExpression: expect.stringContaining('limit') }, { chkConstrName: 'reachable' }],
    Indxs: [byName, { indxName: 'by_phone' }],
  });
});

// Within one script, the second statement already finds the table in its new schema. The next
// script finds it there, too, which needs the move to be kept in the model.
test('a migration moves a table to another schema, where the next one finds it', async () => {
  const { model } = await read(
    getEmptyModel(exampleTarget),
    'V1.sql',
    'CREATE TABLE a (n int); CREATE TABLE b (n int);',
  );
  // Goes by the ids that each schema lists, so a table that is left in its old schema would show
  // up twice.
  const listTables = ({ buckets, collections }: Model) =>
    buckets?.map(({ name, collectionIds = [] }) => [
      name,
      ...collectionIds.map((id) => outlineParts({ collections: collections?.filter((table) => table.id === id) })[0]),
    ]);
  const moved = (await read(model, 'V2.sql', 'ALTER TABLE a SET SCHEMA sales; ALTER TABLE sales.a ADD m int;')).model;
  // Tables without a schema are in public, the usual one in PostgreSQL. The schema sales isn't in
  // the first script and comes about through the move.
  const expected = [
    ['public', 'b { n int }'],
    ['sales', 'a { n int, m int }'],
  ];
  expect(listTables(moved)).toEqual(expected);
  const later = (await read(moved, 'V3.sql', 'ALTER TABLE sales.a DROP COLUMN m;')).model;
  expect(listTables(later)).toEqual([expected[0], ['sales', 'a { n int }']]);
});

// The name of the default, five, is only in the first script. The second reading has nothing but
// the model, so the name has to be kept there.
test('a migration of SQL Server drops a default by its name', async () => {
  const readNext = async (model: Model, text: string) =>
    (await read(model, 'V.sql', text, exampleTarget, 'mssql')).model;
  const first = await readNext(getEmptyModel(exampleTarget), 'CREATE TABLE a (n int CONSTRAINT five DEFAULT 5)');
  const [before, after] = [first, await readNext(first, 'ALTER TABLE a DROP CONSTRAINT five')].map(
    ({ collections }) => collections?.[0]?.properties?.[0]?.default,
  );
  expect([before, after]).toEqual([5, undefined]);
});

// Renaming a table's column leaves the view's own column name as it was in PostgreSQL. So the
// reference goes to m at once, while the view's column is called n until a newer dump selects m.
test('a view refers to a column that a migration renames by its new name, and keeps its own until a script says that one', async () => {
  const script = 'CREATE TABLE a (n int); CREATE VIEW v AS SELECT n FROM a;';
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', script);
  const migrated = (await read(model, 'V2.sql', 'ALTER TABLE a RENAME COLUMN n TO m;')).model;
  // The word boundaries keep the n in "int" and in "SELECT n" apart: just the single letter
  // becomes m.
  const text = script.replaceAll(/\bn\b/g, 'm');
  const given = { target: exampleTarget, model: migrated, options: { dialect: 'postgres' } };
  const result = await readText(readDdl, { text, ...given });
  const next = await mergeFile(exampleTarget, migrated, { path: 'V1.sql', format: 'ddl', result });
  const $ref = '#collection/definitions/a/m';
  expect([migrated, next].map(({ views }) => views![0]!.properties)).toMatchObject([
    [{ name: 'n', $ref }],
    [{ name: 'm', $ref }],
  ]);
});

test('what goes along with a dropped column is named, also what people have added', async () => {
  const script = 'CREATE TABLE a (b int, c int, d int, CONSTRAINT positive CHECK (b > 0));';
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', script);
  const [b, c] = model.collections?.[0]?.properties?.map(({ id }) => ({ keyId: id })) ?? [];
  // People's indexes, which the script doesn't know. Two of them use b, one alone and one together
  // with c.
  const indexes = [
    { id: 'one', indxName: 'by_b', indxKey: [b] },
    { id: 'two', indxName: 'by_both', indxKey: [b, c] },
    { id: 'three', indxName: 'by_c', indxKey: [c] },
  ];
  const collections = model.collections?.map((table) => ({ ...table, Indxs: indexes })) as Model['collections'];
  const migrated = await read({ ...model, collections }, 'V2.sql', 'ALTER TABLE a DROP COLUMN b;');
  // An index goes as soon as one of its columns does, so by_both goes as well, although c is still
  // there.
  expect(listRows(getProperty(migrated.model.collections?.[0], 'Indxs')).map(({ id }) => id)).toEqual(['three']);
  // The warning must name the column first. The two lookaheads let the check stand before or after
  // the indexes.
  expect(migrated.warnings).toEqual([expect.stringMatching(/a\.b, (?=.*a\.positive)(?=.*a\.by_b, a\.by_both)/)]);
});

// Only the first row removes something. The second names a table in another schema, and in the
// others a table called a exists again at the end, so a and what refers to it stay.
test.each([
  ['DROP TABLE a; DROP VIEW v;', ['b'], 'a, v, b.fk_a_id_to_b_a.'],
  ['DROP TABLE IF EXISTS s.a;', ['a', 'b', 'v'], undefined],
  ['DROP TABLE a; CREATE TABLE a (id int PRIMARY KEY, n int);', ['a', 'b', 'v'], undefined],
  ['CREATE TABLE c (id int); DROP TABLE a; ALTER TABLE c RENAME TO a;', ['a', 'b', 'v'], undefined],
])('a migration removes the tables that it drops, and doesn’t make anew: %s', async (script, expected, named) => {
  const { model } = await read(
    getEmptyModel(exampleTarget),
    'V1.sql',
    `CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (a int REFERENCES a (id)); CREATE VIEW v AS SELECT a FROM b;`,
  );
  // Read without a fixed answer to conflicts and then merged as a file, since a deletion comes
  // from the script and not from a choice of parts.
  const result = await readText(readDdl, {
    text: script,
    target: exampleTarget,
    model,
    options: { dialect: 'postgres' },
  });
  const migrated = await importFile(exampleTarget, model, { path: 'V2.sql', format: 'ddl', result });
  const { collections = [], views = [] } = migrated.model;
  // Tables have their name in collectionName and views in name. Thus one list shows what is left
  // of both.
  expect([...collections, ...views].map((item) => item.collectionName ?? item.name)).toEqual(expected);
  // The first row also names the foreign key of b, which the script doesn't mention but which
  // can't stay without a.
  expect(migrated.warnings).toEqual(named ? [expect.stringContaining(named)] : []);
});

// A usual way to change a type: fill a new column, drop the old one and give its name to the new
// one. In the end there is one price again, which must be the old column with another type.
test('a column that a migration makes anew under its old name is the same one, with all that people have written', async () => {
  const first = 'CREATE TABLE a (id int, price int, note text); CREATE INDEX by_price ON a (price);';
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', first);
  const described = mapFields(model, (field) => ({ ...field, description: `About ${field.name}` }));
  const migration = `ALTER TABLE a ADD COLUMN new_price bigint; UPDATE a SET new_price = price;
    ALTER TABLE a DROP COLUMN price; ALTER TABLE a RENAME COLUMN new_price TO price;`;
  const { model: migrated, warnings } = await read(described, 'V2.sql', migration);
  // The expected model is the one before with just that type changed. So ids, descriptions and the
  // index by_price have to stay, and the drop in the middle causes no warning.
  const retyped = mapFields(described, (field) => (field.name === 'price' ? { ...field, childType: 'bigint' } : field));
  expect([migrated.collections, warnings]).toEqual([retyped.collections, []]);
});

// dbo.Mail is known from the first script, so columns of the second refer to its definition.
// Nothing defines hr.Mail: the same name in another schema mustn't be taken for it, and that
// column gets no reference.
test('a migration uses the types that the model has, and a text for those that nobody knows', async () => {
  const dump = 'CREATE TYPE dbo.Mail FROM varchar(50); CREATE TABLE s.a (home dbo.Mail, work varchar(9));';
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', dump, exampleTarget, 'mssql');
  const script = `ALTER TABLE s.a ALTER COLUMN home dbo.Mail NOT NULL; ALTER TABLE s.a ALTER COLUMN work dbo.Mail;
    ALTER TABLE s.a ADD other hr.Mail; CREATE TABLE s.b (mail dbo.Mail);`;
  const { collections = [], definitions } = (await read(model, 'V2.sql', script, exampleTarget, 'mssql')).model;
  const [type] = definitions!.properties!;
  const fields = collections.flatMap(({ properties = [] }) => properties);
  // The value NOT NULL belongs to the column and not to the type. Thus home is required, while the
  // others with the same type aren't.
  expect(fields.map(({ name, ref, required }) => [name, ref, required])).toEqual([
    ['home', type!.id, true],
    ['work', type!.id, false],
    ['other', undefined, false],
    ['mail', type!.id, false],
  ]);
});

// PostgreSQL names an unnamed key after table and column, here b_a_fkey, whereas the model calls
// it fk_a_id_to_b_a. The drop has to find it by the first name. No key is called b_fkey, so
// nothing goes in the last row.
test.each([
  ['b_a_fkey', ['mine']],
  ['mine', ['fk_a_id_to_b_a']],
  ['b_fkey', ['fk_a_id_to_b_a', 'mine']],
])('a migration of PostgreSQL drops the foreign key that has the name %s there', async (name, expected) => {
  const script = `CREATE TABLE a (id int PRIMARY KEY);
    CREATE TABLE b (a int REFERENCES a (id), c int CONSTRAINT mine REFERENCES a (id));`;
  const { model } = await read(getEmptyModel(exampleTarget), 'V1.sql', script);
  const { relationships = [] } = (await read(model, 'V2.sql', `ALTER TABLE b DROP CONSTRAINT ${name};`)).model;
  expect(relationships.map((key) => key.name)).toEqual(expected);
});
