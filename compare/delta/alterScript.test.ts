/*
 * Makes models from short scripts, writes the alter script that leads from one model to the other,
 * and compares its text or runs it in a database. `modelOfDdl` reads a script, `writeDdl` writes
 * the one for a new database, and `writeAlter` writes what lies between two models. Models of two
 * separate scripts are paired by their names. A copy of a model with changes is mostly compared
 * with `matching: 'id'`, so that another name is a rename and not a deletion with a creation. With
 * `applyDropStatements: false`, what would delete data becomes comments. Without a `format`, the
 * scripts are those of SQL Server.
 */
import { expect, test } from 'vitest';
import { modelOfDdl, outlineTables, writeDdl } from '../../testing/exampleDdl.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field } from '../../model/field.ts';
import { noteLostNames } from '../../formats/following/lostNames.ts';
import { renameInQueries } from '../../formats/sql/writing/renameInQueries.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listRows, omit } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { startDatabase } from '../../testing/standInDatabase.ts';
import { listChanges, writeAlter } from '../../testing/writeAlter.ts';

// Its start takes longer than a test may.
await startDatabase('mssql');

/**
 * Many tests make their second script from this one by replacing `9`, `(9)`, `note`, `id int` or
 * `CONSTRAINT`. Another wording here would change what they compare, or leave both scripts the
 * same without an error.
 */
const orders = 'CREATE TABLE s.orders (id int NOT NULL, note varchar(9), CONSTRAINT pk PRIMARY KEY (id));';
/**
 * The key refers to `s.orders`, so this text only works behind `orders`.
 */
const lines = 'CREATE TABLE s.lines (o int, CONSTRAINT fk FOREIGN KEY (o) REFERENCES s.orders (id));';

