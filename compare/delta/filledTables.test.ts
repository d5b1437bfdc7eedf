/*
 * Runs alter scripts on databases that hold rows, to see that values outlive them and that a
 * script which can't succeed stops in time. As a rule, a test takes two versions of a model,
 * creates the older one, puts rows in, and runs what `writeAlter` makes of the pair. Then it
 * compares `readValues` or `describe` with the state before, or with a database created straight
 * from the newer version. Statements that a script leaves as comments for a person are run through
 * `activate`, often after an update that fills in what they wait for. Tests that name no format
 * share one database and have to clear it first.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { createPicker, listSeeds } from '../../testing/edits/chance.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { changeModel, createModel, findStuck, pickKept } from '../../testing/randomVersions.ts';
import { type Dialect, startDatabase } from '../../testing/standInDatabase.ts';
import { activate, writeAlter } from '../../testing/writeAlter.ts';

const database = await startDatabase('mssql');

/**
 * Leaves the old tables filled in the shared database and the script not yet run, so that a test
 * can add or change rows in between. Deletions are switched off here unless a test asks for them.
 */
const fillTables = async (from: string, to: string, applyDropStatements = false) => {
  const old = await modelOfDdl(from);
  const present = await modelOfDdl(to);
  await database.clear();
  await database.run(await writeDdl(old));
  await database.fill();
  return {
    before: await database.readValues(),
    script: await writeAlter(old, present, { applyDropStatements }),
  };
};

const parent = 'CREATE TABLE s.a (x int NOT NULL, y int NOT NULL, CONSTRAINT p PRIMARY KEY (x));';

// In the first case `s.a` is gone from the new version but not from the database, since deletions
// are off. It still holds the name `p` that the key of `s.b` is to get, and its values have to
// stay as well.
test.each([
  [
    'a key takes the name of one whose table stays',
    `${parent} CREATE TABLE s.b (x int NOT NULL);`,
    'CREATE TABLE s.b (x int NOT NULL, CONSTRAINT p PRIMARY KEY (x)); CREATE TABLE s.c (x int)',
  ],
  [
    'a key changes to which a table refers that stays',
    `${parent} CREATE TABLE s.b (x int, CONSTRAINT f FOREIGN KEY (x) REFERENCES s.a (x));`,
    parent.replace('KEY (x)', 'KEY (x, y)'),
  ],
  [
    'a foreign key joins a column that has another type until something is deleted',
    'CREATE TABLE s.a (x int PRIMARY KEY, y varchar(9) UNIQUE); CREATE TABLE s.b (z int, CONSTRAINT f FOREIGN KEY (z) REFERENCES s.a (x));',
    'CREATE TABLE s.a (x int PRIMARY KEY, y varchar(9) UNIQUE); CREATE TABLE s.b (z varchar(9), CONSTRAINT f FOREIGN KEY (z) REFERENCES s.a (y));',
  ],
  ['a column is no longer computed', 'CREATE TABLE s.a (x int, y AS (x * 2))', 'CREATE TABLE s.a (x int, y int)'],
  ['a new column has a default', parent, parent.replace('y int', 'z int NOT NULL DEFAULT 5, y int')],
])('all values stay when %s', async (_what, from, to) => {
  const { before, script } = await fillTables(from, to);
  await expect(database.run(script)).resolves.toBeUndefined();
  const show = (columns: typeof before) => columns.map(({ name, values }) => `${name}: ${values}`);
  // Values are compared together with the names of their columns, so one that ends up in another
  // column fails. New columns may come in addition.
  expect(show(await database.readValues())).toEqual(expect.arrayContaining(show(before)));
});

