/*
 * These tests turn SQL into models with modelOfDdl, change copies of those models by spreading or
 * by rewriting their JSON text, and hand them to writeDdl, writeAlter or writeScriptFiles. They
 * then compare statements, comments and warnings, or read the script again and compare the models.
 * Many of them share the model shop, which is read once while the module loads, before a test is
 * registered, so a test has to change a copy and leave shop as it is. Where no format is given,
 * the expected scripts are in the form of SQL Server, with names in brackets.
 */
import { describe, expect, test } from 'vitest';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { turnEntityIntoReference } from '../../../modelling/edits/entityReferences.ts';
import { getEmptyDefinitions } from '../../../modelling/items/newEntities.ts';
import { field } from '../../../testing/documentModels.ts';
import { writeAlter } from '../../../testing/writeAlter.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { modelOfDdl, outlineTables, writeDdl } from '../../../testing/exampleDdl.ts';
import { prepareModel } from '../../scripts/prepareModel.ts';
import { writeScriptFiles } from '../../scripts/scriptFiles.ts';

/**
 * The tests that take this list run once for each dialect, so what they expect has to hold whether
 * names are written in brackets or not. The tests of deactivated items add synapse to it.
 */
const dialects = ['mssql', 'snowflake', 'redshift'];

/** Circles inside of a schema and across two, namesakes, a view on a view, and views that reach into a later schema. */
const shop = await modelOfDdl(`
  CREATE TYPE dbo.Phone FROM nvarchar(25) NOT NULL;
  CREATE TABLE sales.lines (
    orderId int NOT NULL UNIQUE, shop int NOT NULL, place smallint NOT NULL, price decimal(9,2) DEFAULT 0,
    total AS (price * 2),
    CONSTRAINT pk_lines PRIMARY KEY (orderId, shop, place DESC),
    CONSTRAINT ck_price CHECK (price >= 0),
    CONSTRAINT fk_order FOREIGN KEY (orderId, shop) REFERENCES sales.orders (id, shop) ON DELETE CASCADE);
  CREATE TABLE sales.orders (
    id int IDENTITY(10, 5) NOT NULL, shop int NOT NULL, buyer int, phone dbo.Phone NULL DEFAULT 'none',
    placed datetime2(3) CONSTRAINT df_placed DEFAULT GETDATE(),
    CONSTRAINT pk_orders PRIMARY KEY (id, shop), CONSTRAINT uq_orders UNIQUE (buyer, placed),
    CONSTRAINT fk_buyer FOREIGN KEY (buyer) REFERENCES crm.people (id));
  CREATE TABLE crm.people (
    id int NOT NULL PRIMARY KEY, boss int, firstOrder int, mail varchar(max) UNIQUE, phone dbo.Phone NOT NULL,
    CONSTRAINT fk_boss FOREIGN KEY (boss) REFERENCES crm.people (id),
    CONSTRAINT fk_first FOREIGN KEY (firstOrder) REFERENCES sales.lines (orderId));
  CREATE TABLE crm.orders (note nchar(8) DEFAULT 'it''s');
  CREATE INDEX ix_buyer ON sales.orders (buyer DESC, shop) INCLUDE (placed, phone) WHERE (buyer > 0) AND (shop > 1);
  EXEC sp_addextendedproperty 'MS_Description', 'Who buys', 'SCHEMA', crm, 'TABLE', people;
  EXEC sp_addextendedproperty 'MS_Description', 'Where''s it go', 'SCHEMA', crm, 'TABLE', people, 'COLUMN', mail;
  GO
  CREATE VIEW crm.best AS SELECT id FROM crm.buyers
  GO
  CREATE VIEW crm.buyers AS SELECT p.id, o.placed FROM crm.people p JOIN sales.orders o ON o.buyer = p.id
  GO
  EXEC sp_addextendedproperty 'MS_Description', 'Last time', 'SCHEMA', crm, 'VIEW', buyers, 'COLUMN', placed;`);

/**
 * The block pattern crosses line breaks and stops at the first end mark, so two block comments
 * don't swallow the SQL between them. It knows nothing of quoted texts: two hyphens inside of a
 * name or a literal would cut off the rest of that line, so it suits scripts whose names and texts
 * have no such marks.
 */
const withoutComments = (sql: string): string => sql.replace(/\/\*[^]*?\*\/|--.*/g, '');

/**
 * Brackets go first, so that one list of expected names fits every dialect. The optional ADD tells
 * where a foreign key stands: "CONSTRAINT fk_buyer" is written within CREATE TABLE, "ADD
 * CONSTRAINT fk_first" by a later ALTER TABLE. Only constraints whose names start with fk_ are
 * listed, and a script without a match gives an empty list.
 */
const listStatements = (sql: string): readonly string[] =>
  withoutComments(sql)
    .replace(/[[\]]/g, '')
    .match(/CREATE (?:SCHEMA|TYPE|TABLE|VIEW) [\w.]+|(?:ADD )?CONSTRAINT fk_\w+/g) ?? [];

/**
 * Tables are found by collectionName and views by name, tables first. A name that two schemas
 * share, such as orders, gives the first of them in the model, and an unknown name throws, so
 * callers should pass names that occur once.
 */
const idOf = (name: string): string =>
  [...shop.collections!, ...shop.views!].find((item) => (item.collectionName ?? item.name) === name)!.id;