/** Without the transaction or block around the changes, and what protects a database that can't take them back. */
const writeChanges = async (...given: Parameters<typeof writeAlter>): Promise<string> =>
  (await writeAlter(...given))
    .replace(/^SELECT CAST\(.* FROM INFORMATION_SCHEMA.*;\n\n/gm, '')
    .replace(/^(?:CREATE|DROP) TABLE [^;]*unfinished_update[^;]*;\n\n/gm, '')
    .replace(
      / It fails where .*|^-- (?:All between BEGIN|This database can't take changes|If there is a table) .*\n\n/gm,
      '',
    )
    .replace(/^(?:EXECUTE IMMEDIATE \$\$\nBEGIN|BEGIN;)\n\n/m, '')
    .replace(/\n\n(?:END;\n\$\$|COMMIT);$/m, '');

/** Columns that stand keep their order. */
const outline = (model: Model) =>
  outlineTables({
    ...model,
    collections: (model.collections ?? []).map((entity) => ({
      ...entity,
      properties: (entity.properties ?? []).toSorted((left, right) =>
        String(left.name) < String(right.name) ? -1 : 1,
      ),
    })),
  });

/**
 * The answer where the models differ, but no statement follows from that. Models that don't differ
 * at all give a bare line break instead, and the tests tell the two apart.
 */
const noEffect = '-- What differs between the models changes nothing in the database.\n';

// Each row has the old script and the new one. `replace` with a text changes its first place only,
// so `orders.replace('9', '20')` makes `varchar(20)` and nothing else. The row with another key
// also makes `note` NOT NULL, since a primary key takes no column that may be empty.
test.each([
  ['a longer text', orders, orders.replace('9', '20')],
  ['a column that must be filled', orders, orders.replace('(9)', '(9) NOT NULL')],
  ['a new column', orders, orders.replace('note', 'placed date, note')],
  ['a column less', orders, orders.replace(' note varchar(9),', '')],
  ['a default', orders, orders.replace('(9)', "(9) DEFAULT 'none'")],
  ['no default', orders.replace('(9)', "(9) CONSTRAINT df DEFAULT 'none'"), orders],
  ['a new table', orders, orders + lines],
  ['a table less', orders + lines, orders],
  ['another key', orders, orders.replace('(id)', '(id, note)').replace('(9)', '(9) NOT NULL')],
  [
    'another type of a referenced key',
    orders + lines,
    (orders + lines).replace('id int', 'id bigint').replace('o int', 'o bigint'),
  ],
  ['a check', orders, orders.replace('CONSTRAINT', 'CONSTRAINT ck CHECK (id > 0), CONSTRAINT')],
  ['another index', `${orders}CREATE INDEX i ON s.orders (note);`, `${orders}CREATE INDEX i ON s.orders (note, id);`],
  ['a foreign key less', orders + lines, orders + lines.replace(/, CONSTRAINT.*(?=\);)/, '')],
  ['a new schema', orders, `${orders}CREATE TABLE crm.people (id int);`],
  [
    'a description',
    orders,
    `${orders}EXEC sp_addextendedproperty 'MS_Description', 'All', 'SCHEMA', s, 'TABLE', orders;`,
  ],
])('a database that runs the alter script has %s', async (_what, from, to) => {
  const old = await modelOfDdl(from);
  const present = await modelOfDdl(to);
  // The old script and the alter script are read as one text, so each ALTER is carried out on the
  // model that the old script has made. What comes out must be the model of the new script.
  const after = await modelOfDdl(`${await writeDdl(old)}\n${await writeAlter(old, present)}`);
  // A column that an ALTER adds stands last, while the new script may have it in the middle, such
  // as `placed` before `note`. `outline` therefore sorts the columns of both sides by name.
  expect(outline(after)).toEqual(outline(present));
});

test.each(['redshift', 'snowflake'])(
  'an alter script of %s can be imported behind the one before it',
  async (format) => {
    const old = await modelOfDdl(orders);
    // Nothing but names pairs the columns here, so `note` counts as deleted and `memo` as new. The
    // table `s.added` is there to see that a whole table arrives, too.
    const present = await modelOfDdl(`${orders.replace('note', 'placed date, memo')} CREATE TABLE s.added (id int);`);
    const scripts = [await writeDdl(old, { format }), await writeAlter(old, present, { format })];
    // Read in the dialect of the database itself, so whatever the script puts around its changes
    // mustn't keep the importer from finding them.
    const after = await modelOfDdl(scripts.join('\n'), format);
    expect(after.collections?.map(({ properties = [] }) => properties.map(({ name }) => name).toSorted())).toEqual([
      ['id', 'memo', 'placed'],
      ['id'],
    ]);
  },
);

// Each row has the old script, the new one and all the statements that are expected, in their
// order. The table gets its name first, so those for its columns already say `[orders]`. Exact
// names find each other before similar ones: `cote` keeps its column, and only then does `côté` go
// to `Côté`. In the same way `Größe` and `GROSSE` stay what they are, although both could stand
// for either.
test.each([
  [
    'the case of all names',
    'CREATE TABLE S.ORDERS (ID int NOT NULL, NAME varchar(20), OLD_NOTE varchar(9), CONSTRAINT PK PRIMARY KEY (ID)); CREATE INDEX IX ON S.ORDERS (NAME);',
    'CREATE TABLE s.orders (id int NOT NULL, name varchar(20), CONSTRAINT pk PRIMARY KEY (id)); CREATE INDEX ix ON s.orders (name);',
    [
      "EXEC sp_rename N'[S].[ORDERS]', N'orders'",
      'ALTER TABLE [S].[orders] DROP COLUMN [OLD_NOTE]',
      "EXEC sp_rename N'[S].[orders].[ID]', N'id', N'COLUMN'",
      "EXEC sp_rename N'[S].[orders].[NAME]', N'name', N'COLUMN'",
    ],
  ],
  [
    'letters that are two',
    'CREATE TABLE Straße (Größe int, GROSSE int)',
    'CREATE TABLE STRASSE (GROSSE int, Größe int)',
    ["EXEC sp_rename N'[dbo].[Straße]', N'STRASSE'"],
  ],
  [
    'accents and blanks',
    'CREATE TABLE t ([prénom ] int, cote int, côté int)',
    'CREATE TABLE t (prenom int, [Côté] int, cote int)',
    [
      "EXEC sp_rename N'[dbo].[t].[côté]', N'Côté', N'COLUMN'",
      "EXEC sp_rename N'[dbo].[t].[prénom ]', N'prenom', N'COLUMN'",
    ],
  ],
  [
    'brackets and blanks in what is checked, computed and filtered',
    'CREATE TABLE t (a int, b AS ([a]*(2)), CONSTRAINT k CHECK ([A] > 0)); CREATE INDEX i ON t (a) WHERE [A]>(1)',
    'CREATE TABLE t (a int, b AS (a * (2)), CONSTRAINT K CHECK (a>0)); CREATE INDEX I ON t (a) WHERE a > (1)',
    [],
  ],
  [
    'names that a script leaves to the database',
    `CREATE TABLE dbo.t (id int NOT NULL, b int NOT NULL CONSTRAINT DF_t_b DEFAULT ((1)),
      CONSTRAINT PK_t PRIMARY KEY CLUSTERED (id ASC) WITH (PAD_INDEX = OFF, IGNORE_DUP_KEY = OFF) ON [PRIMARY],
      CONSTRAINT UQ_t UNIQUE NONCLUSTERED (b ASC), CONSTRAINT CK_t CHECK (b > 0))`,
    'CREATE TABLE t (id int PRIMARY KEY, b int NOT NULL UNIQUE DEFAULT 1 CHECK (b > 0))',
    [],
  ],
])(
  'a table keeps its rows, keys and indexes when a script only spells otherwise: %s',
  async (_what, from, to, lines) => {
    // The whole list is compared, so a key or an index that is deleted and made again would show
    // as a line too many. The last two rows expect no statement at all.
    expect(listChanges(await writeChanges(await modelOfDdl(from), await modelOfDdl(to)))).toEqual(lines);
  },
);

test('sequences and types keep what they have when their names come in another case', async () => {
  const script =
    'CREATE SEQUENCE s.q START WITH 1; CREATE TYPE s.code FROM varchar(5)\nGO\nCREATE TABLE s.t (a s.code)';
  const old = await modelOfDdl(script);
  // `replaceAll` changes the type where it is made and where the column `a` uses it. The sequence
  // gets its capital letter only once, as nothing else names it.
  const present = await modelOfDdl(script.replace('s.q', 's.Q').replaceAll('code', 'Code'));
  // The models do differ in their spelling, so the note about that is expected, and not an empty
  // script.
  for (const format of ['mssql', 'snowflake']) expect(await writeAlter(old, present, { format })).toBe(noEffect);
});

// A row has the format of the alter script, the dialects of the old and the new script, and the
// statements. A table without a schema lands in the usual one of its dialect, such as `dbo` or
// `public`. Only where both sides name different ones does it move. Redshift copies the rows into
// a new table, and deletes the old one after that.
test.each([
  ['mssql', 'mssql', 'mysql', []],
  ['mssql', 'mysql', 'mssql', []],
  ['mssql', 'mssql', 'postgres', ['CREATE SCHEMA [public]', 'ALTER SCHEMA [public] TRANSFER [dbo].[t]']],
  ['snowflake', 'snowflake', 'mysql', []],
  ['snowflake', 'mssql', 'mysql', ['ALTER TABLE dbo.t RENAME TO t;', 'DROP SCHEMA IF EXISTS dbo RESTRICT;']],
  [
    'redshift',
    'mysql',
    'mssql',
    [
      'CREATE SCHEMA dbo;',
      'CREATE TABLE dbo.t (LIKE t INCLUDING DEFAULTS);',
      'INSERT INTO dbo.t SELECT * FROM t;',
      'DROP TABLE t;',
    ],
  ],
])('%s: a table keeps its rows when scripts of %s and %s name no schema', async (format, from, to, lines) => {
  // The models are still promises here, and are awaited in the next line.
  const [old, present] = [from, to].map((dialect) => modelOfDdl('CREATE TABLE t (id int)', dialect));
  expect(listChanges(await writeChanges(await old!, await present!, { format }))).toEqual(lines);
});

test('Snowflake tells names in quotes apart, so they get their new case', async () => {
  const old = await modelOfDdl('CREATE TABLE "Orders" ("Id" int, "NOTE" int, "my col" int)', 'snowflake');
  // With `isCaseSensitive`, `"Id"` and `id` are two names, since Snowflake reads a name without
  // quotes as capitals. `"NOTE"` and `note` are one and the same then, so no statement is expected
  // for that column.
  const quoted = { ...old, collections: old.collections!.map((entity) => ({ ...entity, isCaseSensitive: true })) };
  const present = await modelOfDdl('CREATE TABLE orders (id int, note int, "My Col" int)', 'snowflake');
  expect(listChanges(await writeChanges(quoted, present, { format: 'snowflake' }))).toEqual([
    'ALTER TABLE PUBLIC."Orders" RENAME TO PUBLIC.orders;',
    'ALTER TABLE PUBLIC.orders RENAME COLUMN "Id" TO Id;',
    'ALTER TABLE PUBLIC.orders RENAME COLUMN "my col" TO "My Col";',
  ]);
});

test('Snowflake: keys of a table in quotes are found by their columns, and its database has none', async () => {
  const script =
    'CREATE SCHEMA shop."s"; CREATE TABLE shop."s"."t" ("id" int, n int NOT NULL, CONSTRAINT pk PRIMARY KEY ("id"))';
  const old = await modelOfDdl(script, 'snowflake');
  // Only the key gets another column. `n` is NOT NULL from the start, so the change of the key
  // needs no other statement before it.
  const present = await modelOfDdl(script.replace('("id"))', '("id", n))'), 'snowflake');
  // The database is entered by a statement of its own, and the table is then named by its schema
  // alone. The schema and the table need their quotes, as they are in small letters, while `shop`
  // was written without any and must stay so.
  expect(await writeChanges(old, present, { format: 'snowflake' })).toContain(
    'USE DATABASE shop;\n\nALTER TABLE "s"."t" DROP PRIMARY KEY;',
  );
});

test('Snowflake: a new foreign key names a table as it is written there, also if that stays as it is', async () => {
  // The text ends inside the columns of `orders`, so each of the two scripts closes the bracket in
  // its own way, with or without the key.
  const script = 'CREATE TABLE "customers" ("id" int PRIMARY KEY); CREATE TABLE "orders" ("customer" int';
  const [old, present] = await Promise.all(
    [`${script})`, `${script}, CONSTRAINT "fk" FOREIGN KEY ("customer") REFERENCES "customers" ("id"))`].map(
      async (each) => {
        const model = await modelOfDdl(each, 'snowflake');
        // Marks a table as one whose names are meant letter for letter.
        const quote = <Item extends object>(item: Item): Item => ({ ...item, isCaseSensitive: true });
        return { ...model, collections: model.collections!.map(quote) };
      },
    ),
  );
  const altered = await writeChanges(old!, present!, { format: 'snowflake' });
  // `customers` is the same in both models and gets no statement, yet the key names it. Without
  // its quotes Snowflake would look for `CUSTOMERS` and find nothing.
  expect(altered).toBe(
    'ALTER TABLE PUBLIC."orders" ADD CONSTRAINT fk FOREIGN KEY ("customer") REFERENCES PUBLIC."customers" ("id");\n',
  );
});

test('an action that clashes with a key that stays is left out of an alter script as of any other', async () => {
  // A deletion in `a` reaches `c` by way of `b`. If `ca` cascaded as well, there would be two ways
  // from `a` to `c`, which SQL Server refuses.
  const write = (action: string): string => `
    CREATE TABLE a (id int PRIMARY KEY);
    CREATE TABLE b (id int PRIMARY KEY, a int, CONSTRAINT ba FOREIGN KEY (a) REFERENCES a (id) ON DELETE CASCADE);
    CREATE TABLE c (a int, b int, CONSTRAINT cb FOREIGN KEY (b) REFERENCES b (id) ON DELETE CASCADE,
      CONSTRAINT ca FOREIGN KEY (a) REFERENCES a (id)${action});`;
  const plain = await modelOfDdl(write(''));
  const clashing = await modelOfDdl(write(' ON DELETE CASCADE'));
  const other = await modelOfDdl(write(' ON UPDATE CASCADE'));
  // The key must change, since `ON UPDATE CASCADE` goes. The new one is written with `NO ACTION`,
  // and a comment beside it says what was left out.
  expect(await writeAlter(other, clashing)).toContain('([id]) ON DELETE NO ACTION /* No CASCADE');
  // What its own script makes, read again.
  const standing = await modelOfDdl(await writeDdl(clashing));
  // The database has `NO ACTION` where the model wants `CASCADE`. If that counted as a difference,
  // each further alter script would delete the key and make it again.
  expect([await writeAlter(standing, clashing), await writeAlter(clashing, standing)]).toEqual([noEffect, noEffect]);
  // The key `cb` is the same on both sides. It is `ca` that gives way, so nothing may be done to
  // the other one.
  expect(await writeAlter(plain, clashing)).not.toContain('[cb]');
});

test('a foreign key whose column stays for now makes way for one with the same action', async () => {
  // The column and its key get other names together. Since names pair them, `a` and `f` count as
  // gone, and `a2` and `g` as new.
  const write = (column: string, key: string): Promise<Model> =>
    modelOfDdl(`CREATE TABLE a (id int PRIMARY KEY);
      CREATE TABLE b (${column} int, CONSTRAINT ${key} FOREIGN KEY (${column}) REFERENCES a (id) ON DELETE CASCADE);`);
  const script = await writeAlter(await write('a', 'f'), await write('a2', 'g'), { applyDropStatements: false });
  // Deleting a key loses no rows, so this runs even where deletions are comments, and only the
  // column `a` waits. If `f` stayed beside `g`, two cascades would lead from `a` to `b`, and SQL
  // Server would refuse the second.
  expect(script.match(/^(?:-- )?ALTER.*/gm)).toEqual([
    'ALTER TABLE [dbo].[b] DROP CONSTRAINT [f];',
    'ALTER TABLE [dbo].[b] ADD [a2] INT;',
    'ALTER TABLE [dbo].[b] ADD CONSTRAINT [g] FOREIGN KEY ([a2]) REFERENCES [dbo].[a] ([id]) ON DELETE CASCADE;',
    '-- ALTER TABLE [dbo].[b] DROP COLUMN [a]',
  ]);
});

test('a view that a script would replace is the same as one that it would create', async () => {
  const script = 'CREATE TABLE t (a int); CREATE VIEW v AS SELECT a FROM t;';
  const [old, present] = [script, script.replace('CREATE VIEW', 'CREATE OR REPLACE VIEW')].map((text) =>
    modelOfDdl(text, 'snowflake'),
  );
  // `OR REPLACE` tells how a script is to run and not what the view is, so the models have to be
  // equal. Not even the note about differences without effect may appear.
  expect(await writeAlter(await old!, await present!, { format: 'snowflake' })).toBe('\n');
});

test('a second import of a script differs in nothing', async () => {
  const first = await modelOfDdl(orders + lines);
  const second = await modelOfDdl(orders + lines);
  // The two imports share no objects, so all tables, columns and keys have to find their partners
  // by name.
  expect(await writeAlter(first, second)).toBe('\n');
});

test('a key that a person made is the one that the script of its database calls clustered', async () => {
  const present = await modelOfDdl('CREATE TABLE t (id int NOT NULL PRIMARY KEY, note date);');
  const [t] = present.collections ?? [];
  // Stands for a key that was set by hand, without the options that an import notes down.
  // `slice(0, 1)` leaves only `id`, so `note` is a new column.
  const properties = t?.properties?.slice(0, 1).map((id) => ({ ...id, primaryKeyOptions: [] }));
  const old = { ...present, collections: [{ ...t!, properties }] };
  // Because of `note` the script isn't empty, so the missing word tells something about the key:
  // it is neither deleted nor made again.
  expect(await writeAlter(old, present)).not.toContain('CONSTRAINT');
});

test('a column that begins to count is told, although each number is the one that new ones are offered', async () => {
  const old = await modelOfDdl('CREATE TABLE t (a int)');
  const present = await modelOfDdl('CREATE TABLE t (a int IDENTITY)');
  // `IDENTITY` alone means `(1, 1)`, which is also what a person is offered for a new column. SQL
  // Server can't give it to a column that exists, so the script only tells of it.
  expect(await writeAlter(old, present)).toContain('-- dbo.t: [a] INT IDENTITY(1, 1)');
});

test('a check without a name and without columns is found, too', async () => {
  // Without a name in the script, the server makes one up. The alter script can only find such a
  // check by the columns that its definition mentions, and `1 = 1` mentions none.
  const old = await modelOfDdl('CREATE TABLE s.t (a int, CHECK (1 = 1))');
  const script = await writeAlter(old, await modelOfDdl('CREATE TABLE s.t (a int)'));
  // Asks for a check in whose definition no column of the table occurs. Without this, a search by
  // columns would have nothing to go by.
  expect(script).toContain('AND NOT EXISTS (SELECT * FROM sys.columns c WHERE');
});

test('a key waits with its column, which Redshift can not add where it is to count', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (b int)');
  // The new column is a counter, and the key is on that column alone.
  const present = await modelOfDdl('CREATE TABLE s.t (b int, a int IDENTITY NOT NULL, CONSTRAINT p PRIMARY KEY (a))');
  const script = await writeAlter(old, present, { format: 'redshift' });
  // Both lines are comments. If the key were a statement, it would name a column that isn't there
  // yet, and the script would fail.
  expect(script.match(/^.*(?:IDENTITY|PRIMARY KEY \().*/gm)).toEqual([
    '-- s.t: a INT IDENTITY(1, 1) NOT NULL',
    '-- ALTER TABLE s.t ADD CONSTRAINT p PRIMARY KEY (a);',
  ]);
});

test('a column that counts keeps its numbers, since the server refuses a default for it', async () => {
  const old = await modelOfDdl('CREATE TABLE t (a int IDENTITY, b int)');
  // Both columns are to have the same default. They differ only in what the old model says: there
  // `a` is an IDENTITY, and `b` is a plain number.
  const present = await modelOfDdl('CREATE TABLE t (a int DEFAULT NEXT VALUE FOR s, b int DEFAULT NEXT VALUE FOR s)');
  const script = await writeAlter(old, present);
  expect(script).toContain('-- dbo.t: [a] INT DEFAULT NEXT VALUE FOR s');
  // SQL Server allows no default on an IDENTITY column, so `b` is the only one that gets it.
  expect(script.match(/ADD DEFAULT .*/g)).toEqual(['ADD DEFAULT NEXT VALUE FOR s FOR [b]']);
});

test('a check whose name the server has made up is found by its columns, with those on the same ones', async () => {
  // Both checks mention exactly `a` and `b`, and only the first contains the number that changes.
  // The column `from` is in neither, and its name is a word of SQL.
  const write = (least: number): string =>
    `CREATE TABLE t ([from] int, a int, b int, CHECK (a BETWEEN ${least} AND b), CHECK (b < a * 9));`;
  const script = await writeAlter(await modelOfDdl(write(0)), await modelOfDdl(write(1)));
  // The sum adds 1 for `a` and for `b` if the definition mentions them, and takes 1 away for any
  // other column. So 2 means these two and no more: a check on `a`, `b` and `from` would give 1.
  // Both checks fit, and both are deleted. That is why the second is created again as well,
  // although it hasn't changed.
  expect(script.slice(script.lastIndexOf('SET @'), script.indexOf('COMMIT;'))).toBe(`\
SET @statement = N'';
SELECT @statement += N'ALTER TABLE [dbo].[t] DROP CONSTRAINT ' + QUOTENAME(k.name) + N';'
FROM sys.check_constraints k WHERE k.parent_object_id = OBJECT_ID(N'[dbo].[t]') AND k.is_system_named = 1
AND 2 = (SELECT SUM(IIF(c.name IN (N'a', N'b'), 1, -1)) FROM sys.columns c WHERE c.object_id = k.parent_object_id AND CHARINDEX(QUOTENAME(c.name), k.definition) > 0);
EXEC(@statement);
EXEC(N'ALTER TABLE [dbo].[t] ADD CHECK (a BETWEEN 1 AND b)');
EXEC(N'ALTER TABLE [dbo].[t] ADD CHECK (b < a * 9)');
`);
});

test.each([
  ['mssql', "c.constraint_object_id = k.object_id) ORDER BY IIF(k.name = N'fk_t_id_to_u_a', 0, 1));"],
  ['snowflake', 'DROP FOREIGN KEY (a);'],
])('%s: a foreign key that its script gave no name is found by its columns', async (format, statement) => {
  const write = (reference: string): string =>
    `CREATE TABLE t (id int PRIMARY KEY); CREATE TABLE u (a int ${reference});`;
  const old = await modelOfDdl(write('REFERENCES t (id)'));
  const present = await modelOfDdl(write(''));
  // In SQL Server the key is looked up by its columns, and one with the name that a script would
  // have given comes first in the order. Snowflake can delete a key by its columns directly, so it
  // needs no search.
  expect(await writeAlter(old, present, { format })).toContain(statement);
});

test('a text gets longer under its index and its unique key', async () => {
  const write = (length: number): string =>
    `CREATE TABLE t (a varchar(${length}) CONSTRAINT u UNIQUE, b int); CREATE INDEX i ON t (a);`;
  const script = await writeAlter(await modelOfDdl(write(9)), await modelOfDdl(write(20)));
  // SQL Server lets a VARCHAR grow while an index and a unique key are on it.
  expect(script).toContain('ALTER COLUMN [a] VARCHAR(20)');
  // Taking the index and the key away would lose nothing, but cost the time to build both again.
  expect(script).not.toMatch(/DROP|CREATE/);
});

test('Synapse has words of its own for a new name', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (a int)');
  // The id stays, and both places that hold the name get the new one. Paired by id, this is the
  // same table under another name.
  const present = { ...old, collections: old.collections?.map((t) => ({ ...t, collectionName: 'u', code: 'u' })) };
  const script = await writeAlter(old, present, { format: 'synapse', matching: 'id' });
  // `RENAME OBJECT` is the statement of Synapse, where SQL Server itself would call `sp_rename`.
  expect(script).toContain('RENAME OBJECT [s].[t] TO [u]');
  // It can't skip a batch, so the check ends the one with all changes.
  expect(script.split(/^GO$/m).filter((batch) => batch.includes('RAISERROR') || batch.includes('RENAME'))).toHaveLength(
    1,
  );
});

test('a computed column has no type of its own to alter', async () => {
  const present = await modelOfDdl('CREATE TABLE t (a int, b AS (a * 2));');
  const [t] = present.collections ?? [];
  // Only the old model gives `b` a precision and a scale. Everything else about the table is
  // equal, so any ALTER TABLE would come from these.
  const properties = t?.properties?.map((field) =>
    field.name === 'b' ? { ...field, precision: 10, scale: 2 } : field,
  );
  const old = { ...present, collections: [{ ...t!, properties }] };
  // The server derives the type of `b` from `a * 2`, and no statement can set it.
  expect(await writeAlter(old, present)).not.toContain('ALTER TABLE');
});

/**
 * The model that the tests about renames start from. The helpers below return changed copies, so
 * it can be used again as it is.
 */
const given = await modelOfDdl(`${orders}${lines}CREATE TABLE crm.people (id int);`);
/**
 * A table refers to its schema by id, so moving it means that one id is put in the place of the
 * other.
 */