test.each(['mssql', 'snowflake'] as const)(
  '%s: a column that is no longer computed keeps its values, and after another run those that people have entered',
  async (format) => {
    const [old, present] = await Promise.all(
      ['price int, total AS (price * 2)', 'price int, total int NOT NULL DEFAULT 1'].map((columns) =>
        modelOfDdl(`CREATE TABLE s.orders (${columns})`),
      ),
    );
    const orders = await startDatabase(format);
    await orders.clear();
    // The table is created by hand and not with `writeDdl`, so `total` is a stored computed column
    // in both formats. With a price of 4 it holds 8, and the default of 1 in the new version must
    // not replace that.
    await orders.run(
      'CREATE SCHEMA s; CREATE TABLE s.orders (price int, total int GENERATED ALWAYS AS (price * 2) STORED);',
    );
    await orders.run('INSERT INTO s.orders VALUES (4);');
    const readTotal = async () => (await orders.readValues()).find(({ name }) => name === 's.orders.total')?.values;
    const script = await writeAlter(old!, present!, { format });
    await orders.run(script);
    expect(await readTotal()).toBe('8');
    await orders.run('UPDATE s.orders SET total = 5;');
    // The second run passes over errors, so a failing statement doesn't shield what follows it.
    // The entered 5 must neither turn into the computed 8 again nor into the default 1.
    await orders.run(script, { goesOn: true });
    expect(await readTotal()).toBe('5');
    await orders.clear();
  },
);

test.each(
  (['mssql', 'redshift', 'snowflake'] as const).flatMap((format) => [
    [format, true] as const,
    [format, false] as const,
  ]),
)(
  '%s: tables exchange names by hand, and what deletes or needs values stands apart (%s)',
  async (format, isDeleting) => {
    const old = await modelOfDdl('CREATE TABLE s.a (x int, y int); CREATE TABLE s.b (x int, y int);');
    const [a, b] = old.collections!;
    const [x, y] = a!.properties!;
    const added = { ...x!, id: 'added', name: 'z', code: 'z', required: true };
    const properties = isDeleting ? [x!] : [x!, y!, added];
    // Each table gets the name of the other, so neither can simply be renamed first: its new name
    // is still taken. Only ids tell which table is which, hence the matching by id below.
    const present = {
      ...old,
      collections: [
        { ...a!, collectionName: 'b', code: 'b', properties },
        { ...b!, collectionName: 'a', code: 'a' },
      ],
    };
    const server = await startDatabase(format);
    const readPlaces = async () => (await server.readValues()).map(({ place, values }) => `${place} ${values}`);
    for (const applyDropStatements of [false, true]) {
      await server.clear();
      await server.run(await writeDdl(old, { format }));
      await server.fill();
      const before = await readPlaces();
      const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
      const [first = '', second = ''] = script.split('-- The second part:');

      await server.run(activate(first));
      expect(await readPlaces(), script).toEqual(expect.arrayContaining(before));
      // The table that was `a` is called `b` by now, so the column that waits for values is named
      // `s.b.z`.
      expect(first).toContain(isDeleting ? 'Its second part deletes data.' : 'columns yet: s.b.z. Once');
      if (!isDeleting) await server.run('UPDATE s.b SET z = 1');
      await server.run(activate(second));
      // There are four columns at first. Deleting `y` leaves three; keeping it and adding `z`
      // makes five.
      expect(await readPlaces(), script).toHaveLength(isDeleting ? 3 : 5);
    }
    await server.clear();
  },
);

test('rows that lack a value for a column that was empty stop the script before it changes anything', async () => {
  const to = 'CREATE TABLE s.c (x int); CREATE TABLE s.a (x int NOT NULL);';
  const { before, script } = await fillTables('CREATE TABLE s.a (x int);', to);
  // This row comes after the script was written, so the script itself has to look for it. The new
  // table `s.c` is other work that must not be done before that check.
  await database.run('INSERT INTO s.a VALUES (NULL)');
  await expect(database.run(script)).rejects.toThrow();
  expect(await database.readValues()).toEqual(before);
});