describe('order', () => {
  // The tables form a circle: orders needs people, lines needs orders, and people needs lines
  // through fk_first. That key is cut out and added once sales.lines exists, which lets crm come
  // before sales although the source has sales first. fk_boss leads back to its own table and is
  // added after it. Both views wait for the second schema because buyers reads sales.orders, and
  // best follows buyers because it reads it.
  test('nothing stands above what it needs', async () => {
    expect(listStatements(await writeDdl(shop))).toEqual([
      'CREATE SCHEMA crm',
      'CREATE TYPE dbo.Phone',
      'CREATE TABLE crm.people',
      'CREATE TABLE crm.orders',
      'ADD CONSTRAINT fk_boss',
      'CREATE SCHEMA sales',
      'CREATE TABLE sales.orders',
      'CONSTRAINT fk_buyer',
      'CREATE TABLE sales.lines',
      'CONSTRAINT fk_order',
      'ADD CONSTRAINT fk_first',
      'CREATE VIEW crm.buyers',
      'CREATE VIEW crm.best',
    ]);
  });

  // A table alone brings the type that its columns use and its own foreign keys, even fk_first,
  // whose parent is not in this script. A view alone brings no other view, though best reads
  // buyers.
  test.each([
    [
      'people',
      ['CREATE TYPE dbo.Phone', 'CREATE TABLE crm.people', 'ADD CONSTRAINT fk_boss', 'ADD CONSTRAINT fk_first'],
    ],
    ['best', ['CREATE VIEW crm.best']],
  ])('the script of %s alone', async (name, statements) => {
    const script = await writeDdl(shop, { subject: { level: 'entity', id: idOf(name) } });
    expect(listStatements(script)).toEqual(['CREATE SCHEMA crm', ...statements]);
  });

  test('a container with nothing but a view is written', async () => {
    const views = shop.views!.map((view) => ({ ...view, bucketId: '' }));
    expect(listStatements(await writeDdl({ ...shop, views }))).toContain('CREATE VIEW best');
  });

  test('what comes late goes back to its database', async () => {
    // With a database for each schema, the script is in sales_db by the time fk_first can be
    // added. It has to switch back to crm_db before the ALTER TABLE, and the parent in the other
    // database needs its name in three parts.
    const buckets = shop.buckets!.map((bucket) => ({ ...bucket, databaseName: `${bucket.name}_db` }));
    expect(await writeDdl({ ...shop, buckets }, { format: 'snowflake' })).toContain(
      'USE DATABASE crm_db;\n\nALTER TABLE crm.people ADD CONSTRAINT fk_first FOREIGN KEY (firstOrder) REFERENCES sales_db.sales.lines (orderId);',
    );
  });

  test('a schema that names no database is written into that of all others, whichever comes first', async () => {
    const buckets = shop.buckets!.map((bucket) => (bucket.name === 'crm' ? { ...bucket, databaseName: 'd' } : bucket));
    // Only crm names a database here, so sales has to end up in d as well, though sales comes
    // first in the model. The lookbehind leaves just the rest of each USE DATABASE line, and
    // flat() unwraps the matches, which hold one string each.
    const entered = (await writeDdl({ ...shop, buckets }, { format: 'snowflake' })).matchAll(/(?<=^USE DATABASE ).*/gm);
    expect([...entered].flat()).toEqual(['d;', 'd;']);
  });

  test('each object may have its own file', async () => {
    // With a file for each object, the files follow the order of the model and not that of
    // dependencies: sales.lines comes before sales.orders, which it refers to, and best before
    // buyers, which it reads. The first CREATE in a file tells which object it belongs to.
    const files = await writeScriptFiles({ target, model: shop, kindKey: 'DdlScript' }, { level: 'entity' });
    const first = files.map(({ text }) => listStatements(String(text)).find((each) => each.startsWith('CREATE')));
    expect(first).toEqual([
      ...['SCHEMA sales', 'TABLE sales.lines', 'TABLE sales.orders'].map((each) => `CREATE ${each}`),
      ...['SCHEMA crm', 'TABLE crm.people', 'TABLE crm.orders'].map((each) => `CREATE ${each}`),
      ...['VIEW crm.best', 'VIEW crm.buyers'].map((each) => `CREATE ${each}`),
    ]);
  });
});

// Dropping just the lost column would leave UNIQUE (kind), which is stricter than UNIQUE (state,
// kind): the rows ('CA', 1) and ('NY', 1) are both right, but the second would be refused. So the
// whole key and the whole index become comments.
test.each([
  ['inside of a column', 'code', 'The table has no column state.code, and without it'],
  ['inside of its type', 'zip', 'The table has no column home.zip, and without it'],
  ['nowhere', 'gone', 'One of its columns is gone, and without that'],
])('a key or an index that leads %s is left out with the reason, and never written shorter', async (_, keyId, why) => {
  const model = await modelOfDdl(`CREATE TABLE tax (state json, kind int, CONSTRAINT uq UNIQUE (state, kind));
    CREATE UNIQUE INDEX ix ON tax (state, kind);`);
  const [tax] = model.collections!;
  const [state, kind] = tax!.properties!;
  // The three ids of the cases differ in where they can be found: code becomes a child of the JSON
  // column state, zip lies in the definition that the column home refers to, and gone belongs to
  // no field.
  const [code, zip] = ['code', 'zip'].map((name): Field => ({ id: name, name, type: 'string' })) as [Field, Field];
  const address: Field = { id: 'address', name: 'address', type: 'document', properties: [zip] };
  const refIdPath = [model.id, model.definitions!.id, address.id];
  const home: Field = { id: 'home', name: 'home', type: 'reference', refType: 'model', ref: address.id, refIdPath };
  // The key and the index both store their columns as keyId, so one replacement in the JSON text
  // redirects both. The id of the column itself stands under another property and stays, so state
  // remains a column of the table.
  const keyed = JSON.parse(JSON.stringify(tax).replaceAll(`"keyId":"${state!.id}"`, `"keyId":"${keyId}"`)) as Entity;
  const script = await writeDdl({
    ...model,
    collections: [{ ...keyed, properties: [{ ...state!, properties: [code] }, home, kind!] }],
    definitions: { ...model.definitions!, properties: [address] },
  });

  const reason = `${why} this would refuse rows that are right.`;
  // The commented key still shows what is left of it, [kind], with the reason behind it on the
  // same line, while the index has the reason on a line above.
  expect(script).toContain(`\n\t-- CONSTRAINT [uq] UNIQUE ([kind]) /* ${reason} */`);
  expect(script).toContain(`\n-- ${reason}\n-- CREATE UNIQUE`);
});

test('a foreign key names its columns in the order of the key that it refers to', async () => {
  // The source lists the pairs as y to b and x to a, while the primary key is (a, b). The writer
  // sorts by the key, and each column has to move along with its partner: x stays with a and y
  // with b. Sorting one side alone would link the wrong columns.
  const model = await modelOfDdl(`CREATE TABLE p (a int, b int, PRIMARY KEY (a, b));
    CREATE TABLE c (x int, y int, CONSTRAINT fk FOREIGN KEY (y, x) REFERENCES p (b, a));`);
  expect(await writeDdl(model)).toContain('FOREIGN KEY ([x], [y]) REFERENCES [dbo].[p] ([a], [b])');
});

test.each(['inline', 'separate'] as const)(
  '%s: the comment of a foreign key names a switched-off column',
  async (choice) => {
    const model = await modelOfDdl(`CREATE TABLE p (a int, b int, PRIMARY KEY (a, b));
    CREATE TABLE c (x int, y int, CONSTRAINT fk FOREIGN KEY (x, y) REFERENCES p (a, b));`);
    const [p, c] = model.collections as [Entity, Entity];
    // Only y is off, but a key over x alone would not match the primary key of two columns. The
    // whole constraint turns into a comment, which still has to name both columns, wherever the
    // choice puts the constraint.
    const collections = [p, { ...c, properties: [c.properties![0]!, { ...c.properties![1]!, isActivated: false }] }];
    expect(await writeDdl({ ...model, collections }, { choices: { foreignKeys: choice } })).toMatch(
      /-- .*CONSTRAINT \[fk\] FOREIGN KEY \(\[x\], \[y\]\) REFERENCES \[dbo\]\.\[p\] \(\[a\], \[b\]\)/,
    );
  },
);