const [sales, crm] = ['s', 'crm'].map((wanted) => given.buckets?.find(({ name }) => name === wanted)?.id);
/**
 * Works on the text of the model, one pair after the other, so a later pair sees what the earlier
 * ones have left. Two names can be exchanged by way of `"#"` for that reason. The quotes belong to
 * the pattern, so only whole texts are hit, and `(?!:)` spares `"id"` where it is a key of JSON
 * and not a name.
 */
const rewrite = (...pairs: readonly (readonly [string | RegExp, string])[]): Model =>
  JSON.parse(pairs.reduce((text, [from, to]) => text.replaceAll(from, to), JSON.stringify(given))) as Model;
/**
 * The relationships go as well, or the foreign key of `lines` would point from a table that isn't
 * there.
 */
const without = (name: string): Model => ({
  ...given,
  relationships: [],
  collections: (given.collections ?? []).filter(({ collectionName }) => collectionName !== name),
});
/**
 * Only the schema `s` gets the changes, and the others stay the same objects.
 */
const withSales = (changes: object): Model => ({
  ...given,
  buckets: (given.buckets ?? []).map((bucket) => (bucket.id === sales ? { ...bucket, ...changes } : bucket)),
});

// The order matters in most rows. `note` becomes `memo` before `id` may be called `note`. Where
// two names are exchanged, one waits as `renamed_1`, since both can't have the same name even for
// a moment. The check for empty values comes before the renames, and so speaks of `s.orders.note`,
// the name under which a person can still fill the column.
test.each([
  ['another name of a table', rewrite(['"orders"', '"purchases"']), 'ALTER TABLE s.orders RENAME TO s.purchases;'],
  [
    'other names of a table and of a column that needs values, which a person fills under the old ones',
    rewrite(['"orders"', '"purchases"'], ['"note"', '"memo"'], ['"length":9', '"length":9,"required":true']),
    `SELECT CAST(CASE WHEN COUNT(*) > 0 THEN 'Rows need a value in these columns, or the database refuses this script. Fill the columns first: s.orders.note' ELSE '0' END AS INT) FROM s.orders WHERE note IS NULL;
ALTER TABLE s.orders RENAME TO s.purchases;
ALTER TABLE s.purchases RENAME COLUMN note TO memo;
ALTER TABLE s.purchases ALTER COLUMN memo SET NOT NULL;`,
  ],
  [
    'names of columns that are handed on',
    rewrite(['"note"', '"memo"'], [/"id"(?!:)/g, '"note"']),
    `ALTER TABLE s.orders RENAME COLUMN note TO memo;
ALTER TABLE s.orders RENAME COLUMN id TO note;
ALTER TABLE crm.people RENAME COLUMN id TO note;`,
  ],
  [
    'names that columns and tables exchange',
    rewrite(
      ['"orders"', '"#"'],
      ['"lines"', '"orders"'],
      ['"#"', '"lines"'],
      ['"note"', '"#"'],
      [/"id"(?!:)/g, '"note"'],
      ['"#"', '"id"'],
    ),
    `ALTER TABLE s.orders RENAME TO s.renamed_1;
ALTER TABLE s.lines RENAME TO s.orders;
ALTER TABLE s.renamed_1 RENAME TO s.lines;
ALTER TABLE s.lines RENAME COLUMN id TO renamed_1;
ALTER TABLE s.lines RENAME COLUMN note TO id;
ALTER TABLE s.lines RENAME COLUMN renamed_1 TO note;
ALTER TABLE crm.people RENAME COLUMN id TO note;`,
  ],
  [
    'names that differ in their case',
    rewrite(['"orders"', '"Orders"'], ['"note"', '"Note"'], ['"s"', '"S"']),
    noEffect.trim(),
  ],
  ['another name of a schema', withSales({ name: 'shop', code: '' }), 'ALTER SCHEMA s RENAME TO shop;'],
  [
    'another schema of tables',
    rewrite([`"bucketId":"${sales}"`, `"bucketId":"${crm}"`]),
    `ALTER TABLE s.orders RENAME TO crm.orders;
ALTER TABLE s.lines RENAME TO crm.lines;`,
  ],
  [
    'a table less',
    without('lines'),
    `-- Statements that would delete data are comments at the end. Once this script has run, run them, too, from the first to the last. The option "Delete tables, columns and schemas" writes both as one script, which begins with the old model again, and fails where this one has run.
-- EXECUTE IMMEDIATE $$
-- BEGIN
-- ALTER TABLE s.lines DROP CONSTRAINT fk;
-- DROP TABLE IF EXISTS s.lines;
-- END;
-- $$;`,
  ],
  [
    'a schema that is deactivated',
    withSales({ isActivated: false }),
    `-- ALTER TABLE s.lines DROP CONSTRAINT fk;
-- DROP TABLE IF EXISTS s.orders;
-- DROP TABLE IF EXISTS s.lines;
-- ALTER TABLE s.lines ADD CONSTRAINT fk FOREIGN KEY (o) REFERENCES s.orders (id);`,
  ],
])('rows survive %s', async (_what, present, script) => {
  // The ids are what tells a rename from a deletion here. By names, `orders` would be gone and
  // `purchases` would be an empty new table.
  const written = await writeChanges(given, present, {
    format: 'snowflake',
    applyDropStatements: false,
    matching: 'id',
  });
  // Blank lines between the statements don't count, which keeps the rows above short.
  expect(written.replaceAll('\n\n', '\n').trim()).toBe(script);
});

test('a table moves to a new schema with its indexes', async () => {
  const old = await modelOfDdl(`${orders}CREATE INDEX i ON s.orders (note);`);
  // A second schema beside the first, with an id of its own for the tables to refer to.
  const crm = { ...old.buckets?.[0], id: 'new', name: 'crm', code: 'crm' };
  const collections = (old.collections ?? []).map((entity) => ({ ...entity, bucketId: crm.id }));
  const script = await writeAlter(
    old,
    { ...old, buckets: [...(old.buckets ?? []), crm], collections },
    { matching: 'id' },
  );
  // `TRANSFER` takes the indexes of a table along, so the script has no reason to mention them.
  expect(script).not.toMatch(/INDEX/);
  const after = await modelOfDdl(`${await writeDdl(old)}\n${script}`);
  // In these scripts `s.` occurs only as the prefix of the schema. Replaced, they are the script
  // of a database that had its table in `crm` from the start.
  expect(outline(after)).toEqual(
    outline(await modelOfDdl(`${orders}CREATE INDEX i ON s.orders (note);`.replaceAll('s.', 'crm.'))),
  );
});

test.each([
  ['its columns come from', {}],
  ['nothing but the query tells of', { viewOn: undefined, properties: [] }],
])('a query that a person wrote is told which names are gone from a table that %s', async (_what, changes) => {
  const model = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.notes AS SELECT note FROM s.orders`);
  // In the second row the view has neither `viewOn` nor columns, so only the text of its query can
  // tell what it reads.
  const old = { ...model, views: model.views!.map((view) => ({ ...view, ...changes })) };
  // The patterns include the quotes of JSON. They hit the names of the table and the column, but
  // not `SELECT note FROM s.orders`, where the same words stand inside a longer text. So the query
  // still has the old names.
  const present = JSON.parse(JSON.stringify(old).replaceAll('"orders"', '"purchases"').replaceAll('"note"', '"memo"'));
  expect(await writeAlter(old, present, { matching: 'id' })).toContain('names that are gone: s.orders, note\n');
});

test('a renamed column is no name that is gone where the query has the same one of another table', async () => {
  // Both tables have a column `note`, and the query shows each. `kind` belongs to `clients` and
  // occurs only in the condition.
  const old = await modelOfDdl(`${orders} CREATE TABLE s.clients (id int, note varchar(9), kind int);
    GO
    CREATE VIEW s.notes AS SELECT o.note, c.note AS remark FROM s.orders o JOIN s.clients c ON c.id = o.id WHERE c.kind > 1`);
  const [table, clients] = old.collections!;
  const renamed = JSON.parse(JSON.stringify(table).replaceAll('"note"', '"memo"'));
  // `renameInQueries` compares the model with the old one and brings the new names into the
  // queries first, so the alter script sees a query that has followed.
  const write = (collections: Model['collections']) =>
    writeAlter(old, renameInQueries({ ...old, collections }, old), { matching: 'id' });
  // `o.note` follows its column, while `c.note` belongs to the other table and has to stay.
  expect(await write([renamed, clients!])).toMatch(/^AS SELECT o.memo, c.note AS remark/m);

  // What only a condition needs is gone all the same, whatever other tables have.
  const [id, note, kind] = clients!.properties!;
  // `orders` gets a column `kind` under an id of its own, while `clients` loses the one it had.
  const withKind = { ...table!, properties: [...table!.properties!, { ...kind!, id: 'kind' }] };
  // The query asks for `c.kind`. That another table now has a column of this name must not hide
  // the loss.
  expect(await write([withKind, { ...clients!, properties: [id!, note!] }])).toContain('names that are gone: kind\n');
});

test('a query that names no schema misses a table that leaves the one of its view', async () => {
  // `orders` without a schema is looked up in the schema of the view, which is `s`.
  const old = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.notes AS SELECT note FROM orders`);
  const buckets = [...old.buckets!, { id: 'crm', name: 'crm' }];
  // All tables go to `crm`, but the view stays behind in `s`.
  const collections = old.collections!.map((entity) => ({ ...entity, bucketId: 'crm' }));
  const script = await writeAlter(old, { ...old, buckets, collections }, { matching: 'id' });
  // The name is told with its schema, although the query has none. After the move `orders` still
  // exists, only not where the view looks for it.
  expect(script).toContain('names that are gone: s.orders\n');
});

test('a view whose query has names that are gone stays, and its statements are comments below the reason', async () => {
  const old = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.notes AS SELECT note FROM s.orders`);
  // The table and the view both get new names, and the text of the query keeps the old one of the
  // table.
  const present = JSON.parse(
    JSON.stringify(old).replaceAll('"orders"', '"purchases"').replaceAll('"notes"', '"remarks"'),
  );
  const script = await writeChanges(old, present, { matching: 'id' });
  // The view would have to be deleted under its old name and created under the new one, but the
  // second statement would fail for want of `s.orders`. So both are comments, below the line that
  // gives the reason, and the view in the database remains.
  expect(script.split('\n').filter((line) => /VIEW|SELECT|gone/.test(line))).toEqual([
    '-- The query of the view s.remarks still has names that are gone: s.orders',
    '-- DROP VIEW IF EXISTS [s].[notes];',
    "-- EXEC(N'CREATE VIEW [s].[remarks]",
    "-- AS SELECT note FROM s.orders');",
  ]);
});

test('an update joins the tables of a view without a query as a script for a new database does', async () => {
  // The query lists `animals` and `vaccines` without a condition. Only the third table knows which
  // belong together, by its two foreign keys.
  const read = await modelOfDdl(`CREATE TABLE animals (id int PRIMARY KEY, name int);
    CREATE TABLE vaccines (id int PRIMARY KEY, vaccine int, dose int);
    CREATE TABLE vaccinations (animal int NOT NULL REFERENCES animals, vaccine int REFERENCES vaccines);
    GO
    CREATE VIEW v AS SELECT name, vaccine, dose FROM animals, vaccines`);
  // Without `selectStatement`, a script has to make the query from the columns and the
  // relationships.
  const views = read.views!.map((view) => omit(view, ['selectStatement']));
  // The old view has two of the three columns, so there is a difference for which the view must be
  // written again.
  const old = { ...read, views: views.map((view) => ({ ...view, properties: view.properties!.slice(0, 2) })) };
  const script = await writeChanges(old, { ...read, views }, { matching: 'id' });
  // `vaccinations` is in the join although the view shows none of its columns. Without it, nothing
  // would connect the two others.
  expect(script).toMatch(/^FROM .*vaccinations.*\nINNER JOIN .*animals.*\nINNER JOIN .*vaccines/m);
});

test('a view whose query the model has left behind keeps that in the database', async () => {
  const old = await modelOfDdl('CREATE TABLE t (a int, b int); CREATE VIEW v AS SELECT a FROM t WHERE b > 1');
  // The model has no query here, and the mark says that there was one. A query made from the
  // columns would read `a` for all rows and drop the condition `b > 1` without a word.
  const views = old.views!.map((view) => ({
    ...omit(view, ['selectStatement']),
    quorvelanMeta: { hasLostQuery: true },
  }));
  const write = (from: Model) => writeAlter(from, { ...old, views }, { matching: 'id' });
  expect(listChanges(await write(old))).toEqual([]);
  // A comment says that the view stays, so a person can tell this from a difference that was
  // overlooked.
  expect(await write(old)).toContain('The database keeps the view dbo.v as it is');
  // That one is made of its columns, too.
  const others = views.map((view) => ({ ...view, properties: [{ ...view.properties![0]!, name: 'c', code: 'c' }] }));
  // Here the old model carries the mark as well, and its view shows another column. What the
  // database has is then made from columns already, so no condition can be lost, and the view may
  // change.
  expect(await write({ ...old, views: others })).toContain('ALTER VIEW [dbo].[v]');
});

test('a view stays as it is where the model has neither its query nor a relationship that joins its tables', async () => {
  // No foreign key connects `a` and `b`. The condition `x = z` stands in the query and nowhere
  // else.
  const old = await modelOfDdl(`CREATE TABLE a (x int); CREATE TABLE b (z int);
    GO
    CREATE VIEW v AS SELECT x, z FROM a JOIN b ON x = z`);
  // With the query, the only hint goes how the two tables belong together. A join without a
  // condition would pair each row with every other.
  const present = { ...old, views: old.views!.map((view) => omit(view, ['selectStatement'])) };
  const lines = (await writeChanges(old, present, { matching: 'id' })).split('\n');
  // Exactly one line gives the reason, and it names the table that can't be joined.
  expect(lines.filter((line) => line.includes('relationship that joins b'))).toHaveLength(1);
  // Lines about the view are allowed as long as they are comments.
  expect(lines.filter((line) => /VIEW/.test(line) && !line.startsWith('--'))).toEqual([]);
});

test('a database that takes nothing back tells a run that has ended halfway from the next one', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (a int, b int, c int)');
  const [entity] = old.collections!;
  const [a, b] = entity!.properties!;
  // `a` is to be called `b`, the old `b` becomes `d`, and `c` is gone. The name `b` therefore has
  // to be free before `a` can take it.
  const present = {
    ...old,
    collections: [
      {
        ...entity!,
        properties: [
          { ...a!, name: 'b', code: 'b' },
          { ...b!, name: 'd', code: 'd' },
        ],
      },
    ],
  };
  // Two guards stand before the changes. The first looks for the column `A`, which exists only as
  // long as the script hasn't run to its end. If it is missing, CASE gives a sentence, which CAST
  // can't turn into a number, so the script stops with that sentence in the error. The second is
  // the table `unfinished_update`: it is created before the first change and deleted after the
  // last, so after a run that broke off, the next one fails at its creation.
  expect(await writeAlter(old, present, { format: 'snowflake', matching: 'id' }))
    .toBe(`-- This script deletes data. Look for DROP, and for types that hold less, before you run it. It fails where the script without deletions has run. Run the comments of that one instead.

-- This database can't take changes back. If a statement fails, the script ends there. Mend what the error names, delete the statements before that one, and run the rest.

EXECUTE IMMEDIATE $$
BEGIN

SELECT CAST(CASE WHEN COUNT(*) = 0 THEN 'Nothing has been changed. This script has run here before, maybe not to its end, or it is for another database, which has s.t.a' ELSE '0' END AS INT) FROM INFORMATION_SCHEMA.COLUMNS WHERE TABLE_SCHEMA = 'S' AND TABLE_NAME = 'T' AND COLUMN_NAME = 'A';

-- If there is a table s.unfinished_update already, an earlier run has ended halfway. Delete the statements that it has done, and run the rest.

CREATE TABLE s.unfinished_update (
	run INT
);

ALTER TABLE s.t RENAME COLUMN b TO d;

ALTER TABLE s.t RENAME COLUMN a TO b;

ALTER TABLE s.t DROP COLUMN c;

DROP TABLE IF EXISTS s.unfinished_update;

END;
$$;
`);
});

test('a schema gives its name to a new one first', async () => {
  // The schema that was `s` is called `shop`, and another one with a new id takes over its old
  // name.
  const buckets = [...(withSales({ name: 'shop', code: '' }).buckets ?? []), { id: 'new', name: 's' }];
  const script = await writeChanges(given, { ...given, buckets }, { format: 'snowflake', matching: 'id' });
  // The rename has to be first: as long as the old schema is still called `s`, `CREATE SCHEMA s`
  // would fail.
  expect(script).toBe('ALTER SCHEMA s RENAME TO shop;\n\nCREATE SCHEMA s;\n');
});

test('where a view holds the columns that it reads, it is away while one of them changes', async () => {
  const old = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.notes AS SELECT note FROM s.orders`);
  const present = JSON.parse(JSON.stringify(old).replace('"length":9', '"length":20'));
  // Redshift refuses another type for a column that a view reads, so the view goes before the
  // change and comes back after it. The whole script is compared, which also shows that no
  // transaction is around it: Redshift can't change the length of a VARCHAR inside one. The first
  // line warns of what a new view doesn't bring back.
  expect(await writeAlter(old, present, { format: 'redshift', matching: 'id' }))
    .toBe(`-- Views that are created again lose all that was set on them, such as rights that were granted or denied, triggers and row access policies: s.notes

DROP VIEW IF EXISTS s.notes;

ALTER TABLE s.orders ALTER COLUMN note TYPE VARCHAR(20);

CREATE VIEW s.notes
AS SELECT note FROM s.orders;
`);
});