test.each([
  ['a mandatory column', 'y int NOT NULL', ''],
  ['a mandatory column with a unique key', 'y int NOT NULL', ', CONSTRAINT u UNIQUE (y)'],
  ['an optional column with a unique key', 'y int', ', CONSTRAINT u UNIQUE (y)'],
  ['a unique key on a new and an old column', 'y int', ', CONSTRAINT u UNIQUE (z, y)'],
  [
    'a column with one default for all, and a unique index',
    'y int NOT NULL DEFAULT 5',
    '); CREATE UNIQUE INDEX u ON s.a (y',
  ],
  ['a new column in the primary key', 'y int NOT NULL', ', CONSTRAINT p PRIMARY KEY (y)'],
])(
  '%s joins a filled table, and what rows would refuse comes once a person has filled it',
  async (_what, column, key) => {
    // `column` goes behind `z int`, and `key` to the end, before the closing bracket. The case
    // with the index closes the table itself, which gives `UNIQUE (x)); CREATE UNIQUE INDEX u ON
    // s.a (y);`.
    const table = 'CREATE TABLE s.a (x int NOT NULL, z int, CONSTRAINT q UNIQUE (x)';
    for (const applyDropStatements of [false, true]) {
      const to = `${table.replace('z int', `z int, ${column}`)}${key});`;
      // The old table also has `w`, which the new one lacks. It must outlast the first run even
      // with `applyDropStatements`, since its deletion waits until a person has filled the new
      // column.
      const { script } = await fillTables(`${table}, w int);`, to, applyDropStatements);
      // With the same `z` in all rows, the key on `(z, y)` stands or falls with `y`.
      await database.run('UPDATE s.a SET z = 1');
      await expect(database.run(script), script).resolves.toBeUndefined();
      expect(
        (await database.readValues()).map(({ name }) => name),
        script,
      ).toContain('s.a.w');
      await expect(database.run(activate(script)), script).rejects.toThrow();
      // `q` keeps `x` unique, so copying it gives `y` a different value in each row, which
      // satisfies all the keys above.
      await database.run('UPDATE s.a SET y = x');
      await expect(database.run(activate(script)), script).resolves.toBeUndefined();
      // A database made straight from the new version is the measure, so neither `w` nor anything
      // that served only on the way may be left over.
      const updated = await database.describe();
      await database.clear();
      await database.run(await writeDdl(await modelOfDdl(to)));
      expect(updated, script).toEqual(await database.describe());
    }
  },
);

test('a person fills a new column although its table waits for another name, and a column still has that of the new one', async () => {
  const old = await modelOfDdl('CREATE TABLE s.gone (z int); CREATE TABLE s.a (x int);');
  const [, a] = old.collections as [Entity, Entity];
  const [x] = a.properties!;
  // The old column keeps its id and becomes `y`. The second entry has a new id and takes over the
  // name `x`, which is still in use when the new column is added. The table has the same problem:
  // it is to be called `gone` while the old `s.gone` is there.
  const properties = [
    { ...x!, name: 'y', code: 'y' },
    { ...x!, id: 'new', required: true },
  ];
  const present = { ...old, collections: [{ ...a, collectionName: 'gone', code: 'gone', properties }] };
  await database.clear();
  await database.run(await writeDdl(old));
  await database.run('INSERT INTO s.a VALUES (1)');
  const script = await writeAlter(old, present, { matching: 'id' });
  await expect(database.run(script), script).resolves.toBeUndefined();
  // As long as the old column is called `x`, the new one goes by `x_2`, and that is the name a
  // person has to fill. In the end the 1 is in `y` and the 2 in `x`.
  await database.run('UPDATE s.a SET x_2 = 2');
  await expect(database.run(activate(script)), script).resolves.toBeUndefined();
  expect((await database.readValues()).map(({ name, values }) => `${name} ${values}`)).toEqual([
    's.gone.y 1',
    's.gone.x 2',
  ]);
});