describe('read again', () => {
  // The same choice goes to all four kinds of constraints, and the outline of the tables has to
  // come back equal either way, so neither form may lose a constraint or its details.
  test.each(['inline', 'separate'] as const)('SQL Server with %s constraints gives the same model', async (choice) => {
    const choices = { primaryKeys: choice, uniqueKeys: choice, foreignKeys: choice, checkConstraints: choice };
    const script = await writeDdl(shop, { choices });
    const again = await modelOfDdl(script);

    expect(outlineTables(again)).toEqual(outlineTables(shop));
    expect(again.definitions?.properties?.map(({ name }) => name)).toEqual(['Phone']);
    // Within CREATE TABLE, the lines start with a tab. A constraint keyword on such a line
    // therefore shows the inline form, and the separate form must have none.
    expect(/^\t.*(?:PRIMARY|UNIQUE|CHECK|FOREIGN)/m.test(script)).toBe(choice === 'inline');
    // The type Phone is NOT NULL, and in SQL Server a column that says nothing takes that from its
    // type. The column phone allows nulls, so NULL has to be written out.
    expect(script).toContain("[phone] [dbo].[Phone] NULL DEFAULT N'none'");
  });

  test('a table comes behind the schema of its history, and behind that history', async () => {
    const write = (name: string, history: string): string =>
      `CREATE TABLE ${name} (id int PRIMARY KEY, a datetime2 GENERATED ALWAYS AS ROW START, b datetime2 GENERATED ALWAYS AS ROW END,
        PERIOD FOR SYSTEM_TIME (a, b)) WITH (SYSTEM_VERSIONING = ON (HISTORY_TABLE = ${history}));`;
    // Neither the schema past nor the table old_u exists yet when the source first names it. The
    // script has to turn both around: past before t, and old_u before u. No CREATE TABLE is
    // expected for past.t, since SQL Server makes a missing history table itself, but its schema
    // has to be there.
    const model = await modelOfDdl(
      `${write('t', 'past.t')}${write('u', 'dbo.old_u')}CREATE TABLE old_u (id int); CREATE SCHEMA past;`,
    );
    expect((await writeDdl(model)).match(/^CREATE (?:SCHEMA|TABLE) \S+/gm)).toEqual([
      'CREATE SCHEMA [past]',
      'CREATE TABLE [dbo].[t]',
      'CREATE TABLE [dbo].[old_u]',
      'CREATE TABLE [dbo].[u]',
    ]);
  });

  test('the database is the one that the script builds in, not the one that it starts from', async () => {
    // Three databases could be meant here, and the one in use when the table is created counts. In
    // the second script, that one is a variable of the client, so no USE is written at all, not
    // even for master.
    const model = await modelOfDdl('USE master; CREATE DATABASE shop; USE shop; CREATE TABLE t (a int)');
    expect(await writeDdl(model)).toMatch(/USE \[shop\]\nGO\n\nCREATE TABLE \[dbo\]\.\[t\]/);
    expect(await writeDdl(await modelOfDdl('USE master; USE $(name); CREATE TABLE t (a int)'))).not.toContain('USE');
  });

  // Each case pairs a source with a piece of the script. The quoted 'NULL' has to stay a text and
  // must not become the keyword. A view keeps its list of names where the query would give others:
  // over "SELECT a AS b" the name a would be lost without the list. The last view has no list in
  // its source and gets none.
  test.each([
    [
      "CREATE TABLE t (a varchar(9) DEFAULT ('Smith(Jr)'), b char DEFAULT '', c char(4) DEFAULT 'NULL')",
      "[a] VARCHAR(9) DEFAULT N'Smith(Jr)', [b] CHAR(1) DEFAULT N'', [c] CHAR(4) DEFAULT N'NULL'",
    ],
    ['CREATE TABLE t (a int PRIMARY KEY NONCLUSTERED)', 'PRIMARY KEY NONCLUSTERED ([a])'],
    [
      `CREATE TABLE t (a datetime2 GENERATED ALWAYS AS ROW START HIDDEN, b datetime2 GENERATED ALWAYS AS ROW END,
        PERIOD FOR SYSTEM_TIME (a, b)) WITH (SYSTEM_VERSIONING = ON (HISTORY_TABLE = old.t))`,
      'START HIDDEN, [b] DATETIME2 GENERATED ALWAYS AS ROW END, PERIOD FOR SYSTEM_TIME([a], [b]) ) WITH ( SYSTEM_VERSIONING=ON (HISTORY_TABLE=[old].[t]) )',
    ],
    [
      'CREATE TABLE t (a geometry); CREATE SPATIAL INDEX i ON t (a) USING GEOMETRY_GRID WITH (BOUNDING_BOX = (-1, 0, 8, 9))',
      'USING GEOMETRY_GRID WITH ( BOUNDING_BOX = ( XMIN=-1,YMIN=0,XMAX=8,YMAX=9 ) )',
    ],
    ['CREATE TABLE t (a int, b int); CREATE VIEW v (b, a) AS SELECT a, b FROM t', '[v] ( [b], [a] ) AS'],
    ['CREATE TABLE t (a int); CREATE VIEW v (a) AS SELECT a AS b FROM t', '[v] ( [a] ) AS'],
    ['CREATE TABLE t (a int); CREATE VIEW v (a) AS SELECT max(a) AS b FROM t', '[v] ( [a] ) AS'],
    ['CREATE TABLE t (a int); CREATE VIEW v (t) AS SELECT t.a FROM t, t u', '[v] ( [t] ) AS'],
    ['CREATE TABLE t (a int, b int); CREATE VIEW v (c, d) AS SELECT * FROM t', '[v] ( [c], [d] ) AS'],
    ['CREATE TABLE t (a int); CREATE VIEW v AS SELECT a AS b, a c, d = a, * FROM t', '[v] AS'],
  ])('%s survives two rounds', async (sql, written) => {
    const script = await writeDdl(await modelOfDdl(sql));
    // Blanks are squashed so that an expected piece may run over several lines. The comparison
    // after it is exact: writing what was read from the script has to give the same text again,
    // character by character.
    expect(script.replace(/\s+/g, ' ')).toContain(written);
    expect(await writeDdl(await modelOfDdl(script))).toBe(script);
  });

  test.each(dialects)('%s: a name stays a name', async (format) => {
    // Each part could end a name early somewhere: the bracket and the quotes in names and
    // literals, the comment marks where a name stands in a comment, and GO on a line of its own,
    // where SQL Server clients split batches. The "$&" would insert the matched text if a name
    // were passed to replace() as the replacement.
    const tail = ` ]"'*/ /* -- \\\nGO\n$&;DROP TABLE x`;
    const nameKeywords = ['name', 'code', 'collectionName', 'constraintName', 'indxName', 'description'];
    // Used as a replacer of JSON.stringify, this reaches names at every depth and skips empty
    // ones. Queries are not among the keywords, so views would still ask for the old names. That
    // is why the model goes in without views.
    const rename = (key: string, value: unknown) =>
      nameKeywords.includes(key) && value ? `${String(value)}${tail}` : value;
    const odd = JSON.parse(JSON.stringify({ ...shop, views: [] }, rename)) as Model;
    const listNames = (model: Model) => outlineTables(model).filter((line) => /^(?:table|key|reference) /.test(line));

    // The second model has the column shop of sales.orders switched off, which puts an odd name
    // into comments as well. That column is part of a primary key and of a foreign key, so the
    // names of keys are compared for the first model only.
    for (const model of [odd, switchOff(odd, shop.collections![1]!.properties![1]!.id)]) {
      const script = await writeDdl(model, { format });
      expect(format === 'mssql' && /^GO\n\$&/m.test(script)).toBe(false);
      const again = await modelOfDdl(script, format);
      // The script may order tables differently from the model, so both lists are sorted before
      // they are compared. Columns that are off are not counted, as the script has them only in
      // comments.
      const columnsOf = ({ collections = [] }: Model) =>
        collections.flatMap(({ properties = [] }) =>
          properties.flatMap((field) => (field.isActivated ? field.name : [])),
        );
      expect(columnsOf(again).toSorted()).toEqual(columnsOf(model).toSorted());
      if (model === odd) expect(listNames(again)).toEqual(listNames(odd));
    }
  });
});