test('a view that has to go, and whose query has names that are gone, waits for a person', async () => {
  const old = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.notes AS SELECT note FROM s.orders`);
  const [entity] = old.collections ?? [];
  // `note` is gone from the table, but the query of the view still selects it.
  const collections = [{ ...entity!, properties: (entity?.properties ?? []).filter(({ name }) => name !== 'note') }];
  // The view must go, or Redshift would refuse to delete the column. Creating it again would fail,
  // as `note` no longer exists. So the deletion runs, and the creation is left as a comment with
  // the reason and the name that is missing.
  expect(await writeChanges(old, { ...old, collections }, { format: 'redshift', matching: 'id' }))
    .toBe(`-- This script deletes data. Look for DROP, and for types that hold less, before you run it.

-- Views that are created again lose all that was set on them, such as rights that were granted or denied, triggers and row access policies: s.notes

DROP VIEW IF EXISTS s.notes;

ALTER TABLE s.orders DROP COLUMN note;

-- The view s.notes has to be deleted, since the database refuses changes below it. Its query still has names that are gone: note. Change the query, and create the view again:
-- CREATE VIEW s.notes
-- AS SELECT note FROM s.orders;
`);
});

test.each([
  ['its order', 'SELECT id FROM s.orders ORDER BY note', 'CREATE TABLE s.orders (id int);', 'note'],
  [
    'a join',
    'SELECT o.id FROM s.orders o JOIN s.clients c ON c.id = o.id',
    'CREATE TABLE s.orders (id int);',
    's.clients',
  ],
])(
  'a view whose select list has followed a deletion still needs what is gone for %s',
  async (_what, query, to, names) => {
    const from = 'CREATE TABLE s.orders (id int, note varchar(9)); CREATE TABLE s.clients (id int);';
    // The old view selects `note`, too. The pattern has no `g`, so only the first `id ` becomes
    // `id, note `, which is the one in the select list, and the `id` in the join stays alone.
    const [old, present] = await Promise.all([
      modelOfDdl(`${from}\nGO\nCREATE VIEW s.notes AS ${query.replace(/id /, 'id, note ')}`),
      modelOfDdl(`${to}\nGO\nCREATE VIEW s.notes AS ${query}`),
    ]);
    const script = await writeAlter(old, present, { format: 'snowflake' });
    // The new select list no longer names `note`, so the names have to be found in the rest of the
    // query, behind ORDER BY or JOIN.
    expect(script).toContain(`names that are gone: ${names}`);
    // Neither statement may begin a line. As comments they begin with two hyphens, which this
    // pattern doesn't match.
    expect(script).not.toMatch(/^(?:DROP|CREATE) VIEW/m);
  },
);

/**
 * A description is no part of the query, so the view can keep its place and its rights.
 */
const noted = { description: 'Paid' };

// Each row has the format, what changes in the view, and the lines about it that aren't comments.
// Redshift replaces a view only if its columns keep their names and types. `id + 1` in place of
// `id` may have another type, so in the last row the view is deleted and created, while another
// condition in WHERE is no obstacle.
test.each([
  ['mssql', { selectStatement: 'SELECT id FROM s.orders WHERE id > 9' }, ['ALTER VIEW [s].[v]']],
  ['mssql', noted, Array(2).fill(expect.stringContaining("extendedproperty N'MS_Description', N'Paid'"))],
  ['snowflake', noted, ["ALTER VIEW s.v SET COMMENT = 'Paid';"]],
  ['snowflake', { selectStatement: 'SELECT id FROM s.orders WHERE id > 9' }, ['CREATE OR REPLACE VIEW s.v']],
  ['redshift', noted, ["COMMENT ON VIEW s.v IS 'Paid';"]],
  ['redshift', { selectStatement: 'SELECT id FROM s.orders WHERE id > 9' }, ['CREATE OR REPLACE VIEW s.v']],
  [
    'redshift',
    { selectStatement: 'SELECT id + 1 AS id FROM s.orders' },
    ['DROP VIEW IF EXISTS s.v;', 'CREATE VIEW s.v'],
  ],
])('%s: a view with %j changes where it stands, if the database can do that', async (format, change, expected) => {
  const old = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.v AS SELECT id FROM s.orders`);
  const present = { ...old, views: old.views!.map((view) => ({ ...view, ...change })) };
  const script = await writeAlter(old, present, { format });
  // Takes the lines that contain `v` as a word of its own and don't begin with a hyphen.
  expect(script.split('\n').filter((line) => /^[^-].*\bv\b/.test(line))).toEqual(expected);
});

test('the comment that would change a view looks for it in the schema that has another name by then', async () => {
  const old = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.notes AS SELECT note FROM s.orders`);
  // The schema is called `shop` now, but the query of the view still says `s.orders`.
  const present = { ...old, buckets: (old.buckets ?? []).map((bucket) => ({ ...bucket, name: 'shop', code: 'shop' })) };
  // The query needs a name that is gone, so changing the view is left to a person. The rename of
  // the schema has run by the time somebody does that, and `[s].[notes]` would no longer be found.
  expect(await writeAlter(old, present, { matching: 'id' })).toContain('-- ALTER VIEW [shop].[notes]');
});

test('a table that is only deactivated, with the view that reads it, gives a script of simple comments', async () => {
  const old = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.notes AS SELECT note FROM s.orders`);
  // The table stays in the model and is only switched off, while the view goes on reading it.
  const collections = (old.collections ?? []).map((entity) => ({ ...entity, isActivated: false }));
  const script = await writeAlter(old, { ...old, collections }, { matching: 'id', applyDropStatements: false });
  // Each line has to begin with `-- ` and something other than a hyphen. That rules out a comment
  // within a comment, such as `-- -- DROP`, which would still be one after a person has removed
  // the first hyphens.
  expect(script.split('\n').filter((line) => line && !/^-- [^-]/.test(line))).toEqual([]);
});

test('a view comes with the first column of its table, which no database has without one', async () => {
  const present = await modelOfDdl(orders);
  const [table] = present.collections!;
  const views = [
    {
      id: 'v',
      name: 'v',
      bucketId: table!.bucketId,
      viewOn: table!.id,
      properties: [{ id: 'c', name: 'c', type: 'string' }],
    },
  ];
  // The old model already has the view, but its table has no column. No database can have been in
  // that state, so the view can't be in it either.
  const old = { ...present, views, collections: [{ ...table!, properties: [], primaryKey: [] }] };
  // The view is created and not altered, although both models have it.
  expect(await writeAlter(old, { ...present, views }, { matching: 'id' })).toContain('CREATE VIEW [s].[v]');
});

test('a view whose query and tables are the same stays, whatever else the model says of it', async () => {
  const old = await modelOfDdl(`${orders}\nGO\nCREATE VIEW s.notes AS SELECT note FROM s.orders`);
  // The columns, the table that it is said to be on and the remarks all differ. `selectStatement`
  // is the same, and that is what the database has of the view.
  const views = old.views?.map((view) => ({ ...view, viewOn: '', properties: [], comments: 'Seldom used' }));
  // In Redshift a needless change could cost the view its rights, since some changes there mean
  // that it is deleted and created again.
  expect(await writeAlter(old, { ...old, views }, { format: 'redshift', matching: 'id' })).toBe(noEffect);
});

test('a column that is deactivated gives its name to another, and stays under its new one', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (a int, b int)');
  const [entity] = old.collections ?? [];
  const [a, b] = entity?.properties ?? [];
  // `a` is switched off under the new name `c`, and `b` takes the name that has become free.
  const properties = [
    { ...a!, name: 'c', code: 'c', isActivated: false },
    { ...b!, name: 'a', code: 'a' },
  ];
  const present = { ...old, collections: [{ ...entity!, properties }] };
  // The first rename has to run although its column is switched off, or `b` couldn't be called
  // `a`. The deletion stays a comment even though deletions aren't turned off here, and it says
  // `c`, the name that the column has by then. With `a` it would delete the wrong one.
  expect(await writeChanges(old, present, { format: 'snowflake', matching: 'id' }))
    .toBe(`ALTER TABLE s.t RENAME COLUMN a TO c;

ALTER TABLE s.t RENAME COLUMN b TO a;

-- ALTER TABLE s.t DROP COLUMN c;
`);
});

test('a new type of rows has its columns, in the types that the model has already', async () => {
  const [types, table] = ['CREATE TYPE s.code FROM int\nGO\n', 'CREATE TABLE s.t (a s.code)'];
  const old = await modelOfDdl(types + table);
  // The type of rows uses `s.code`, which both models already have, and nothing else differs.
  const present = await modelOfDdl(`${types}CREATE TYPE s.pairs AS TABLE (a s.code NOT NULL, b int)\nGO\n${table}`);
  // In the new type, `s.code` comes out as the INT that it stands for, and NOT NULL stays.
  expect(await writeAlter(old, present)).toContain(
    'CREATE TYPE [s].[pairs] AS TABLE (\n\t[a] INT NOT NULL,\n\t[b] INT\n)',
  );
});

test('a table comes and goes without touching the type that another one has under the same name', async () => {
  const model = await modelOfDdl('CREATE TABLE s.a (c int); CREATE TABLE s.b (c int); CREATE TABLE s.d (c int);');
  // Gives each table a block of types of its own, each with a type named `code`. `map` hands over
  // the place as `length`, so these are CHAR(1), CHAR(2) and CHAR(3), and a mix-up would show in
  // the number.
  const collections = model.collections!.map((entity, length): Entity => {
    const [block, id] = [`types of ${entity.id}`, `code of ${entity.id}`];
    const type = { id, name: 'code', type: 'string', childType: 'char', length: length + 1 };
    // The path goes by ids, from the table over its block to the type. The name alone couldn't
    // tell the three types apart.
    const pointing = { type: 'reference', refType: 'internal', ref: id, refIdPath: [entity.id, block, id] } as const;
    const properties = entity.properties!.map((field) => ({ id: field.id, name: 'c', ...pointing }));
    return { ...entity, properties, definitions: { id: block, properties: [type] } };
  });
  const two = { ...model, collections: collections.slice(0, 2) };
  const three = { ...model, collections };
  const added = await writeAlter(two, three, { matching: 'id' });
  // The third table has to get the type of its own block, with the length 3.
  expect(added).toContain('CREATE TABLE [s].[d] (\n\t[c] CHAR(3)\n)');
  // Read in both directions. A `CREATE TYPE` or `DROP TYPE` would concern a name that the two
  // remaining tables have as well.
  expect(added + (await writeAlter(three, two, { matching: 'id' }))).not.toContain(' TYPE ');
});