test.each([
  ['its rows are numbered', 'y int IDENTITY(1, 1)', ', CONSTRAINT u UNIQUE (y)'],
  ['each row gets its own default', 'y uniqueidentifier NOT NULL DEFAULT NEWID()', ', CONSTRAINT u UNIQUE (y)'],
  ['it is computed', 'y AS (x * 2)', ', CONSTRAINT u UNIQUE (y)'],
  ['the rows differ in the rest of the key', 'y int NOT NULL DEFAULT 5', ', CONSTRAINT p PRIMARY KEY (x, y)'],
])('a new column is in a key at once if %s', async (_why, column, key) => {
  const table = 'CREATE TABLE s.a (x int NOT NULL, CONSTRAINT q UNIQUE (x)';
  const to = `${table.replace('x int NOT NULL', `x int NOT NULL, ${column}`)}${key});`;
  const { script } = await fillTables(`${table});`, to);
  // Nothing is left for a person to run. Row numbers, fresh defaults and doubles of a unique `x`
  // differ by themselves, and pairs such as `(x, 5)` differ because `q` keeps `x` unique.
  expect(activate(script)).toBe('');
});

const child = 'CREATE TABLE s.b (x int, z int, CONSTRAINT c CHECK (z > 0));';

test.each([
  ['a new unique key', child, child.replace('z int', 'z int, CONSTRAINT u UNIQUE (x)')],
  ['a unique index on some of them', child, `${child} CREATE UNIQUE INDEX i ON s.b (x) WHERE z > 0;`],
  ['a new check', child, child.replace('z int', 'z int, CONSTRAINT k CHECK (x > 90)')],
  [
    'a new foreign key',
    parent + child,
    parent + child.replace('z int', 'z int, CONSTRAINT f FOREIGN KEY (z) REFERENCES s.a (x)'),
  ],
  [
    'a new column with a foreign key',
    parent + child,
    parent + child.replace('z int', 'z int, n int NOT NULL DEFAULT 9, CONSTRAINT f FOREIGN KEY (n) REFERENCES s.a (x)'),
  ],
])('rows that do not fit %s stop the script before it changes anything', async (_what, from, to) => {
  const { script } = await fillTables(from, to);
  // Adds the rows a second time, so `x` repeats and breaks the unique key and the unique index.
  // Repeated rows do no harm to a check or a foreign key; there the values themselves must not
  // fit, such as the default 9 without a row in `s.a`.
  await database.run('INSERT INTO s.b SELECT * FROM s.b');
  const filled = await database.readValues();
  await expect(database.run(script)).rejects.toThrow();
  expect(await database.readValues()).toEqual(filled);
});

test('rows refer to a new table once somebody has filled that, and everything else is done by then', async () => {
  const to = child.replace('z int', 'z int, n int, CONSTRAINT f FOREIGN KEY (z) REFERENCES s.a (x)');
  const { script } = await fillTables(child, parent + to);
  // Unlike in the cases above, the rest of the script has been carried out when it fails: `s.a` is
  // new and empty, so no `z` finds its parent yet.
  await expect(database.run(script)).rejects.toThrow();
  await database.run('INSERT INTO s.a SELECT z, z FROM s.b');
  // Runs just the statement for `f`, since everything else is done. The dots around `f` match
  // whatever quotes the name. Without a match an empty text would run, and `f` would be missing
  // from the list below.
  await database.run(/^ALTER TABLE .* ADD CONSTRAINT .f. .*/m.exec(script)?.[0] ?? '');
  expect((await database.describe()).map(({ name }) => name)).toEqual(['s.a', 's.b', 'c', 'f', 'p']);
});

test.each([
  ['a shorter text', 'x varchar(2)'],
  ['a number', 'x int'],
  ['a number with a check', 'x int, CONSTRAINT c CHECK (x > 0)'],
])('values that are too long or mean nothing as %s stop the script before it changes anything', async (_what, to) => {
  const old = await modelOfDdl('CREATE TABLE s.a (x varchar(9))');
  const present = await modelOfDdl(`CREATE TABLE s.a (${to})`);
  await database.clear();
  await database.run(await writeDdl(old));
  // One script serves both runs, as it is written without knowledge of the rows. `'12'` has two
  // characters, is a number and is above 0. `'long'` has four characters and is no number, so it
  // fits none of the cases.
  const script = await writeAlter(old, present);
  await database.run("INSERT INTO s.a VALUES ('12')");
  await database.run(script);

  await database.clear();
  await database.run(await writeDdl(old));
  await database.run("INSERT INTO s.a VALUES ('12'), ('long')");
  await expect(database.run(script)).rejects.toThrow();
});