test('a client that replaces variables finds them in names, and none in texts', async () => {
  const model = await modelOfDdl(`CREATE TABLE $(Schema).t (a varchar(50) DEFAULT 'at $(HOME)');
    EXEC sp_addextendedproperty 'MS_Description', 'in $(HOME)', 'SCHEMA', '$(Schema)', 'TABLE', 't'`);
  // sqlcmd replaces $(…) inside of string literals, too. The schema should be replaced, so
  // $(Schema) stays whole, while a text with $(HOME) has to be written in a way that the pattern
  // no longer finds. Reading the script again must still give the full text for the default and
  // the description.
  const script = await writeDdl(model);
  expect(new Set(script.match(/\$\(\w+\)/g))).toEqual(new Set(['$(Schema)']));
  const [table] = (await modelOfDdl(script)).collections!;
  expect(table).toMatchObject({ description: 'in $(HOME)', properties: [{ default: 'at $(HOME)' }] });
});

test.each([
  ['v (b, a) AS SELECT x, y', 'v (b, a) AS SELECT x, y'],
  ['v AS SELECT x, y AS z', 'v AS SELECT x, y AS z'],
  ['v (b) AS SELECT max(x)', 'v (b) AS SELECT max(x)'],
  ['v (b, c, d) AS SELECT *', 'v (b, c, d) AS SELECT *'],
])('the names in %s stand over the same values, wherever their rows are', async (view, written) => {
  const model = await modelOfDdl(`CREATE TABLE t (x int, y int, z int); CREATE VIEW ${view} FROM t`, 'redshift');
  // The rows of the view are turned around while its query stays the same. If names were written
  // simply in the order of the rows, "v (b, a) AS SELECT x, y" would become "v (a, b)" and put
  // each name over the wrong value.
  const views = model.views!.map((each) => ({ ...each, properties: each.properties!.toReversed() }));
  const script = await writeDdl({ ...model, views }, { format: 'redshift' });
  // Line breaks become blanks, and blanks just inside of parentheses go, so that a list written
  // over several lines can be compared with the one-line form.
  expect(script.replaceAll(/\s+/g, ' ').replaceAll(/(?<=\() | (?=\))/g, '')).toContain(`${written} FROM t`);
});

test('a column of a view that is off is left out of its query', async () => {
  const model = await modelOfDdl('CREATE TABLE t (x int, y int, z int); CREATE VIEW v AS SELECT x, y, z FROM t');
  // The second row of the view is y. Its name moves into a comment behind the last column, so no
  // comma is left dangling between x and z.
  const off = switchOff(model, model.views![0]!.properties![1]!.id);
  expect(await writeDdl(off)).toContain('SELECT x, z /* y */ FROM t');

  // Some plugins can't write comments.
  const prepared = prepareModel({ target, model: off, kind: { name: 'SQL' }, options: {}, keepsDeactivated: false });
  // With keepsDeactivated off, y disappears without a comment, and its row goes as well:
  // toMatchObject compares the length of arrays, so two empty objects stand for exactly two rows.
  expect(prepared.views).toMatchObject([{ selectStatement: 'SELECT x, z FROM t', properties: [{}, {}] }]);
});

test('a view alone names the columns below its own names, since its table may have them in another order', async () => {
  // The names x and y stand over a star, so they depend on the order of the columns in t. If the
  // script makes t itself, that order is known and the star may stay. For the view alone, the star
  // is replaced by a and b, so that x can't land on b in a table built as (b, a).
  const model = await modelOfDdl('CREATE TABLE t (a int, b int); CREATE VIEW v (x, y) AS SELECT * FROM t');
  const subject = { level: 'entity', id: model.views![0]!.id } as const;
  expect(await writeDdl(model, { format: 'redshift' })).toContain('AS SELECT * FROM t');
  expect(await writeDdl(model, { format: 'redshift', subject })).toContain('AS SELECT a, b FROM t');
});

test('the columns of a view keep their comments', async () => {
  expect(await writeDdl(shop)).toContain("N'Last time', N'SCHEMA', N'crm', N'VIEW', N'buyers', N'COLUMN', N'placed'");
});