test('a type gives its name to another, and one whose column is to go waits for that', async () => {
  const old = await modelOfDdl(`CREATE TYPE s.money FROM decimal(9,2)
GO
CREATE TYPE s.code FROM varchar(5)
GO
CREATE TABLE s.t (a s.money, b s.code)`);
  const [, code] = old.definitions?.properties ?? [];
  // Without its first column `a`, the table no longer uses `s.money`.
  const collections = old.collections?.map((entity) => ({ ...entity, properties: entity.properties!.slice(1) }));
  const withTypes = (properties: readonly Definition[]): Model => ({
    ...old,
    collections,
    definitions: { ...old.definitions!, properties },
  });
  const database = await startDatabase('mssql');
  // In the first model `code` takes the name `money`, which the old type has to give up. In the
  // second the old type is simply gone.
  for (const present of [withTypes([{ ...code!, name: 'money', code: 'money' }]), withTypes([code!])]) {
    // Without deletions the column `a` stays, and with it the type `s.money`, which no database
    // lets go while a column has it. The script must still run to its end.
    for (const applyDropStatements of [false, true]) {
      await database.run(await writeDdl(old));
      await database.run(await writeAlter(old, present, { matching: 'id', applyDropStatements }));
      const wanted = present.definitions?.properties?.[0]?.name;
      // Only with deletions does the database reach the state of the new model: the column `b`
      // alone, with its type under the name it has there.
      if (applyDropStatements)
        expect(await database.describe()).toEqual([{ name: 's.t', definition: `b s.${wanted}` }]);
      // The next round creates the same table and types again, and would fail if they were still
      // there.
      await database.clear();
    }
  }
});

// True where the new type can hold each value of the old one. The longest INT has eleven
// characters with its sign, so VARCHAR(12) is enough. DECIMAL(9,2) has seven digits before the
// point and DECIMAL(9,4) only five, so 1234567.89 would no longer fit. REAL has fewer digits than
// FLOAT, and DATE loses the time of day.
test.each([
  ['VARCHAR(20)', 'VARCHAR(50)', true],
  ['VARCHAR(20)', 'VARCHAR(5)', false],
  ['NVARCHAR(20)', 'VARCHAR(20)', false],
  ['DECIMAL(9,2)', 'DECIMAL(12,2)', true],
  ['DECIMAL(9,2)', 'DECIMAL(9,4)', false],
  ['INT', 'BIGINT', true],
  ['BIGINT', 'INT', false],
  ['INT', 'VARCHAR(12)', true],
  ['MONEY', 'DECIMAL(19,4)', true],
  ['INT', 'FLOAT', true],
  ['FLOAT', 'REAL', false],
  ['VARBINARY(20)', 'VARBINARY(50)', true],
  ['DATE', 'DATETIME', true],
  ['DATETIME', 'DATE', false],
])('a column of %s becomes one of %s without a question: %s', async (from, to, isSafe) => {
  const old = await modelOfDdl(`CREATE TABLE s.t (a ${from})`);
  const given = await modelOfDdl(`CREATE TABLE s.t (a ${to})`);
  // For texts the script puts the collation of the column into the statement as it runs. The
  // pattern takes that out again, so one form of the statement serves for all types.
  const writeLines = async (applyDropStatements: boolean) =>
    (await writeAlter(old, given, { applyDropStatements }))
      .split('\n')
      .map((line) => line.replace(/EXEC\(N'(.*)' \+ @collation \+ N'(.*)'\)/, '$1$2'));
  const statement = `ALTER TABLE [s].[t] ALTER COLUMN [a] ${to} NULL`;
  // A type that holds less could cut values off, so its statement is a comment as long as
  // deletions aren't wanted.
  expect(await writeLines(false)).toContain(`${isSafe ? '' : '-- '}${statement}`);
  // Once they are, the statement runs in either case.
  expect(await writeLines(true)).toContain(statement);
});

/**
 * The server writes each former state of a row into `past.t`, and fills `a` and `b` with the times
 * between which it was valid. Both tables need the same columns, so a change that the server
 * doesn't hand on has to be made in both. The tests replace `id int` and `n int` in this text.
 */
const versioned = `CREATE TABLE t (id int NOT NULL, n int, a datetime2 GENERATED ALWAYS AS ROW START,
  b datetime2 GENERATED ALWAYS AS ROW END, PERIOD FOR SYSTEM_TIME (a, b), CONSTRAINT pk PRIMARY KEY (id))
  WITH (SYSTEM_VERSIONING = ON (HISTORY_TABLE = past.t))`;

/** The server says what type it has. */
const addToHistory = (name: string, expression: string): readonly string[] => [
  expect.stringMatching(/^SELECT @type = system_type_name .*is_nullable/),
  `FROM sys.dm_exec_describe_first_result_set(N'SELECT [${name}] FROM [dbo].[t]', NULL, 0)`,
  `EXEC(N'ALTER TABLE [past].[t] ADD [${name}] ' + @type + N' NULL')`,
  `EXEC(N'UPDATE [past].[t] SET [${name}] = ${expression}')`,
  `EXEC(N'ALTER TABLE [past].[t] ALTER COLUMN [${name}] ' + @type + @end)`,
];

// A row has the texts to exchange and the statements that run while the history pauses. Without
// such statements, as in the first row, there must be no pause at all: the server adds plain
// columns to both tables itself. A column that must be filled comes into the history empty, then
// gets its value, and only then NOT NULL, since old rows are there already.
test.each<[what: string, from: string, to: string, lines: readonly string[] | undefined, standing?: string]>([
  ['a column that the server adds to both', 'n int', 'n bigint, m int', undefined],
  [
    'another type of its key',
    'id int',
    'id bigint',
    [
      'ALTER TABLE [dbo].[t] DROP CONSTRAINT [pk]',
      'ALTER TABLE [dbo].[t] ALTER COLUMN [id] BIGINT NOT NULL',
      'ALTER TABLE [past].[t] ALTER COLUMN [id] BIGINT NOT NULL',
      'ALTER TABLE [dbo].[t] ADD CONSTRAINT [pk] PRIMARY KEY CLUSTERED ([id])',
    ],
  ],
  [
    'a computed column',
    'n int',
    'n int, m AS (n * 2)',
    ['ALTER TABLE [dbo].[t] ADD [m] AS (n * 2)', ...addToHistory('m', '(n * 2)')],
  ],
  [
    'another type below a computed column',
    'n int',
    'n bigint',
    [
      'ALTER TABLE [dbo].[t] DROP COLUMN [c]',
      'ALTER TABLE [dbo].[t] ALTER COLUMN [n] BIGINT NULL',
      'ALTER TABLE [dbo].[t] ADD [c] AS (n + 1)',
      'ALTER TABLE [past].[t] DROP COLUMN [c]',
      'ALTER TABLE [past].[t] ALTER COLUMN [n] BIGINT NULL',
      ...addToHistory('c', '(n + 1)'),
    ],
    'n int, c AS (n + 1)',
  ],
  [
    'another type of its key, one that holds less, and a new column that needs a value',
    'id int NOT NULL, n int',
    'id bigint NOT NULL, n smallint, m int NOT NULL DEFAULT 5',
    [
      'ALTER TABLE [dbo].[t] DROP CONSTRAINT [pk]',
      'ALTER TABLE [dbo].[t] ADD [m] INT NOT NULL DEFAULT 5',
      'ALTER TABLE [dbo].[t] ALTER COLUMN [id] BIGINT NOT NULL',
      'ALTER TABLE [dbo].[t] ALTER COLUMN [n] SMALLINT NULL',
      'ALTER TABLE [past].[t] ADD [m] INT',
      'ALTER TABLE [past].[t] ALTER COLUMN [id] BIGINT NOT NULL',
      'ALTER TABLE [past].[t] ALTER COLUMN [n] SMALLINT NULL',
      'UPDATE [past].[t] SET [m] = 5 WHERE [m] IS NULL',
      'ALTER TABLE [past].[t] ALTER COLUMN [m] INT NOT NULL',
      'ALTER TABLE [dbo].[t] ADD CONSTRAINT [pk] PRIMARY KEY CLUSTERED ([id])',
    ],
  ],
  [
    'a value for each row',
    'n int',
    'n int NOT NULL DEFAULT 5',
    [
      'ALTER TABLE [dbo].[t] ALTER COLUMN [n] INT NOT NULL',
      'ALTER TABLE [dbo].[t] ADD DEFAULT 5 FOR [n]',
      'UPDATE [past].[t] SET [n] = 5 WHERE [n] IS NULL',
      'ALTER TABLE [past].[t] ALTER COLUMN [n] INT NOT NULL',
    ],
  ],
])('the history of a table pauses only for what the server refuses meanwhile: %s', async (...given) => {
  // `standing` is for a column that both scripts have beside the one that changes. It stands in
  // the old script first, and `from` is replaced inside it. With `n int, c AS (n + 1)`, the new
  // script has `n bigint, c AS (n + 1)`. Without it, the first `replace` changes nothing.
  const [, from, to, lines, standing = from] = given;
  const old = versioned.replace(from, standing);
  const script = await writeAlter(await modelOfDdl(old), await modelOfDdl(old.replace(from, to)));
  // Takes out all between the statement that stops the history and the one that starts it again.
  // `[^]` also matches line breaks, which a dot doesn't. If the history never pauses there is no
  // match, and `paused` stays undefined.
  const [, paused] =
    /SET \(SYSTEM_VERSIONING = OFF\);([^]*)SET @key.*\n.*\nEXEC\(N'ALTER TABLE \[dbo\]\.\[t\] SET \(SYSTEM_VERSIONING = ON \(HISTORY_TABLE = \[past\]\.\[t\]' \+ @retention \+ N'\)\)'\)/.exec(
      script,
    ) ?? [];
  expect(paused && listChanges(paused)).toEqual(lines);
});