test.each([
  ['mssql', 'x date', 'x int'],
  ['mssql', 'x int', 'x date'],
  ['mssql', 'x int', 'x uniqueidentifier'],
  ['redshift', 'x int', 'x date'],
] as const)(
  '%s: nothing makes %s of %s: another column takes its place, if no row has a value',
  async (format, from, to) => {
    const replaced = await startDatabase(format);
    const old = await modelOfDdl(`CREATE TABLE s.a (${from}, y int)`);
    const present = await modelOfDdl(`CREATE TABLE s.a (${to}, y int)`);
    await replaced.clear();
    await replaced.run(await writeDdl(old, { format }));
    await replaced.run('INSERT INTO s.a VALUES (NULL, 5)');
    const script = await writeAlter(old, present, { format });
    await replaced.run(script);
    expect((await replaced.readValues()).map(({ name, values }) => `${name} ${values}`)).toContain('s.a.y 5');
    // `describe` speaks of `integer` and `uuid`, so `x uniqueidentifier, y int` is expected as `x
    // uuid, y integer`.
    expect(await replaced.describe()).toEqual([
      { name: 's.a', definition: `${to}, y int`.replaceAll('int', 'integer').replace('uniqueidentifier', 'uuid') },
    ]);

    await replaced.clear();
    await replaced.run(await writeDdl(old, { format }));
    await replaced.run(`INSERT INTO s.a VALUES (${from === 'x int' ? '1' : "'2024-01-01'"}, 5)`);
    await expect(replaced.run(script)).rejects.toThrow();

    const values = await replaced.readValues();
    const offered = activate(await writeAlter(old, present, { format, applyDropStatements: false }));
    expect(offered).toContain('DROP COLUMN');
    // The statements offered as comments include the deletion of a column. Even a client that runs
    // on after errors must not get that far while a row has a value in `x`.
    await replaced.run(offered, { goesOn: true });
    expect(await replaced.readValues()).toEqual(values);
  },
);

test('rows that a table has in a column which is activated again need no other value, and a parent that is has its own', async () => {
  const present = await modelOfDdl(
    `${parent} CREATE TABLE s.b (x int NOT NULL, z int NOT NULL, CONSTRAINT f FOREIGN KEY (x) REFERENCES s.a (x));`,
  );
  const [first, second] = present.collections!;
  const [x, z] = second!.properties!;
  const old = {
    ...present,
    collections: [
      { ...first!, isActivated: false },
      { ...second!, properties: [x!, { ...z!, isActivated: false }] },
    ],
  };
  await database.clear();
  // The database has the deactivated table and column all the same, with rows in them. The script
  // has to accept what it finds, and may neither fail nor ask for other values.
  await database.run(await writeDdl(present));
  await database.fill();
  const before = await database.readValues();
  const script = await writeAlter(old, present, { matching: 'id' });
  await database.run(script);
  expect(await database.readValues()).toEqual(before);

  await database.clear();
  // Now the table and the column are really absent. The new row has nothing for the mandatory `z`,
  // and no row in `s.a` that its 1 could refer to.
  await database.run(await writeDdl(old));
  await database.run('INSERT INTO s.b VALUES (1)');
  await expect(database.run(script)).rejects.toThrow();
});

test('nothing is deleted if rows keep the rest of the script from running, whatever a client does after an error', async () => {
  const [old, present] = await Promise.all(
    ['x int, y int', 'x int, CONSTRAINT u UNIQUE (x)'].map((columns) => modelOfDdl(`CREATE TABLE s.a (${columns})`)),
  );
  await database.clear();
  await database.run(await writeDdl(old!));
  // Both rows have 1 in `x`, which the new unique key refuses. The same script also deletes `y`,
  // and that must not happen even though the run goes on after the error. Once `x` is copied from
  // `y`, it holds 2 and 3, and the script can finish.
  await database.run('INSERT INTO s.a VALUES (1, 2), (1, 3)');
  const values = await database.readValues();
  const script = await writeAlter(old!, present!);
  await database.run(script, { goesOn: true });
  expect(await database.readValues(), script).toEqual(values);
  await database.run('UPDATE s.a SET x = y');
  await database.run(script);
  expect((await database.describe()).map(({ definition }) => definition)).toEqual(['x integer', 's.a UNIQUE (x)']);
});