// Only what the model could know is reported. In the third case, crm.gone is missing, so g.id is
// not reported on top of it, but o.lost is, since sales.orders is known. Aliases, common table
// expressions, index hints, system tables and names in other databases are no gaps. In the
// datediff with three operands, day is a part of a date, as in findDateParts.
test.each([
  ['SELECT o.id, o.lost FROM sales.orders o WHERE o.shop > now()', ['lost']],
  ['SELECT id, lost AS place, NULL, 1 FROM sales.orders', ['lost']],
  ['SELECT g.id, o.lost FROM crm.gone g JOIN sales.orders o ON o.id = g.id', ['crm.gone', 'lost']],
  ["SELECT id, date '2020-01-01' AS day, 'new' state, lost FROM sales.orders ORDER BY lost", ['lost']],
  [
    'SELECT id FROM crm.people WHERE gone = 1 AND NOT spent OR lower(lost) IN (SELECT note FROM crm.orders)',
    ['gone', 'spent', 'lost'],
  ],
  [
    "SELECT id, count(*) n FROM sales.orders WHERE placed > date '2020-01-01' AND datediff(day, placed, f(days => 1)) > 9 ORDER BY n",
    [],
  ],
  [
    "SELECT p.id FROM crm.people p WITH (INDEX(ix), nolock) JOIN sales.orders (nolock) ON buyer = id WHERE mail = N'a'",
    [],
  ],
  ['SELECT a, p.b FROM crm.people AS p (a, b) WHERE b > 1 AND p.a < 3', []],
  ['SELECT id FROM crm.people USE INDEX (ix) WHERE id > 1 AND gone > utc_date', ['gone']],
  ['SELECT orders.amount FROM (SELECT count(*) AS amount FROM sales.orders) orders', []],
  ['SELECT t.id, d.depth FROM sys.tables t, other.crm.gone g, dual, pg_class, (VALUES (1), (2)) d (depth)', []],
  ['WITH tree (id, depth) AS (SELECT id, 0 FROM crm.people) SELECT tree.depth FROM tree', []],
  ['SELECT b.id, b.any FROM crm.best b', []],
  ['SELECT level, id, metadata$filename FROM crm.people CONNECT BY id = PRIOR id', []],
  ['WITH a AS (SELECT id AS b FROM crm.people) SELECT b, a.b, c.d FROM a, f(1) c JOIN crm.orders ON note = b', []],
])('a script tells of %s that the model lacks %j', async (selectStatement, names) => {
  const views = [...shop.views!, { id: 'v', name: 'v', selectStatement }];
  // The lookbehind takes just the list behind the sentence. A script without that sentence gives
  // undefined, which becomes the empty list that the cases without gaps expect.
  const told = /(?<=doesn't have: ).*/.exec(await writeDdl({ ...shop, views }))?.[0];
  expect(told?.split(', ') ?? []).toEqual(names);
});

// The script writes codes, so a check with the name CourseID would fail where the column is
// course_id. In the second case, day is the name of one column but also the code of another, so it
// is valid and not reported. Title names a unit or a type in the last two cases, and what stands
// behind the comment mark doesn't count.
test.each([
  ['CourseID > 0 AND length(Title) > 1', ['CourseID']],
  ['[CourseID] IS NOT NULL AND day > 1', ['CourseID']],
  ["course_id > datediff(title, starts, ends) AND starts::title > date '2020-01-01'", []],
  ["starts + INTERVAL '1' title > CAST(starts AS title) -- CourseID > 0", []],
])('a script tells of the check %s that it has the business names %j', async (constrExpression, names) => {
  const properties = [
    { id: 'a', name: 'CourseID', code: 'course_id', type: 'numeric' },
    { id: 'b', name: 'Title', code: 'course_title', type: 'numeric' },
    { id: 'c', name: 'Start day', code: 'day', type: 'numeric' },
    { id: 'd', name: 'Day', code: 'starts', type: 'numeric' },
  ];
  // The foreign keys of shop are taken out, since the tables that they link are not in this model.
  const table = { id: 't', collectionName: 't', properties, chkConstr: [{ id: 'c', constrExpression }] };
  const told = /(?<=doesn't know: ).*/.exec(await writeDdl({ ...shop, collections: [table], relationships: [] }))?.[0];
  expect(told?.split(', ') ?? []).toEqual(names);
});

test('what is ignored is gone', async () => {
  const keywords = [
    'primaryKeys',
    'foreignKeys',
    'uniqueKeys',
    'checkConstraints',
    'columnDefaultValues',
    'tableComments',
    'columnComments',
  ];
  // The model shop has at least one of each kind, among them ck_price, uq_orders and the
  // description of people, so their absence comes from the choices. Constraints written on a
  // column, such as the UNIQUE of orderId, have to go as well.
  const script = await writeDdl(shop, { choices: Object.fromEntries(keywords.map((keyword) => [keyword, 'ignore'])) });
  expect(withoutComments(script)).not.toMatch(/PRIMARY|FOREIGN|UNIQUE|CHECK|DEFAULT|MS_Description/);
});

test('an unknown dialect is refused with a sentence', async () => {
  await expect(writeDdl(shop, { format: 'ingres' })).rejects.toThrow('DDL can\'t be written for "ingres"');
});

/** Everything with an id, or only the item with this one. */
const switchOff = (model: Model, id?: string): Model =>
  JSON.parse(JSON.stringify(model), (_, value: unknown) =>
    isRecord(value) && value['id'] && (id ?? value['id']) === value['id'] ? { ...value, isActivated: false } : value,
  ) as Model;

describe.each([...dialects, 'synapse'])('deactivated items in %s', (format) => {
  // Two copies of the view buyers with ids of their own, so that switchOff can turn off each view
  // by itself. The rows of their columns are shared with buyers and keep the same ids, so
  // switching off one column does so in all three.
  const made = { ...shop.views![1]!, id: 'made', name: 'made', code: '', selectStatement: '' };
  const model = { ...shop, views: [...shop.views!, made, { ...made, id: 'dual', name: 'dual', duality: true }] };

  test('with all of them off, nothing is left but comments', async () => {
    expect(withoutComments(await writeDdl(switchOff(model), { format })).trim()).toBe('');
  });

  test('with any one off, the rest is sound', async () => {
    // The ids are taken from the JSON text, so fields, keys, indexes, relationships and schemas
    // are covered, not just tables. The set drops repeated ids, such as those of the columns that
    // the copied views share, and each id left costs one whole script.
    const ids = new Set(JSON.stringify(model).match(/(?<="id":")[^"]+/g));
    for (const id of ids) {
      const script = withoutComments(await writeDdl(switchOff(model, id), { format }));
      // The pattern looks for what a removed item leaves behind: doubled commas, a comma next to a
      // parenthesis or before FROM, an empty list such as "()" other than that of GETDATE(), and a
      // line in a table whose predecessor lacks its comma. So "(a, , b)" and "(a, )" both fail.
      expect(script).not.toMatch(
        /,\s*,|\(\s*,|,\s*\)|,\s*FROM|SELECT\s+FROM|(?<!GETDATE)\(\s*\)|[^(,\s]\s*\n\t(?:CONSTRAINT|\[)(?<!SELECT\s+\[)/,
      );

      // A foreign key that is still there needs as many columns on its own side as on the other,
      // and its parent has to be made by the same script. Switching off one column of fk_order
      // must therefore take away the whole key, not one side of a pair.
      const keys = [...script.matchAll(/FOREIGN KEY \((.*?)\) REFERENCES (\S+) \((.*?)\)/g)];
      for (const [, own = '', parent, referenced = ''] of keys) {
        expect(own.split(',')).toHaveLength(referenced.split(',').length);
        expect(script).toContain(`CREATE TABLE ${parent}`);
      }
    }
  });

  // The number is the place of the table in shop: 0 is sales.lines and 1 is sales.orders.
  test.each([
    ['price', 0],
    ['shop', 1],
    ['placed', 1],
    ['buyer', 1],
  ])('no column, key, check or index names %s when it is off', async (name, place) => {
    const entity = shop.collections![place]!;
    const { id } = entity.properties!.find((field) => field.name === name)!;
    // The script is limited to one table, because the same name occurs elsewhere: sales.lines has
    // a column shop, too, and the view buyers has placed.
    const subject = { level: 'entity', id: entity.id } as const;
    const script = await writeDdl(switchOff(model, id), { format, subject });
    // An underscore counts as a part of a word, so names like fk_buyer or df_placed don't match.
    // Outside of comments the column must be gone, yet the whole script still has to mention it,
    // so that a reader sees what was left out.
    expect(withoutComments(script)).not.toMatch(new RegExp(`\\b${name}\\b`));
    expect(script).toContain(name);
  });
});

// The column t.a is off, while u.a stays. The view gone filters by t.a and can't do without it,
// and needy falls with it. The view sound reads u.a and is untouched. The view shown only lists
// the column, so it loses c and stays, and so does above, which lists c. The view lost filters by
// c and has to go.
test('a view goes with a column that its query needs, whatever other tables have, and says so', async () => {
  const model = await modelOfDdl(`CREATE TABLE t (id int, a int); CREATE TABLE u (id int, a int);
    GO
    CREATE VIEW gone AS SELECT u.id FROM t JOIN u ON t.id = u.id WHERE t.a > 0
    GO
    CREATE VIEW needy AS SELECT id FROM gone
    GO
    CREATE VIEW sound AS SELECT u.a, t.id AS b FROM t JOIN u ON t.id = u.id
    GO
    CREATE VIEW shown AS SELECT id, a AS c FROM t
    GO
    CREATE VIEW above AS SELECT c, id FROM shown
    GO
    CREATE VIEW lost AS SELECT id FROM shown WHERE c > 0`);
  const script = await writeDdl(switchOff(model, model.collections![0]!.properties![1]!.id));
  expect(script.match(/^.*\bVIEW\b.*|.*leaves out.*/gm)).toEqual([
    '-- The script leaves out the view gone, since its query needs what is deactivated: a.',
    '-- CREATE VIEW [dbo].[gone]',
    '-- The script leaves out the view needy: it needs the view gone.',
    '-- CREATE VIEW [dbo].[needy]',
    'CREATE VIEW [dbo].[sound]',
    'CREATE VIEW [dbo].[shown]',
    'CREATE VIEW [dbo].[above]',
    '-- The script leaves out the view lost, since its query needs what is deactivated: c.',
    '-- CREATE VIEW [dbo].[lost]',
  ]);
  expect(script).toContain('SELECT id /* c */ FROM shown');
});

describe('a view without a query of its own', async () => {
  const read = await modelOfDdl(`
    CREATE TABLE k (a int, b int, n int, PRIMARY KEY (a, b));
    CREATE TABLE c (a int, b int, x int, FOREIGN KEY (a, b) REFERENCES k (a, b));
    GO
    CREATE VIEW v AS SELECT k.n, c.x FROM k, c`);
  // Without a stored query, the writer has to build one from the columns of the view, and it finds
  // the join in the foreign key from c to k.
  const model = { ...read, views: read.views!.map((view) => omit(view, ['selectStatement'])) };
  const [k, c] = model.collections!;

  // The join needs both pairs, a with a and b with b. With either end of the first pair off,
  // joining by b alone would bring together rows that don't belong to each other, so the view is
  // left out.
  test.each([
    ['a part of the key', k!.properties![0]!.id],
    ['a column that refers to it', c!.properties![0]!.id],
  ])('goes with %s that joins its tables', async (_name, id) => {
    expect(await writeDdl(switchOff(model, id))).toContain(
      '-- The script leaves out the view v, since its query needs what is deactivated: a.\n-- CREATE VIEW',
    );
  });

  // Here the columns are all active, and only the constraint is missing from the script. The rows
  // still belong together in the same way, so both pairs stay in the join.
  test.each([
    ['deactivated', switchOff(model, model.relationships![0]!.id), {}],
    ['left out of the script', model, { foreignKeys: 'ignore' }],
  ] as const)('joins its tables as before when their foreign key is %s', async (_name, written, choices) => {
    const script = await writeDdl(written, { choices });
    // The pattern accepts no hyphen before the words, so a foreign key in a line comment is
    // allowed and an active one is not.
    expect(script).not.toMatch(/^[^-\n]*FOREIGN KEY/m);
    expect(script).toContain('LEFT JOIN [dbo].[k] ON [dbo].[c].[a] = [dbo].[k].[a] AND [dbo].[c].[b] = [dbo].[k].[b]');
  });
});

test('a view goes with a table that its query needs, whatever other schemas have, and so do views of it', async () => {
  const model = await modelOfDdl(`CREATE TABLE a.t (id int); CREATE TABLE b.t (id int);
    GO
    CREATE VIEW b.both AS SELECT o.id FROM b.t o JOIN a.t n ON n.id = o.id
    GO
    CREATE VIEW b.gone AS SELECT id FROM a.t
    GO
    CREATE VIEW b.above AS SELECT id FROM b.gone`);
  const [table, ...others] = model.collections!;
  // Only a.t is off. The table b.t has the same name and columns but can't stand in for it, so
  // "both" goes although one of its two tables is still there. The view above reads no table
  // itself and gets the other reason, the missing view.
  const off = { ...model, collections: [{ ...table!, isActivated: false }, ...others] };
  expect((await writeDdl(off)).match(/^CREATE VIEW.*|.*leaves out.*/gm)).toEqual([
    '-- The script leaves out the view both, since its query needs what is deactivated: t.',
    '-- The script leaves out the view gone, since its query needs what is deactivated: t.',
    '-- The script leaves out the view above: it needs the view gone.',
  ]);
  // All of them stay in the database.
  expect(await writeAlter(model, off, { format: 'redshift' })).not.toMatch(/^DROP/m);
});

test('a type of rows keeps its primary key, and columns that are unique alone', async () => {
  const model = await modelOfDdl(
    'CREATE TYPE dbo.Pairs AS TABLE (a int, b int NOT NULL, c int, PRIMARY KEY CLUSTERED (a ASC, b), UNIQUE (c)); CREATE TABLE t (a int)',
  );
  // The source doesn't say NOT NULL for a, but a column of a primary key can't be null, so the
  // script spells it out. The unique constraint covers c alone and moves onto the column, while
  // the key has two columns and needs a line of its own.
  expect(await writeDdl(model)).toContain(
    'AS TABLE (\n\t[a] INT NOT NULL,\n\t[b] INT NOT NULL,\n\t[c] INT UNIQUE,\n\tPRIMARY KEY ([a], [b])\n)',
  );
});

test('a schema gets one type of a name, even if several tables and the model have one', async () => {
  const model = await modelOfDdl(
    'CREATE TYPE Code FROM int; CREATE TABLE a (c Code); CREATE TABLE b (c Code); CREATE TABLE hr.b (p int)',
  );
  const collections = model.collections!.map((entity): Entity => {
    const block = `types of ${entity.id}`;
    // Each table gets its own code and Phone, both CHAR, next to the type Code of the model, which
    // is an INT.
    const types = ['code', 'Phone'].map((name) => ({ id: entity.id + name, name, type: 'string', childType: 'char' }));
    const fields = types.map(({ id, name }): Field => {
      const refIdPath = [entity.id, block, id];
      return { id: `${id} here`, name: `own ${name}`, type: 'reference', refType: 'internal', ref: id, refIdPath };
    });
    return { ...entity, properties: fields, definitions: { id: block, properties: types } };
  });
  const script = await writeDdl({ ...model, collections });
  // In dbo, the name Code is taken by the type of the model, whatever the case of its letters, so
  // "own code" falls back to plain CHAR. The first table's Phone becomes a type, and the second
  // table's falls back to CHAR. The schema hr has neither name yet and gets both. The pattern ends
  // at the last word character, which is why the closing brackets are cut off.
  expect(script.match(/CREATE TYPE .*|\[own.*\w/g)).toEqual([
    'CREATE TYPE [dbo].[Code] FROM INT',
    'CREATE TYPE [dbo].[Phone] FROM CHAR',
    '[own code] CHAR',
    '[own Phone] [dbo].[Phone',
    '[own code] CHAR',
    '[own Phone] CHAR',
    'CREATE TYPE [hr].[code] FROM CHAR',
    'CREATE TYPE [hr].[Phone] FROM CHAR',
    '[own code] [hr].[code',
    '[own Phone] [hr].[Phone',
  ]);
});

test('a type that is another type of rows by now has the columns of that', async () => {
  const model = await modelOfDdl(
    'CREATE TYPE dbo.Place AS TABLE (a int); CREATE TYPE dbo.Address AS TABLE (b int); CREATE TABLE t (a int)',
  );
  const { id = '', properties: [place, address] = [] } = model.definitions!;
  const refIdPath = [model.id, id, address!.id];
  // The reference keeps the id of Place but leads to Address, so the script has to follow it:
  // Place gets the column b of Address and no longer its own a.
  const reference: Field = { id: place!.id, name: 'Place', type: 'reference', refType: 'model', refIdPath };
  const definitions = { ...model.definitions!, properties: [reference, address!] };
  expect(await writeDdl({ ...model, definitions })).toContain('[Place] AS TABLE (\n\t[b] INT\n)');
});

test('a table is made without what calls a function that its import has left out', async () => {
  // The import sees that next_code is created in the dump, but a new database won't have it, so
  // the default that calls it becomes a comment. The function own is not defined in the dump, so
  // nothing is known to be missing, and its default stays.
  const createFunction = "CREATE FUNCTION public.next_code() RETURNS text LANGUAGE sql AS $$ SELECT 'x' $$;";
  const columns = 'a text DEFAULT public.next_code(), b text DEFAULT public.own(), CHECK (a <> next_code())';
  const model = await modelOfDdl(`${createFunction} CREATE TABLE public.t (${columns});`, 'postgres');
  expect((await writeDdl(model, { format: 'snowflake' })).split('\n').slice(3, -1)).toEqual([
    '\ta VARCHAR /* No DEFAULT public.next_code(): the database has no public.next_code. */,',
    '\tb VARCHAR DEFAULT public.own()',
    '\t-- CHECK (a <> next_code()) /* The database has no checks. */',
  ]);
});

test('schemas come before the types and sequences in them, also where foreign keys lead in a circle', async () => {
  const model = await modelOfDdl(`
    CREATE SCHEMA crm;
    GO
    CREATE SCHEMA shop;
    GO
    CREATE TYPE crm.email FROM varchar(90);
    CREATE TYPE shop.money FROM int;
    CREATE SEQUENCE crm.numbers AS int;
    CREATE TABLE shop.orders (id int PRIMARY KEY DEFAULT NEXT VALUE FOR crm.numbers, buyer int, mail crm.email);
    CREATE TABLE crm.people (id int PRIMARY KEY, latest int REFERENCES shop.orders (id), credit shop.money);
    ALTER TABLE shop.orders ADD FOREIGN KEY (buyer) REFERENCES crm.people (id);`);
  // The tables depend on each other across both schemas, and so do their types and the sequence.
  // Running with the schemas in both orders shows that the result doesn't hang on which one the
  // model lists first.
  for (const buckets of [model.buckets ?? [], (model.buckets ?? []).toReversed()]) {
    const script = await writeDdl({ ...model, buckets }, { format: 'mssql' });
    // Maps each created object to its place among the CREATE statements, so "SCHEMA [crm]" has a
    // smaller number than "TYPE [crm].[email]". A later object that is missing counts as -1 below,
    // which makes the comparison fail instead of passing unnoticed.
    const places = new Map(
      [...script.matchAll(/CREATE (\w+ \[\w+\](?:\.\[\w+\])?)/g)].map(([, name], place) => [name, place] as const),
    );
    for (const [earlier, later] of [
      ['SCHEMA [crm]', 'TYPE [crm].[email]'],
      ['SCHEMA [shop]', 'TYPE [shop].[money]'],
      ['SEQUENCE [crm].[numbers]', 'TABLE [shop].[orders]'],
    ])
      expect(places.get(earlier), `${earlier} in ${script}`).toBeLessThan(places.get(later) ?? -1);
    // Moving a schema forward must not write it a second time where its tables are.
    expect(script.match(/CREATE SCHEMA/g)).toHaveLength(2);
  }
});

test('a type stays in the schema that its script names, under the name that this has by now', async () => {
  const model = await modelOfDdl(`CREATE SCHEMA hr
    GO
    CREATE SCHEMA sales
    GO
    CREATE TYPE dbo.Name FROM nvarchar(50)
    GO
    CREATE TYPE sales.Flag FROM bit
    GO
    CREATE TYPE sales.Free FROM bit
    GO
    CREATE TABLE hr.people (name dbo.Name, isNew sales.Flag)
    GO
    CREATE TABLE sales.buyers (name dbo.Name)`);
  const list = (script: string) => script.match(/^(?:CREATE|\t\[).*/gm);
  // The schema sales comes before hr, though it is declared later, because hr.people uses
  // sales.Flag. That type waits until a table needs it, while Free, which no column uses, is
  // written along with its own schema.
  const written = [
    'CREATE SCHEMA [sales]',
    'CREATE TYPE [dbo].[Name] FROM NVARCHAR(50)',
    'CREATE TYPE [sales].[Free] FROM BIT',
    'CREATE TABLE [sales].[buyers] (',
    '\t[name] [dbo].[Name]',
    'CREATE SCHEMA [hr]',
    'CREATE TYPE [sales].[Flag] FROM BIT',
    'CREATE TABLE [hr].[people] (',
    '\t[name] [dbo].[Name],',
    '\t[isNew] [sales].[Flag]',
  ];
  expect(list(await writeDdl(model))).toEqual(written);

  // Only the schema is renamed, not the types. They have to follow it, so each line that names
  // sales is expected with shop instead.
  const buckets = model.buckets!.map((bucket) =>
    bucket.name === 'sales' ? { ...bucket, name: 'shop', code: 'shop' } : bucket,
  );
  expect(list(await writeDdl({ ...model, buckets }))).toEqual(written.map((line) => line.replace('sales', 'shop')));

  // The replacement changes the name of the column and leaves its id. Compared without matching by
  // id, isOld is a new column, and its type needs the right schema in an ALTER TABLE as well.
  const present = JSON.parse(JSON.stringify(model).replaceAll('"isNew"', '"isOld"')) as Model;
  expect(await writeAlter(model, present)).toContain('ALTER TABLE [hr].[people] ADD [isOld] [sales].[Flag]');
});

// The list can go only where the query itself yields the same names: "AS AMOUNT" does, while "AS
// other" or no alias does not. For the star over a common table expression, the names inside of
// that expression decide. The last view has no list to begin with.
test.each([
  ['(ID, AMOUNT)', 'SELECT id, p:amount::NUMBER(18,2) FROM s.t', true],
  ['(ID, AMOUNT)', 'SELECT id, p:amount::NUMBER(18,2) AS other FROM s.t', true],
  ['(ID, AMOUNT)', 'SELECT id, p:amount::NUMBER(18,2) AS AMOUNT FROM s.t', false],
  ['(id, total)', 'WITH c AS (SELECT id, SUM(q) FROM s.t GROUP BY id) SELECT * FROM c', true],
  ['(id, total)', 'WITH c AS (SELECT id, SUM(q) AS total FROM s.t GROUP BY id) SELECT * FROM c', false],
  ['', 'SELECT * FROM other.t', false],
])('a view %s as %s lists its names unless the query gives them: %s', async (names, query, isListed) => {
  // The condition makes the second query differ from the first, since otherwise writeAlter would
  // have no view to replace. Snowflake drops the grants of a replaced view unless COPY GRANTS is
  // given.
  const write = (condition: string) =>
    modelOfDdl(
      `CREATE TABLE s.t (id int, p variant, q int); CREATE VIEW s.v ${names} AS ${query}${condition};`,
      'snowflake',
    );
  const [old, present] = [await write(''), await write(' LIMIT 9')];
  // Cuts off the parentheses and puts the second name on its own line: "(ID, AMOUNT)" becomes ID
  // and AMOUNT, each behind a tab.
  const list = isListed ? ` (\n\t${names.slice(1, -1).replace(', ', ',\n\t')}\n)` : '';
  expect(await writeDdl(old, { format: 'snowflake' })).toContain(`CREATE VIEW s.v${list}\nAS ${query}`);
  expect(await writeAlter(old, present, { format: 'snowflake' })).toContain(
    `CREATE OR REPLACE VIEW s.v${list}\nCOPY GRANTS\nAS ${query}`,
  );
});

test('what needs a computed column that the database can not have is a comment, too, and each is a warning', async () => {
  const write = (column: string) =>
    modelOfDdl(`CREATE TABLE t (a int NOT NULL, ${column} c AS (a * 2), d AS (a * 3) PERSISTED NOT NULL,
        CONSTRAINT u UNIQUE (d), CHECK (c > 0))
      GO
      CREATE UNIQUE INDEX i ON t (c)
      GO
      CREATE TABLE s (c int, CONSTRAINT f FOREIGN KEY (c) REFERENCES t (d))`);
  // The expressions are changed in the model after the SQL has been read: "a * 2" becomes
  // "regexp_replace(a, 2)" wherever it is stored.
  const lose = async (column: string) =>
    JSON.parse(JSON.stringify(await write(column)).replaceAll(/a \* (\d)/g, 'regexp_replace(a, $1)')) as Model;
  // The second model has one more column, so the update below has something to write. The computed
  // columns are the same in both and must not turn up in it.
  const [model, present] = [await lose(''), await lose('b int,')];
  const warnings: string[] = [];
  const warn = (warning: string) => void warnings.push(warning);
  const script = await writeDdl(model, { warn });
  // Both computed columns stay as plain columns with a type, since others may need them. What
  // builds on their values goes: the unique key over d, the check and the index over c, and the
  // foreign key from the other table, whose own column c is an ordinary one.
  expect(script.match(/^.*(?:regexp_replace|\[d\] |foreign key ).*$/gim)).toEqual([
    '\t[c] DECIMAL(38,6) /* No AS (regexp_replace(a, 2)): the database has no regexp_replace. */,',
    '\t[d] DECIMAL(38,6) /* No AS (regexp_replace(a, 3)): the database has no regexp_replace. */',
    '\t-- CONSTRAINT [u] UNIQUE ([d]) /* The database has no regexp_replace. */',
    '\t-- CHECK (c > 0) /* The database has no regexp_replace. */',
    '-- The database has no regexp_replace.',
    '-- The script leaves out the foreign key dbo.s.f: the database has no regexp_replace.',
    '-- ALTER TABLE [dbo].[s] ADD CONSTRAINT [f] FOREIGN KEY ([c]) REFERENCES [dbo].[t] ([d])',
  ]);
  expect(warnings).toEqual([
    'dbo.t.c: No AS (regexp_replace(a, 2)): the database has no regexp_replace.',
    'dbo.t.d: No AS (regexp_replace(a, 3)): the database has no regexp_replace.',
    'dbo.t: No UNIQUE u: the database has no regexp_replace.',
    'dbo.t: No CHECK (c > 0): the database has no regexp_replace.',
    'dbo.t: No INDEX i: the database has no regexp_replace.',
    'The script leaves out the foreign key dbo.s.f: the database has no regexp_replace.',
  ]);
  expect(await writeAlter(model, present)).not.toContain('regexp_replace');
});

test('a database that is updated has the functions that the import of its dump has left out', async () => {
  const dump = `CREATE FUNCTION dbo.fnNet (@a money) RETURNS money AS BEGIN RETURN @a * 0.8 END
    GO
    CREATE TABLE dbo.orders (gross money, tax AS (dbo.fnNet(gross)))
    GO
    CREATE VIEW dbo.nets AS SELECT dbo.fnNet(gross) AS net FROM dbo.orders`;
  const old = await modelOfDdl(dump);
  // With ids matched, total is the old gross under a new name, so whatever mentions it has to be
  // written again. The second replacement puts a description in front of the first schema name;
  // "$&" stands for the text that was found.
  const text = JSON.stringify(old).replaceAll('gross', 'total').replace('"name":"dbo"', '"description":"new",$&');
  const script = await writeAlter(old, JSON.parse(text) as Model, { matching: 'id' });
  expect(script).not.toContain('has no');
  // The database that is updated already has fnNet, so the computed column and the view may call
  // it and no sentence says that it is missing. The last check is the contrast: a script for a new
  // database leaves the view out.
  expect(script.match(/^.*fnNet.*$/gm)).toEqual([
    "EXEC(N'ALTER TABLE [dbo].[orders] ADD [tax] AS (dbo.fnNet(total))');",
    "AS SELECT dbo.fnNet(total) AS net FROM dbo.orders');",
  ]);
  expect(await writeDdl(old)).toContain('-- The script leaves out the view nets: the database has no dbo.fnNet.');
});

test('a table that stands for the definition of a JSON column has columns', async () => {
  const model = await modelOfDdl('CREATE TABLE people (id int)');
  const [people] = model.collections!;
  const person = field('person', 'json', {
    properties: [field('pid', 'jsonNumber'), field('title', 'jsonString'), field('tags', 'jsonArray')],
  });
  const definitions = { ...getEmptyDefinitions(), properties: [person] };
  const refIdPath = [model.id, definitions.id, person.id];
  // The table now takes its fields from the definition person instead of listing them itself, so
  // the writer has to look them up there.
  const standing = turnEntityIntoReference(
    { target, model: { ...model, definitions } },
    { entityId: people!.id, refIdPath, refType: 'model' },
  );
  const sql = await writeDdl(standing);
  // The JSON kinds have to become types of columns: a number is DECIMAL, a string is VARCHAR, and
  // an array, which has no type of its own here, is kept as NVARCHAR(MAX).
  expect(sql).toMatch(/\[pid\] DECIMAL\S*,\s+\[title\] VARCHAR\S*,\s+\[tags\] NVARCHAR\(MAX\)/);
});