test('the history of a table pauses once, also for deletions, and has all that they change', async () => {
  const old = await modelOfDdl(versioned);
  // The new type of the key is safe, but needs a pause. `n` gets a type that holds less, so it
  // counts as a deletion and waits if those aren't wanted.
  const present = await modelOfDdl(
    versioned.replace('id int', 'id bigint').replace('n int', 'n smallint NOT NULL DEFAULT 5'),
  );
  const [first, second] = await Promise.all(
    [false, true].map(async (applyDropStatements) =>
      listChanges(await writeAlter(old, present, { applyDropStatements })).flatMap(
        (line) => /\(SYSTEM_VERSIONING = O\w+|^(?:ALTER|UPDATE).*\[n\].*/.exec(line)?.[0] ?? [],
      ),
    ),
  );
  const pause = ['(SYSTEM_VERSIONING = OFF', '(SYSTEM_VERSIONING = ON'];
  // The pause is there for `id` alone, and no statement for `n` runs in it.
  expect(first).toEqual(pause);
  // With deletions, the changes of `n` join the same pause, and no second one opens. In the
  // history the empty values become 5 before NOT NULL, which would otherwise fail on old rows.
  expect(second).toEqual([
    pause[0],
    'ALTER TABLE [dbo].[t] ALTER COLUMN [n] SMALLINT NOT NULL',
    'ALTER TABLE [dbo].[t] ADD DEFAULT 5 FOR [n]',
    'ALTER TABLE [past].[t] ALTER COLUMN [n] SMALLINT NULL',
    'UPDATE [past].[t] SET [n] = 5 WHERE [n] IS NULL',
    'ALTER TABLE [past].[t] ALTER COLUMN [n] SMALLINT NOT NULL',
    pause[1],
  ]);
});

test('old rows keep the values of a column that is no longer computed, and tell how long they were valid', async () => {
  const [old, present] = await Promise.all(
    ['c AS (n + 1)', 'c int'].map((column) => modelOfDdl(versioned.replace('n int', `n int, ${column}`))),
  );
  const script = await writeAlter(old!, present!);
  // The values are copied into `stored_c`, which then takes the name `c`, once in the table and
  // once in its history. The period has to go before that: while it exists, the server would set a
  // new start time on each row that the UPDATE touches, and the old times would be lost.
  expect(script.match(/= O(?:FF|N)\b|(?:DROP|ADD) PERIOD|SET \[stored_c\] = \[c\]|sp_rename \S+/g)).toEqual([
    '= OFF',
    'DROP PERIOD',
    'SET [stored_c] = [c]',
    "sp_rename N'[dbo].[t].[stored_c]',",
    'SET [stored_c] = [c]',
    "sp_rename N'[past].[t].[stored_c]',",
    'ADD PERIOD',
    '= ON',
  ]);
});

test('a script says what the server refuses where it has named the history of a table itself', async () => {
  // Without a name for the history, the server makes one up when the table is created, so the
  // script can't know which table to change.
  const nameless = versioned.replace(' (HISTORY_TABLE = past.t)', '');
  const script = await writeAlter(
    await modelOfDdl(nameless),
    await modelOfDdl(nameless.replace('id int', 'id bigint')),
  );
  expect(script).toContain('-- The server refuses some of what follows while dbo.t keeps its history.');
});

test('a text keeps the collation that its column has, or gets that of the model', async () => {
  // Without a second argument, `collation` is undefined, as in a model that doesn't know which one
  // its column has.
  const write = async (length: number, collation?: string): Promise<Model> => {
    const model = await modelOfDdl(`CREATE TABLE s.t (a varchar(${length}))`);
    const [t] = model.collections!;
    return { ...model, collections: [{ ...t!, properties: t!.properties!.map((field) => ({ ...field, collation })) }] };
  };
  // An ALTER COLUMN that names no collation gives a text the one of its database. So that the
  // column keeps its own, the script reads it from `sys.columns` as it runs, and puts it into the
  // statement. If there is none, ISNULL gives an empty text.
  expect(listChanges(await writeAlter(await write(5), await write(9)))).toEqual([
    "DECLARE @collation NVARCHAR(200) = ISNULL((SELECT N' COLLATE ' + collation_name FROM sys.columns WHERE object_id = OBJECT_ID(N'[s].[t]') AND name = N'a'), N'')",
    "EXEC(N'ALTER TABLE [s].[t] ALTER COLUMN [a] VARCHAR(9)' + @collation + N' NULL')",
  ]);
  // Where the model has a collation, it goes straight into the statement, and nothing has to be
  // looked up.
  expect(listChanges(await writeAlter(await write(5), await write(9, 'Latin1_General_CS_AS')))).toEqual([
    'ALTER TABLE [s].[t] ALTER COLUMN [a] VARCHAR(9) COLLATE Latin1_General_CS_AS NULL',
  ]);
  // Of another database.
  expect(await writeAlter(await write(5), await write(9, 'utf8_bin'))).not.toContain('utf8');
});

test('a foreign key and what it refers to stay until its column can have the type of the next key', async () => {
  // The key passes from `a` to `b`, and the column `x` that refers to it must go from a number to
  // a uniqueidentifier, which no conversion allows.
  const write = (key: string, type: string): Promise<Model> =>
    modelOfDdl(`CREATE TABLE s.t (a int NOT NULL, b uniqueidentifier NOT NULL, CONSTRAINT k PRIMARY KEY (${key}));
      CREATE TABLE s.u (x ${type}, CONSTRAINT f FOREIGN KEY (x) REFERENCES s.t (${key}));`);
  const old = await write('a', 'int');
  const present = await write('b', 'uniqueidentifier');
  const script = await writeAlter(old, present, { applyDropStatements: false });
  // Nothing but comments. If the key moved now, `f` would have nothing to refer to, and `x`
  // couldn't refer to `b` with the type that it still has.
  expect(script.split('\n').filter((line) => line && !line.startsWith('-- '))).toEqual([]);
  expect(await writeAlter(old, present)).toContain(
    '\nALTER TABLE [s].[t] ADD CONSTRAINT [k] PRIMARY KEY CLUSTERED ([b])',
  );
});

test('a primary key and what its column requires stay as long as its successor waits', async () => {
  const old = await modelOfDdl(
    'CREATE TABLE s.t (a int NOT NULL, b varchar(9) NOT NULL, CONSTRAINT k PRIMARY KEY (a))',
  );
  // The key passes from `a` to `b`, while `b` shrinks from 9 to 5 letters and `a` may be empty
  // from now on.
  const present = await modelOfDdl('CREATE TABLE s.t (a int, b varchar(5) NOT NULL, CONSTRAINT k PRIMARY KEY (b))');
  const script = await writeAlter(old, present, { applyDropStatements: false });
  // The shorter text could cut values off, so it waits. The new key waits for that, and the old
  // one stays in its place.
  expect(script.split('\n').filter((line) => line && !line.startsWith('-- '))).toEqual([]);
  // `a` can't become NULL as long as the old key is on it, so this waits, too, although it would
  // lose nothing by itself.
  expect(script).toContain('\n-- ALTER TABLE [s].[t] ALTER COLUMN [a] INT NULL');
});

test('a column whose values would be computed keeps them until a person asks for that', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (a int, b int)');
  // `b` has values that somebody has stored. As a computed column it would show twice `a` instead,
  // and they would be gone.
  const present = await modelOfDdl('CREATE TABLE s.t (a int, b AS (a * 2))');
  const script = await writeAlter(old, present, { applyDropStatements: false });
  expect(script.split('\n').filter((line) => line && !line.startsWith('-- '))).toEqual([]);
});

test.each([
  ['another type', 'a bigint, b AS (a * 2)'],
  ['another name', 'c int, b AS (c * 2)'],
  ['nothing left', 'd int, b AS (d * 2)'],
])('a computed column is away while its source gets %s', async (_what, columns) => {
  const old = await modelOfDdl('CREATE TABLE s.t (a int, b AS (a * 2), d int)');
  const given = await modelOfDdl(`CREATE TABLE s.t (${columns})`);
  const [a, b, d] = old.collections?.[0]?.properties ?? [];
  // The new script has ids of its own, so the old ones are put in by place. In the first two rows
  // the first column is `a`, with another type or name. In the last row it is `d`, so `a` is
  // deleted, and `b` reads another column from then on.
  const ids = columns.startsWith('d') ? [d?.id, b?.id] : [a?.id, b?.id];
  const properties = given.collections?.[0]?.properties?.map((field, place) => ({ ...field, id: ids[place]! }));
  const database = await startDatabase('mssql');
  await database.run(await writeDdl(old));
  const present = { ...old, collections: [{ ...old.collections![0]!, properties: properties! }] };
  // SQL Server refuses to alter, rename or delete a column that a computed one reads. The script
  // only runs through if `b` is deleted before the change and added after it.
  await expect(database.run(await writeAlter(old, present, { matching: 'id' }))).resolves.toBeUndefined();
});

test('what is checked, computed and filtered by a column is away while that gets another name, and has it afterwards', async () => {
  const old = await modelOfDdl(
    'CREATE TABLE s.t (b AS (a * 2), a int, c int, CONSTRAINT k CHECK (a > 0)); CREATE INDEX i ON s.t (c) WHERE a > 1',
  );
  // Only the name as a whole text is replaced. In `(a * 2)` and `a > 0` the letter stands inside a
  // longer text and stays.
  const renamed = JSON.parse(JSON.stringify(old).replaceAll('"a"', '"the a"')) as Model;
  // An opened file has notes on the names that its expressions lack.
  const present = noteLostNames({ target: exampleTarget, model: renamed });
  const script = await writeChanges(old, present, { matching: 'id' });
  // The check, the index and the computed column all read `a`, so the three go before the rename
  // and come back after it. Their expressions then say `[the a]`, in brackets because of the
  // blank.
  expect(listChanges(script)).toEqual([
    'ALTER TABLE [s].[t] DROP CONSTRAINT [k]',
    'DROP INDEX IF EXISTS [i] ON [s].[t]',
    'ALTER TABLE [s].[t] DROP COLUMN [b]',
    "EXEC sp_rename N'[s].[t].[a]', N'the a', N'COLUMN'",
    'ALTER TABLE [s].[t] ADD [b] AS ([the a] * 2)',
    'ALTER TABLE [s].[t] ADD CONSTRAINT [k] CHECK ([the a] > 0)',
    'CREATE INDEX [i] ON [s].[t] ([c])',
    '\tWHERE [the a] > 1',
  ]);
});

test('defaults that stay or change hand on their names first', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (a int CONSTRAINT d DEFAULT 1, b int CONSTRAINT e DEFAULT 2)');
  // By their names, `a` is gone, `b` stays and `c` is new. The default of `b` takes the name that
  // the one of `a` had, and the new column takes the one that `b` had.
  const present = await modelOfDdl('CREATE TABLE s.t (b int CONSTRAINT d DEFAULT 2, c int CONSTRAINT e DEFAULT 3)');
  const script = await writeAlter(old, present, { applyDropStatements: false });
  // Names of constraints are unique within a schema, so both have to be free before another takes
  // them. The default of `a` lives on as `deleted_d`, since its column waits for its deletion. The
  // one of `b` is replaced, so it goes for good once `e` has been handed on.
  expect(listChanges(script)).toEqual([
    "EXEC sp_rename N'[s].[d]', N'deleted_d', N'OBJECT'",
    "EXEC sp_rename N'[s].[e]', N'deleted_e', N'OBJECT'",
    'ALTER TABLE [s].[t] ADD [c] INT CONSTRAINT [e] DEFAULT 3',
    'ALTER TABLE [s].[t] DROP CONSTRAINT [deleted_e]',
    'ALTER TABLE [s].[t] ADD CONSTRAINT [d] DEFAULT 2 FOR [b]',
  ]);
});

test('a foreign key to a table that stays hands on its name first', async () => {
  const old = await modelOfDdl(
    `${orders}${lines.replace('o int', 'o int UNIQUE')}ALTER TABLE s.lines ADD CONSTRAINT own FOREIGN KEY (o) REFERENCES s.lines (o)`,
  );
  const [, own] = old.relationships ?? [];
  // `orders` is gone from the model, and the key that `lines` has to itself is now called `fk`,
  // like the one that led to `orders`.
  const present = {
    ...old,
    collections: (old.collections ?? []).filter(({ collectionName }) => collectionName === 'lines'),
    relationships: [{ ...own!, name: 'fk', code: 'fk' }],
  };
  const script = await writeAlter(old, present, { matching: 'id', applyDropStatements: false });
  // `orders` still stands, because deletions are only comments. Its key is therefore not lost but
  // comes back as `deleted_fk`, after the name has gone to the other one.
  expect(listChanges(script)).toEqual([
    'ALTER TABLE [s].[lines] DROP CONSTRAINT [fk]',
    'ALTER TABLE [s].[lines] DROP CONSTRAINT [own]',
    'ALTER TABLE [s].[lines] ADD CONSTRAINT [fk] FOREIGN KEY ([o]) REFERENCES [s].[lines] ([o])',
    'ALTER TABLE [s].[lines] ADD CONSTRAINT [deleted_fk] FOREIGN KEY ([o]) REFERENCES [s].[orders] ([id])',
  ]);
});

test.each([
  [
    'mssql',
    ["DECLARE @statement NVARCHAR(MAX) = (SELECT N'CREATE SEQUENCE [s].[b] START WITH ' + …", 'EXEC(@statement)'],
    '-- DROP SEQUENCE [s].[a]',
  ],
  ['snowflake', ['ALTER SEQUENCE s.a RENAME TO s.b;'], ''],
])('in %s, a sequence with another name goes on counting', async (format, statements, comment) => {
  const old = await modelOfDdl('CREATE TABLE s.t (x int)');
  // The id is the same for each name, so the two models have one sequence that was renamed.
  const withSequence = (name: string): Model => ({
    ...old,
    buckets: (old.buckets ?? []).map((bucket) => ({ ...bucket, sequences: [{ id: 'sequence', name, start: 1 }] })),
  });
  const choices = { format, matching: 'id', applyDropStatements: false } as const;
  const lines = (await writeAlter(withSequence('a'), withSequence('b'), choices)).split('\n');
  const written = lines.filter((line) => /^(?:ALTER|DECLARE|CREATE|DROP|EXEC)/.test(line));
  // In SQL Server a new sequence begins with a number that the script reads from the old one as it
  // runs. That expression is cut to `…`, as only the way matters here. Snowflake can rename, so
  // the sequence itself stays and keeps its count.
  expect(written.map((line) => line.replace(/(?<=\+ )CAST.*/, '…'))).toEqual(statements);
  // The old sequence of SQL Server waits as a comment, like other deletions. The empty text of the
  // other row is met by any blank line.
  expect(lines).toContain(comment);
});

test.each([
  ['mssql', 'ALTER SEQUENCE [s].[a] RESTART WITH 100 INCREMENT BY 1'],
  ['snowflake', '-- No statement lets an existing sequence begin with a different number: 100'],
])('in %s, a sequence that stands begins with another number, or a comment says why not', async (format, line) => {
  const write = (start: number): Promise<Model> =>
    modelOfDdl(`CREATE SEQUENCE s.a START WITH ${start} INCREMENT BY 1; CREATE TABLE s.t (x int)`);
  // Nothing but the first number differs, 1 before and 100 now. SQL Server has RESTART for that,
  // while Snowflake can only be told the number when a sequence is created.
  expect((await writeAlter(await write(1), await write(100), { format })).split('\n')).toContain(line);
});

test('a check and a computed column go with the column that they are about', async () => {
  // All hangs on `a`: the computed column `b` reads it, the index `i` is on `b`, and the check `k`
  // tests it.
  const old = await modelOfDdl(
    'CREATE TABLE s.t (a int, b AS (a * 2), c int, CONSTRAINT k CHECK (a > 0)); CREATE INDEX i ON s.t (b)',
  );
  // Takes out `a` alone. The model still has `b`, the check and the index, whose expressions speak
  // of a column that is no longer there.
  const present = {
    ...old,
    collections: (old.collections ?? []).map((entity) => ({
      ...entity,
      properties: entity.properties?.slice(1) ?? [],
    })),
  };
  const database = await startDatabase('mssql');
  // Without deletions, nothing may be taken away that `a` still needs. With them, the index has to
  // go before `b`, and `b` and the check before `a`, or the database refuses.
  for (const applyDropStatements of [false, true]) {
    await database.clear();
    await database.run(await writeDdl(old));
    const script = await writeAlter(old, present, { matching: 'id', applyDropStatements });
    await expect(database.run(script)).resolves.toBeUndefined();
  }
});

test('what holds a column that is to go, or to hold less, stays as long as that', async () => {
  // `b` is held by the computed column, the check and the foreign key, and `a` by the index.
  const old = await modelOfDdl(
    `${orders}CREATE TABLE s.t (a varchar(9), b int, c AS (b * 2), CONSTRAINT k CHECK (b > 0),
       CONSTRAINT f FOREIGN KEY (b) REFERENCES s.orders (id)); CREATE INDEX i ON s.t (a)`,
  );
  const present = await modelOfDdl(`${orders}CREATE TABLE s.t (a varchar(5), c AS (b * 2)); CREATE INDEX i ON s.t (a)`);
  const script = await writeAlter(old, present, { applyDropStatements: false });
  // If the check, the key or the index went at once, the table would lose them while the columns
  // still stand as before.
  expect(script.split('\n').filter((line) => line && !line.startsWith('-- '))).toEqual([]);
  // Once `b` is deleted, `c` can't be computed from it. The database would refuse the statement,
  // so it is a comment that names the missing column.
  expect(await writeAlter(old, present)).toContain(`
-- This uses columns that the model no longer has: b. Change it, and create it again:
-- ALTER TABLE [s].[t] ADD [c] AS (b * 2)`);
});