test('no rows are checked in a table that is only created once its name is free', async () => {
  const old = await modelOfDdl(
    'CREATE TABLE s.gone (x int); CREATE TABLE s.a (x int NOT NULL, CONSTRAINT p PRIMARY KEY (x)); CREATE TABLE s.b (x int);',
  );
  const [, a, b] = old.collections as [Entity, Entity, Entity];
  const [x] = b.properties!;
  // Spreading `a` gives the new table the name `s.a`, while the old table of that name is to
  // become `s.gone`. Until then, a query for `y` in `s.a` would reach the old table, which has
  // only `x`, and fail.
  const newTable = { ...a, id: 'child', properties: [{ ...x!, id: 'y', name: 'y', code: 'y' }], primaryKey: [] };
  const present: Model = {
    ...old,
    collections: [
      { ...a, collectionName: 'gone', code: 'gone' },
      { ...b, properties: [...b.properties!, { ...x!, id: 'z', name: 'z', code: 'z' }] },
      newTable,
    ],
    relationships: [
      {
        id: 'key',
        name: 'f',
        relationshipType: 'Foreign Key',
        parentCollection: a.id,
        parentField: [[a.id, a.properties![0]!.id]],
        childCollection: 'child',
        childField: [['child', 'y']],
      },
    ],
  };
  await database.clear();
  await database.run(await writeDdl(old));
  const script = await writeAlter(old, present, { matching: 'id' });
  await expect(database.run(script), script).resolves.toBeUndefined();
});

test.each([
  ['a column', 'delivered varchar(30)', 'delivered date'],
  ['a whole table', 'delivered varchar(30) NOT NULL', 'delivered date NOT NULL'],
])(
  'Redshift keeps %s whose values fit no new type, whoever runs the comments and lets an error pass',
  async (_what, from, to) => {
    const [old, present] = await Promise.all(
      [from, to].map((column) => modelOfDdl(`CREATE TABLE s.orders (id int, ${column})`)),
    );
    const format = 'redshift';
    const redshift = await startDatabase(format);
    await redshift.clear();
    await redshift.run(await writeDdl(old!, { format }));
    await redshift.run("INSERT INTO s.orders VALUES (1, '2024-01-01'), (2, 'next week')");
    const values = await redshift.readValues();
    const script = await writeAlter(old!, present!, { format, applyDropStatements: false });
    await redshift.run(activate(script), { goesOn: true });
    expect(await redshift.readValues(), script).toEqual(values);

    // `'next week'` was no date and kept the new type out. With a proper date in that row, the
    // same commented statements go through, and both values arrive.
    await redshift.run("UPDATE s.orders SET delivered = '2024-01-08' WHERE id = 2");
    await redshift.run(activate(script));
    expect((await redshift.readValues()).at(-1)?.values).toBe('2024-01-01,2024-01-08');
    await redshift.clear();
  },
);

test('a column gets the name of a deleted one, whose check has no name', async () => {
  const old = await modelOfDdl('CREATE TABLE s.items (id int, price int CHECK (price > 0), new_price int)');
  const table = old.collections![0]!;
  const [id, , price] = table.properties!;
  const properties = [id!, { ...price!, name: 'price', code: 'price' }];
  await database.clear();
  await database.run(await writeDdl(old));
  // The -3 of `new_price` would break `price > 0`. It can only get the name `price` if the check
  // goes away together with the old column, although no name tells which check that is.
  await database.run('INSERT INTO s.items VALUES (1, 2, -3)');
  const present = { ...old, collections: [{ ...table, chkConstr: [], properties }] };
  await database.run(await writeAlter(old, present, { matching: 'id' }));
  expect((await database.readValues()).map(({ name, values }) => `${name} ${values}`)).toEqual([
    's.items.id 1',
    's.items.price -3',
  ]);
});