test('a key that only lacks a column which is to go stays as long as that, and so do those that refer to it', async () => {
  const parent = 'CREATE TABLE s.a (x int NOT NULL, y int NOT NULL, CONSTRAINT p PRIMARY KEY (x, y));';
  const child = 'CREATE TABLE s.b (x int, y int, CONSTRAINT f FOREIGN KEY (x, y) REFERENCES s.a (x, y));';
  const old = await modelOfDdl(parent + child);
  // Takes `y` out of both tables, and out of the primary key and the foreign key at both ends.
  const present = await modelOfDdl((parent + child).replaceAll(/ y int( NOT NULL)?,/g, '').replaceAll('(x, y)', '(x)'));
  const script = await writeAlter(old, present, { applyDropStatements: false });
  // A key on `x` alone could fail where rows differ only in `y`. As `y` stays for now, so does the
  // key on both, and the foreign key that needs it.
  expect(script.split('\n').filter((line) => line && !line.startsWith('-- '))).toEqual([]);
  const database = await startDatabase('mssql');
  await database.run(await writeDdl(old));
  await database.run(await writeAlter(old, present));
  const altered = await database.describe();
  await database.clear();
  await database.run(await writeDdl(present));
  // One database was made by the old script and the alter script, the other by the new script
  // alone. Both have to be described alike.
  expect(altered).toEqual(await database.describe());
});

test('a foreign key whose ends have got different types becomes a comment that says so', async () => {
  const reason = 'The script leaves out the foreign key s.lines.fk: lines.o is int, and orders.id is bigint.';
  const old = await modelOfDdl(orders + lines);
  // Only `orders.id` becomes BIGINT. SQL Server accepts a foreign key only between columns of the
  // same type, and `lines.o` stays INT.
  const present = await modelOfDdl(orders.replace('id int', 'id bigint') + lines);
  const comment = `-- ${reason}\n-- ALTER TABLE [s].[lines] ADD CONSTRAINT [fk]`;
  // The script for a new database meets the same obstacle, so it has to say the same.
  expect([await writeAlter(old, present), await writeDdl(present)]).toEqual(
    [1, 2].map(() => expect.stringContaining(comment)),
  );

  // The table that stays as it is has its type from a definition.
  const number = { id: 'number', name: 'number', type: 'numeric', childType: 'int' };
  // `o` no longer says its type itself but points to the definition `number`, which is an INT in
  // both models.
  const refer = (model: Model): Model => ({
    ...model,
    definitions: { ...model.definitions!, properties: [number] },
    collections: (model.collections ?? []).map((entity) => ({
      ...entity,
      properties: (entity.properties ?? []).map((field) =>
        field.name === 'o'
          ? { id: field.id, name: 'o', type: 'reference', ref: 'number', refIdPath: ['model', 'definitions', 'number'] }
          : field,
      ),
    })),
  });
  const renamed = JSON.parse(JSON.stringify(old).replaceAll('"fk"', '"fk2"')) as Model;
  // The key is only renamed, and both ends are INT once the definition is looked up. Without that,
  // `o` would seem to have another type than `id`. The line break before ALTER shows that this is
  // a statement and no comment.
  expect(await writeAlter(refer(old), refer(renamed), { matching: 'id' })).toContain('\nALTER TABLE [s].[lines] ADD');
});

test('a script names the columns that rows need a value for', async () => {
  const script = await writeAlter(
    await modelOfDdl('CREATE TABLE s.t (a int, b int)'),
    await modelOfDdl('CREATE TABLE s.t (a int NOT NULL, b int, c int NOT NULL, d int NOT NULL DEFAULT 0)'),
  );
  // `a` exists and may have empty values that NOT NULL would refuse. The pattern ends behind it,
  // so no other column is on this line.
  expect(script).toMatch(/^-- Rows need a value .*: s\.t\.a$/m);
  // `c` is new and has neither values nor a default. `d` is missing from the list since its
  // default fills the rows.
  expect(script).toMatch(/^-- Rows have no values in these new columns yet: s\.t\.c\./m);
});

test.each([
  ['is deactivated', false],
  ['goes once a person asks for that', true],
])('a type is made anew although a table has it that %s', async (_what, isGone) => {
  const old = await modelOfDdl(`CREATE TYPE s.money FROM decimal(9,2)
GO
CREATE TABLE s.t (a s.money, CONSTRAINT pk PRIMARY KEY (a)); CREATE TABLE s.u (a s.money)`);
  const [first, second] = old.collections ?? [];
  const [money] = old.definitions?.properties ?? [];
  // Either way the database still has the table `s.t` with a column of this type: the model only
  // switches it off, or lacks it while its deletion waits.
  const present = {
    ...old,
    collections: [...(isGone ? [] : [{ ...first!, isActivated: false }]), second!],
    definitions: { ...old.definitions!, properties: [{ ...money!, precision: 18 }] },
  };
  const database = await startDatabase('mssql');
  await database.run(await writeDdl(old));
  // SQL Server can't change a type, so another precision means to delete it and create it again.
  // That fails as long as any column has it, also one of a table that the model no longer counts.
  const script = await writeAlter(old, present, { matching: 'id', applyDropStatements: false });
  await expect(database.run(script)).resolves.toBeUndefined();
  // At the start of a line, so it runs and doesn't wait for the table to go.
  expect(script).toContain('\nCREATE TYPE [s].[money] FROM DECIMAL(18,2)');
});

test('while a table and a column stay whose names others are to have, nothing is done to them', async () => {
  const old = await modelOfDdl(
    'CREATE TABLE s.t (name datetime, title varchar(50)); CREATE TABLE s.u (x datetime); CREATE TABLE s.v (x datetime)',
  );
  const [first, , last] = old.collections ?? [];
  const [, title] = first?.properties ?? [];
  const [x] = last?.properties ?? [];
  // `title` takes the name of the column `name`, which is gone, and grows to 80 letters. The table
  // `v` takes the name of `u`, which is gone as well, and its column becomes a DATE.
  const collections = [
    { ...first!, properties: [{ ...title!, name: 'name', code: 'name', length: 80 }] },
    { ...last!, collectionName: 'u', code: 'u', properties: [{ ...x!, childType: 'date' }] },
  ];
  const script = await writeAlter(old, { ...old, collections }, { matching: 'id', applyDropStatements: false });
  // Even the longer text waits, although it would be safe. Until the deletions have run, `[name]`
  // is still the old DATETIME column.
  expect(script.split('\n').filter((line) => line && !line.startsWith('-- '))).toEqual([]);
  // Run at once, this would change the column `x` of the old table `u`, which has the same name.
  expect(script).toContain('-- ALTER TABLE [s].[u] ALTER COLUMN [x] DATE');
});

test('a new schema comes into the database of the others, also when it names none', async () => {
  const old = await modelOfDdl(`USE shop\nGO\nCREATE SCHEMA s\nGO\n${orders}`);
  // The new schema doesn't say to which database it belongs, so it goes to the one that the others
  // are in.
  const buckets = [...(old.buckets ?? []), { id: 'new', name: 'crm', code: 'crm' }];
  const collections = (old.collections ?? []).map((entity) => ({ ...entity, bucketId: 'new' }));
  const script = await writeChanges(old, { ...old, buckets, collections }, { matching: 'id' });
  // `USE` comes first, or the schema would be created wherever the person is connected. The
  // transfer only works within one database, so both schemas have to be in `shop`.
  expect(listChanges(script)).toEqual([
    'USE [shop]',
    'CREATE SCHEMA [crm]',
    'ALTER SCHEMA [crm] TRANSFER [s].[orders]',
  ]);
});

test('a new schema comes into its new database, which the script creates before it enters it', async () => {
  const old = await modelOfDdl(`USE shop\nGO\nCREATE SCHEMA s\nGO\n${orders}`);
  const buckets = [...(old.buckets ?? []), { id: 'new', name: 'crm', databaseName: 'people' }];
  const script = await writeChanges(old, { ...old, buckets }, { format: 'snowflake' });
  // The new schema names another database than the one of `orders`. That table doesn't change, so
  // the script has no reason to enter `shop`.
  expect(script).toBe('CREATE DATABASE IF NOT EXISTS people;\nUSE DATABASE people;\n\nCREATE SCHEMA crm;\n');
});

test('a deletion in a comment names its database: the person who carries it out may be in another', async () => {
  const old = await modelOfDdl(`USE shop\nGO\nCREATE SCHEMA s\nGO\n${orders}`);
  const script = await writeAlter(old, { ...old, collections: [] }, { matching: 'id', applyDropStatements: false });
  // The line with `USE` is a comment like the deletion, so both are taken up together.
  expect(script).toContain('-- USE [shop]\n-- GO\n\n-- DROP TABLE [s].[orders]');
});

test('the deletions of several databases name theirs, also when a person runs only these lines', async () => {
  // The same table stands in two databases, so the statements for both are alike to the letter,
  // and only `USE` tells which one is meant.
  const write = (columns: string): Promise<Model> =>
    modelOfDdl(['shop', 'archive'].map((name) => `USE ${name}\nGO\nCREATE TABLE dbo.t (${columns})\nGO\n`).join(''));
  const script = await writeAlter(await write('a int, b int'), await write('a int, c int'), {
    applyDropStatements: false,
  });
  const comments = script.split('\n').filter((line) => /^-- (?:USE|ALTER)/.test(line));
  const drop = '-- ALTER TABLE [dbo].[t] DROP COLUMN [b];';
  // Each deletion has its own `USE` right before it. The databases come in the reverse order of
  // the script.
  expect(comments).toEqual(['-- USE [archive];', drop, '-- USE [shop];', drop]);
});

test('where a table can not move to another schema, its own statements find it in the old one', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (a int, b int IDENTITY(1,1)); CREATE TABLE r.t (a int, b int)');
  const [first, second] = old.collections ?? [];
  const [s] = old.buckets ?? [];
  // Three things at once: `s.t` goes to the schema `r`, loses its column `a`, and takes the place
  // of the table `r.t`, which is gone.
  const collections = [{ ...first!, bucketId: second!.bucketId!, properties: first!.properties!.slice(1) }];
  const buckets = old.buckets!.filter(({ id }) => id !== s!.id);
  const script = await writeChanges(old, { ...old, buckets, collections }, { format: 'redshift', matching: 'id' });
  // A move in Redshift means that the rows are copied into a new table, which is ruled out where a
  // column numbers them. So the table stays, and the deletion of its column says `s.t`, although
  // the model has it in `r`. The schema `s` isn't deleted either, since the table is still in it.
  expect(script).toBe(`-- This script deletes data. Look for DROP, and for types that hold less, before you run it.

-- This database can't move tables that number their rows to another schema. These stay in theirs: s.t

DROP TABLE r.t;

ALTER TABLE s.t DROP COLUMN a;
`);
});

test('a table that can not leave its schema is no reason to create that, and views still read it there', async () => {
  const old = await modelOfDdl(
    'CREATE TABLE s.t (a int IDENTITY(1,1)); CREATE TABLE r.u (a int)\nGO\nCREATE VIEW s.v AS SELECT a FROM s.t',
  );
  const [first, second] = old.collections ?? [];
  const moved = { ...old, collections: [{ ...first!, bucketId: second!.bucketId! }, second!] };
  // Brings the query in line with the model: it now reads `r.t`.
  const present = renameInQueries(moved, old);
  expect(present.views?.[0]).toMatchObject({ selectStatement: 'SELECT a FROM r.t' });
  const script = await writeAlter(old, present, { format: 'redshift', matching: 'id' });
  // The view gets no statement. With the query of the model it would look for `r.t`, where no
  // table is, while the one in the database still finds `s.t`.
  expect(script).toBe(
    "-- This database can't move tables that number their rows to another schema. These stay in theirs: s.t\n",
  );
});

test('where a table can not move to another schema, others wait for its name there', async () => {
  const old = await modelOfDdl(
    'CREATE TABLE s.t (a int IDENTITY(1,1)); CREATE TABLE s.u (b int, c int); CREATE TABLE r.x (a int)',
  );
  const [t, u, x] = old.collections as [Entity, Entity, Entity];
  const moved = { ...t, bucketId: x.bucketId! };
  // Two ways in which another table may want the name `s.t`: as a new table, or as `u` under
  // another name.
  const others = [
    [u, { ...t, id: 'new', properties: [{ ...t.properties![0]!, id: 'new a' }] }],
    [{ ...u, collectionName: 't', code: 't' }],
  ];
  for (const each of others) {
    const present = { ...old, collections: [moved, x, ...each] };
    const script = await writeAlter(old, present, { format: 'redshift', matching: 'id' });
    // The script has nothing but comments. Created or renamed now, the other table would clash
    // with the one that couldn't leave.
    expect(script)
      .toBe(`-- This database can't move tables that number their rows to another schema. These stay in theirs: s.t
-- Other tables get their names once you have moved those yourself: s.t
`);
  }
});