test('a second run takes no foreign key away while the key of its parent has its new name already', async () => {
  const old = await modelOfDdl(`${parent} CREATE TABLE s.b (x int, CONSTRAINT f FOREIGN KEY (x) REFERENCES s.a (x));`);
  // `replace` with a string changes the first match alone. All ids stay as they are, so this is
  // the same key under another name and not a new one.
  const present = JSON.parse(JSON.stringify(old).replace('"constraintName":"p"', '"constraintName":"pk"')) as Model;
  await database.clear();
  await database.run(await writeDdl(old));
  const script = await writeAlter(old, present);
  await database.run(script);
  const state = await database.describe();
  expect(state.map(({ name }) => name)).toEqual(expect.arrayContaining(['pk', 'f']));
  // The key `p` is no longer there under that name, so a second run can't succeed. It has to fail
  // before it takes `f` away, or the foreign key would be lost.
  await expect(database.run(script)).rejects.toThrow();
  expect(await database.describe()).toEqual(state);
});

/** The columns of a table that another one has now. */
const listMoved = ({ id: tableId, properties = [] }: Entity, { collections = [] }: Model) =>
  properties.filter(({ id }) =>
    collections.some((each) => each.id !== tableId && each.properties?.some((field) => field.id === id)),
  );

test.each<Dialect>(['mssql', 'synapse', 'redshift', 'snowflake'])(
  '%s: what moves to another table stays where it was until a person has copied its values, whatever else is deleted',
  async (format) => {
    const versions = await startDatabase(format);
    for (const seed of listSeeds(20)) {
      const old = createModel(createPicker(seed));
      const present = changeModel(old, createPicker(seed + 1000), format, { movesColumn: true });
      if (findStuck(old, present).size > 0) continue;
      await versions.clear();
      await versions.run(await writeDdl(present, { format }));
      // Both ways of writing the script, with and without deletions, have to end up with this
      // structure.
      const wanted = await versions.describe();
      for (const applyDropStatements of [false, true]) {
        await versions.clear();
        await versions.run(await writeDdl(old, { format }));
        const written = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
        const title = `Seed ${seed}\n${written}`;
        // What stands before the heading is run first. The part after it takes the moved columns
        // out of their old tables, so it must come last, after the values have been compared.
        const [script = '', last = ''] = written.split(/^-- These columns have moved.*$/m);
        // Reads the old place from the end of a line such as `: s.a.x (now s.b.x)`, which gives
        // table `s.a` and column `x`.
        const [, table, column] = /: (\S+)\.(\w+) \(now \S+\)$/m.exec(written) ?? [];
        expect(column, title).toBeDefined();
        await versions.fill();
        // A model whose tables have nothing but the moved columns, so that the values picked next
        // are those of a column that moves.
        const elsewhere = {
          ...old,
          collections: old.collections!.map((each) => ({ ...each, properties: listMoved(each, present) })),
        };
        const [moved] = Object.values(pickKept(await versions.readValues(), elsewhere, old));
        const isOnce = script.startsWith('-- This whole script is a comment');
        if (!isOnce) await expect(versions.run(script), title).resolves.toBeUndefined();
        const [, unfilled = ''] = / columns yet: (\S+)\. Once /.exec(script) ?? [];
        const [schema, name, added] = unfilled.split('.');
        if (unfilled) await versions.run(`UPDATE ${schema}.${name} SET ${added} = 'x'`);
        // The comments have to be run if they are the whole script, if a column was waiting for
        // values, or if deletions were left to a person. Otherwise the plain run has done
        // everything but the last part.
        if (isOnce || unfilled || !applyDropStatements)
          await expect(versions.run(activate(script)), title).resolves.toBeUndefined();
        // By now other deletions have been carried out, and the moved column must still be in its
        // old table with the values it had.
        const place = (await versions.readValues()).find(({ name }) => name === `${table}.${column}`);
        expect(moved, title).toBeDefined();
        expect(place?.values, title).toBe(moved);
        await expect(versions.run(activate(last)), title).resolves.toBeUndefined();
        expect(await versions.describe(), title).toEqual(wanted);
      }
    }
    await versions.clear();
  },
  600_000,
);