test('what Snowflake would refuse to change in a column stays a comment', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (a int, b varchar(5), c decimal(9,2), d int, e varchar(9))');
  const present = await modelOfDdl(
    'CREATE TABLE s.t (a varchar(20), b varchar(9), c decimal(12,4), d int DEFAULT 1, e varchar(5))',
  );
  // Only `b` changes in a way that Snowflake can carry out: a text that gets longer. The others
  // get another kind of type, more digits behind the point, a default where there was none, and a
  // shorter text.
  const script = await writeAlter(old, present, { format: 'snowflake' });
  expect(script.split('\n').filter((line) => line.startsWith('ALTER'))).toEqual([
    'ALTER TABLE s.t ALTER COLUMN b SET DATA TYPE VARCHAR(9);',
  ]);
  // One comment for each of the four columns that stay as they are.
  expect(script.match(/^-- ALTER/gm)).toHaveLength(4);
});

test('a new column in Snowflake gets what is no plain value of its type by an UPDATE, and numbers no rows', async () => {
  // Three kinds of new column: a plain number as default, a date that must be filled, and a
  // counter.
  const columns = "a int DEFAULT 5, b date NOT NULL DEFAULT '2024-01-01', c int IDENTITY";
  const old = await modelOfDdl('CREATE TABLE s.t (x int)');
  const present = await modelOfDdl(`CREATE TABLE s.t (x int, ${columns})`);
  // `5` is a constant that ADD COLUMN accepts, but the date is written as an expression. So `b` is
  // added without anything, then filled, then set to NOT NULL, which would fail on existing rows
  // in any other order. `c` can only be added to an empty table, so a check at the start ends the
  // script if there are rows, before anything has changed.
  expect((await writeChanges(old, present, { format: 'snowflake' })).split('\n').filter(Boolean)).toEqual([
    expect.stringMatching(
      /^SELECT CAST\(CASE WHEN COUNT\(\*\) > 0 THEN 'Only an empty table .*: s\.t\.c' .* FROM s\.t;$/,
    ),
    'ALTER TABLE s.t ADD COLUMN a INT DEFAULT 5;',
    'ALTER TABLE s.t ADD COLUMN b DATE;',
    "UPDATE s.t SET b = '2024-01-01'::DATE WHERE b IS NULL;",
    'ALTER TABLE s.t ALTER COLUMN b SET NOT NULL;',
    expect.stringMatching(/^-- An existing table takes no such default/),
    "-- b DATE DEFAULT '2024-01-01'::DATE NOT NULL",
    'ALTER TABLE s.t ADD COLUMN c INT IDENTITY START 1 INCREMENT 1;',
  ]);
});

test('Redshift makes a text longer behind the transaction, and in a new column or table where something holds it', async () => {
  // `b` has a default and `c` has none, which decides how each can grow. The second argument puts
  // a primary key on `d`.
  const write = (length: number, key = '') =>
    modelOfDdl(
      `CREATE TABLE s.t (a int, b varchar(${length}) DEFAULT 'x', c varchar(${length})); CREATE TABLE s.u (d varchar(${length}) NOT NULL${key});
      CREATE VIEW s.v AS SELECT a FROM s.t`,
    );
  const script = await writeAlter(await write(5), await write(9), { format: 'redshift' });
  // Redshift can't change the type of a column with a default. `b` is therefore replaced: a new
  // column gets the values and then the name, all within the transaction. `c` and `d` can grow
  // where they are, but only outside a transaction, so they come behind COMMIT.
  expect(script.match(/^(?:ALTER|UPDATE|COMMIT).*/gm)).toEqual([
    "ALTER TABLE s.t ADD COLUMN new_b VARCHAR(9) DEFAULT 'x';",
    'UPDATE s.t SET new_b = b;',
    'ALTER TABLE s.t DROP COLUMN b;',
    'ALTER TABLE s.t RENAME COLUMN new_b TO b;',
    'COMMIT;',
    'ALTER TABLE s.t ALTER COLUMN c TYPE VARCHAR(9);',
    'ALTER TABLE s.u ALTER COLUMN d TYPE VARCHAR(9);',
  ]);
  const key = ' PRIMARY KEY';
  const withKey = await writeAlter(await write(5, key), await write(9, key), { format: 'redshift' });
  // A column in a primary key can't grow either, so the whole table is made anew and filled from
  // the old one, which is called `old_u` in the meantime.
  expect(withKey).toContain('INSERT INTO s.u (d)\nSELECT d FROM s.old_u;');
});

test('a new column finds its type also where that is made for each schema', async () => {
  const script = 'CREATE TYPE s.code FROM varchar(5)\nGO\nCREATE TABLE s.t (a s.code)';
  const old = await modelOfDdl(script);
  const present = await modelOfDdl(script.replace('a s.code', '$&, b s.code'));
  // The type is created only if it isn't there yet, so in a database that the old script has made
  // this first line does nothing. The column can then name the type.
  expect(listChanges(await writeAlter(old, present))).toEqual([
    "IF TYPE_ID(N'[s].[code]') IS NULL CREATE TYPE [s].[code] FROM VARCHAR(5)",
    'ALTER TABLE [s].[t] ADD [b] [s].[code]',
  ]);
});

test('a column can do without the length that its definition has', async () => {
  const old = await modelOfDdl('CREATE TYPE s.code FROM varchar(5)\nGO\nCREATE TABLE s.t (a s.code)');
  const [entity] = old.collections ?? [];
  // An empty length on the column itself overrides the 5 of its definition.
  const properties = entity!.properties!.map((field) => ({ ...field, length: '' }));
  const present = { ...old, collections: [{ ...entity!, properties }] };
  // Snowflake has no such types here, so the column is written as what the type stands for, and
  // without a length.
  expect(await writeAlter(old, present, { format: 'snowflake', matching: 'id' })).toContain(
    'ALTER TABLE s.t ALTER COLUMN a SET DATA TYPE VARCHAR;',
  );
  // In SQL Server, the column has the type itself.
  expect(await writeDdl(present)).toContain('[a] [s].[code]');
  // The column is written with the name of the type, so a length of its own has no place in the
  // statement, and nothing differs.
  expect(await writeAlter(old, present, { matching: 'id' })).toBe(noEffect);
});

test('a foreign key goes over to the table that takes the name of its own', async () => {
  // The foreign key leads from `s.t` to itself, so both of its ends have to pass to the other
  // table.
  const key = 'CONSTRAINT p PRIMARY KEY (a), CONSTRAINT f FOREIGN KEY (a) REFERENCES s.t (a)';
  const old = await modelOfDdl(`CREATE TABLE s.t (a int NOT NULL, ${key}); CREATE TABLE s.u (a int NOT NULL)`);
  const [first, second] = old.collections ?? [];
  const heir = { ...second!, collectionName: 't', code: 't' };
  // Exchanges the ids of the table and of its column at both ends, so the relationship belongs to
  // `heir` entirely.
  const relationships = JSON.parse(
    JSON.stringify(old.relationships)
      .replaceAll(first!.id, heir.id)
      .replaceAll(first!.properties![0]!.id, heir.properties![0]!.id),
  );
  const script = await writeAlter(old, { ...old, collections: [heir], relationships }, { matching: 'id' });
  // By its text the key is the same as before, but the old one goes with its table. The table that
  // is now called `t` has none until this statement.
  expect(script).toContain('ADD CONSTRAINT [f] FOREIGN KEY ([a]) REFERENCES [s].[t] ([a])');
});

test('a view no longer shows a deactivated column whose name another takes', async () => {
  const model = await modelOfDdl(
    'CREATE TABLE s.t (a int, b int, c int); CREATE VIEW s.v AS SELECT a, b AS g FROM s.t',
  );
  const [table] = model.collections ?? [];
  const [a, b, c] = table!.properties ?? [];
  // With an empty query, the view is written from its columns, and these refer to the ones of the
  // table by id.
  const old = { ...model, views: model.views!.map((view) => ({ ...view, selectStatement: '' })) };
  // `b` is switched off, and `c` is called `b` from now on. `g` in the view was made for the first
  // of them.
  const properties = [a!, { ...b!, isActivated: false }, { ...c!, name: 'b', code: 'b' }];
  const script = await writeAlter(old, { ...old, collections: [{ ...table!, properties }] }, { matching: 'id' });
  // Only `a` is left, with a comment where `g` was. If the view went by names, `g` would quietly
  // show the values of `c`.
  expect(script).toMatch(/ALTER VIEW \[s\]\.\[v\]\nAS SELECT\n\t\[a\]\n\t\/\*.*\*\/\nFROM/);
});

test.each<[string, (key: RelationshipRecord) => Partial<RelationshipRecord>]>([
  ['lost a column', ({ childField }) => ({ childField: [childField![0] as IdPath] })],
  ['was given to another table', ({ childCollection }) => ({ parentCollection: childCollection!, parentField: [] })],
  ['joins what is no key', ({ childField }) => ({ parentField: childField!, parentCollection: childField![0]![0]! })],
])('the database keeps the foreign key of a relationship that %s, until that is finished', async (_what, change) => {
  // The key has two columns, so a relationship can lose one and still have a partner for the
  // other.
  const old = await modelOfDdl(`CREATE TABLE s.orders (shop int, id int, PRIMARY KEY (shop, id));
    CREATE TABLE s.lines (shop int, o int, CONSTRAINT fk FOREIGN KEY (shop, o) REFERENCES s.orders (shop, id));`);
  const [key] = old.relationships!;
  const unfinished = { ...old, relationships: [{ ...key!, ...change(key!) }] };
  const write = (from: Model, to: Model) => writeAlter(from, to, { matching: 'id' });

  // The whole script is one line: a dot matches no line break, and the pattern reaches from the
  // first letter to the last. An unfinished relationship is no order to delete the key.
  expect(await write(old, unfinished)).toMatch(/^-- The foreign key fk stays as it is .*\n$/);
  // For a new database there is no key that could stay, so the script says that it leaves this one
  // out.
  expect(await writeDdl(unfinished)).toContain('-- The script leaves out the foreign key s.lines.fk: ');
  // Once the relationship is finished, its key is added.
  expect(await write(unfinished, old)).toContain('\nALTER TABLE [s].[lines] ADD CONSTRAINT [fk] FOREIGN KEY');
  // Unlike an unfinished relationship, one that is gone from the model takes its key along.
  expect(await write(old, { ...old, relationships: [] })).toContain('DROP CONSTRAINT [fk]');
});

test('a script that deletes a foreign key for good says so, and not that it stays', async () => {
  const write = (type: string, column: string): Promise<Model> =>
    modelOfDdl(`CREATE TABLE s.p (id ${type} NOT NULL, CONSTRAINT pk PRIMARY KEY (id));
      CREATE TABLE s.c (p int, ${column} int, CONSTRAINT fk FOREIGN KEY (p) REFERENCES s.p (id));`);
  // `id` becomes BIGINT while `p` stays INT, so the key can't be made again afterwards. The column
  // `a` gives way to `b`, so there is a deletion besides.
  const [old, present] = await Promise.all([write('int', 'a'), write('bigint', 'b')]);
  const notes = ['stays as it is', 'are comments here', 'leaves out the foreign key'];
  const listNotes = async (applyDropStatements: boolean) => {
    const script = await writeAlter(old, present, { applyDropStatements });
    return notes.filter((note) => script.includes(note));
  };
  // As long as the deletions are comments, the key stands, and the script says so.
  expect(await listNotes(false)).toEqual(notes.slice(0, 2));
  // Once they run, the key is gone and can't come back, so only the note that it is left out is
  // true.
  expect(await listNotes(true)).toEqual(notes.slice(2));
});

test('a check that has to wait keeps no other one from staying, also where the model has no ids for them', async () => {
  // Without ids, the checks can only be told apart by what else they have, such as their names.
  const withoutIds = ({ collections = [], ...model }: Model): Model => ({
    ...model,
    collections: collections.map((table) => ({
      ...table,
      chkConstr: listRows(table.chkConstr).map((check) => omit(check, ['id'])) as unknown as Entity['chkConstr'],
    })),
  });
  const old = await modelOfDdl('CREATE TABLE t (a int, b varchar(9), CONSTRAINT c CHECK (a > 0));');
  // `b` goes from text to number, which waits because values could be lost. The new check `d`
  // compares `b` with 2, so it must wait for that.
  const present = await modelOfDdl(
    'CREATE TABLE t (a int, b int, CONSTRAINT c CHECK (a > 0), CONSTRAINT d CHECK (b < 2));',
  );
  const script = await writeAlter(withoutIds(old), withoutIds(present), { applyDropStatements: false });

  // `c` is the same on both sides. No statement may touch it just because its neighbour has to
  // wait.
  expect(listChanges(script)).toEqual([]);
  // As the list above is empty, this can only stand in a comment.
  expect(script).toContain('ADD CONSTRAINT [d]');
});

test('a view without a query joins its tables by the relationship that somebody has drawn since', async () => {
  const present = await modelOfDdl(
    'CREATE TABLE s.a (id int PRIMARY KEY, x int); CREATE TABLE s.b (a int, y int, CONSTRAINT f FOREIGN KEY (a) REFERENCES s.a (id))',
  );
  // The view shows the second column of each table, `x` and `y`, and refers to them by table and
  // column id.
  const shown = (present.collections ?? []).map(({ id, properties = [] }): Field => {
    const { id: ref, name = '' } = properties[1]!;
    return { id: `v${name}`, name, type: 'reference', refType: 'collectionReference', refIdPath: [id, ref], ref };
  });
  const [first] = present.collections ?? [];
  const views: View[] = [{ id: 'v', name: 'v', type: 'object', bucketId: first!.bucketId!, properties: shown }];
  // The old model has the same view and tables, so the relationship is the only difference.
  const old = { ...present, views, relationships: [] };
  const script = await writeAlter(old, { ...present, views }, { matching: 'id' });
  // The view itself is unchanged, but its query is made from the model, and the relationship now
  // gives it a condition for the join. The table with the foreign key comes first.
  expect(script).toMatch(/ALTER VIEW \[s\]\.\[v\][^]*FROM \[s\]\.\[b\]\n.* JOIN \[s\]\.\[a\] ON/);
});