test.each(['mssql', 'redshift'] as const)(
  '%s: a view of all columns shows one that has moved from one table to the other once, and is not in the way of its deletion',
  async (format) => {
    const old = await modelOfDdl(
      `CREATE TABLE s.a (x int, z int); CREATE TABLE s.b (y int);
       CREATE VIEW s.v AS SELECT a.*, b.* FROM s.a a CROSS JOIN s.b b;`,
    );
    const [a, b] = old.collections as [Entity, Entity];
    const [x, z] = a.properties!;
    const [view] = old.views!;
    // `a.*, b.*` gives `x`, `z`, then `y`. Once `z` belongs to `s.b`, the order is `x`, `y`, `z`,
    // and the reference of `z` has to lead to the other table.
    const [shownX, shownZ, shownY] = view!.properties!;
    const present: Model = {
      ...old,
      collections: [
        { ...a, properties: [x!] },
        { ...b, properties: [...b.properties!, z!] },
      ],
      views: [{ ...view!, properties: [shownX!, shownY!, { ...shownZ!, refIdPath: [b.id, z!.id] }] }],
    };
    const versions = await startDatabase(format);
    await versions.clear();
    await versions.run(await writeDdl(present, { format }));
    const wanted = await versions.describe();
    await versions.clear();
    await versions.run(await writeDdl(old, { format }));
    const script = await writeAlter(old, present, { format, matching: 'id' });
    await expect(versions.run(script), script).resolves.toBeUndefined();
    // This run deletes the old `z` of `s.a`, so the view must have let go of it by then.
    await expect(versions.run(activate(script)), script).resolves.toBeUndefined();
    expect(await versions.describe(), script).toEqual(wanted);
    await versions.clear();
  },
);

test('a unique key of PostgreSQL takes any number of rows without a value, until a foreign key refers to it', async () => {
  const people =
    'CREATE TABLE s.people (id int PRIMARY KEY, email int UNIQUE, a int, b int, CONSTRAINT u UNIQUE (a, b));';
  const child = 'CREATE TABLE s.mails (email int, CONSTRAINT f FOREIGN KEY (email) REFERENCES s.people (email));';
  // The same text is read as PostgreSQL and, for `own`, with the default dialect, because the two
  // differ in how many rows without a value a unique key takes.
  const [old, present, own] = await Promise.all([
    modelOfDdl(people, 'postgres'),
    modelOfDdl(people + child, 'postgres'),
    modelOfDdl(people),
  ]);
  await database.clear();
  await database.run(await writeDdl(old));
  // Rows 1 and 2 have no email and share `(NULL, 1)`, which both unique keys have to let pass.
  await database.run('INSERT INTO s.people VALUES (1, NULL, NULL, 1), (2, NULL, NULL, 1), (3, 3, 3, 3)');
  // Complete values still have to be unique: the first row repeats the email 3, the second one the
  // pair `(3, 3)`.
  for (const row of ['4, 3, NULL, 1', '4, 4, 3, 3'])
    await expect(database.run(`INSERT INTO s.people VALUES (${row})`), row).rejects.toThrow();

  const script = await writeAlter(old, present);
  // Once `f` refers to `email`, its key can no longer take several rows without a value, and rows
  // 1 and 2 stand in the way. Setting `email` to `id` gives 1, 2 and 3, so the same script goes
  // through.
  await expect(database.run(script), script).rejects.toThrow();
  await database.run('UPDATE s.people SET email = id');
  await expect(database.run(script), script).resolves.toBeUndefined();
  expect((await database.describe()).map(({ name }) => name)).toContain('f');

  const warnings: string[] = [];
  await writeDdl(own, { warn: (warning) => void warnings.push(warning) });
  expect(warnings).toEqual([
    's.people: SQL Server takes only one row without a value in the unique key (email).',
    's.people: SQL Server takes only one row without a value in the unique key (a, b).',
  ]);
});
