/*
 * Checks that a merge takes only real news from a script, and not what the model itself would say
 * in the words of that dialect. Scripts are either written from the model with `writeDdl`, and
 * perhaps altered in one place, or given as a server would print them. They are then read against
 * the same model, and its collections should come out equal but for the expected change. The first
 * three tests share one model, which is read when the module loads, so they derive edited copies
 * and leave it as it is.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from '../sql/readDdl.ts';
import type { ChooseStrategy } from './conflicts.ts';
import { getFileParts } from './fileParts.ts';
import { importParts } from './importParts.ts';

/**
 * The default path differs from the `dump.sql` of the shared model, so a test that means a later
 * state of that dump has to name it. The whole result is returned because tests also look at
 * `keptNames` and `replaced`.
 */
const read = async (
  model: Model,
  text: string,
  dialect: string,
  path = 'own.sql',
  choose: ChooseStrategy = async () => 'merge',
) => {
  const result = await readText(readDdl, { text, target, model, options: { dialect } });
  const files = [getFileParts(target, model, { path, format: 'ddl', result })];
  return importParts({ target, model, files, choose });
};

const script = `CREATE TYPE dbo.Email FROM nvarchar(50);
  CREATE TABLE shop.people (
    id int NOT NULL, name nvarchar(20), mail dbo.Email, since datetime2(3) DEFAULT GETDATE(), tax money, old int,
    CONSTRAINT pk_people PRIMARY KEY (id), CONSTRAINT ck_tax CHECK (tax > 0));
  CREATE INDEX by_name ON shop.people (name, old);`;
const { model } = await read(getEmptyModel(target), script, 'mssql', 'dump.sql');

/**
 * Changes every field of this name. A name that no field has leaves the model as it is, without an
 * error.
 */
const change = (before: Model, name: string, values: Partial<Field>): Model =>
  mapFields(before, (field) => (field.name === name ? { ...field, ...values } : field));

// Each row has a pattern to find in the written script, its replacement, and the values that the
// named field should get. For the longer text, the model's nvarchar(20) is written as VARCHAR(20)
// and read as VARCHAR(30): only `length` differs, so the field becomes nvarchar(30) and keeps its
// type. A default that is missing changes nothing here, hence the empty values.
test.each([
  ['a longer text', 'snowflake', /name VARCHAR\(20\)/, 'name VARCHAR(30)', 'name', { length: 30 }],
  ['another type', 'snowflake', /tax \w+(\([\d, ]+\))?/, 'tax INT', 'tax', { type: 'numeric', childType: 'int' }],
  ['a default', 'redshift', /name VARCHAR\(20\)/, `name VARCHAR(20) DEFAULT 'x'`, 'name', { default: 'x' }],
  ['no default', 'redshift', / DEFAULT GETDATE\(\)/, '', 'since', {}],
  ['NOT NULL', 'mssql', /\[tax\] MONEY/, '[tax] MONEY NOT NULL', 'tax', { required: true }],
  [
    'words on a column of a shared type',
    'snowflake',
    /mail VARCHAR\(50\)/,
    `mail VARCHAR(50) COMMENT 'At work'`,
    'mail',
    { refDescription: 'At work' },
  ],
])('a script of the model that says %s now changes nothing else', async (_, format, before, after, name, values) => {
  const own = await writeDdl(model, { format });
  const changed = own.replace(before, after);
  // A pattern that finds nothing returns the script as it was, and the row with empty values would
  // then pass without testing anything.
  expect(changed).not.toBe(own);
  const { collections, definitions } = (await read(model, changed, format)).model;
  expect({ collections, definitions }).toEqual(pick(change(model, name, values), ['collections', 'definitions']));
});

test('nobody has lost what a dialect can’t say, such as what is deactivated', async () => {
  const edited = change(model, 'old', { isActivated: false });
  for (const format of ['mssql', 'snowflake', 'redshift']) {
    const result = await read(edited, await writeDdl(edited, { format }), format);
    // `old` has to stay deactivated, and the index that names it has to stay whole, in each of the
    // dialects.
    expect([result.model.collections, result.keptNames, result.replaced]).toEqual([edited.collections, [], []]);
  }
});

test('an old dump doesn’t undo what people have done since, though the model says something else by now', async () => {
  const edited = change(change(model, 'name', { length: 40, name: 'title' }), 'tax', { required: true });
  // The dump still says `name nvarchar(20)` and a nullable `tax`, just as when it was first read,
  // so the edits win.
  expect((await read(edited, script, 'mssql', 'dump.sql')).model.collections).toEqual(edited.collections);
  // Now the dump itself differs from its first reading: a default is gone and a column has come.
  const dropped = script.replace(' DEFAULT GETDATE()', '').replace('old int', 'old int, new int');
  const [table] = (await read(edited, dropped, 'mssql', 'dump.sql')).model.collections ?? [];
  expect(table?.properties?.map(({ name }) => name)).toEqual(['id', 'title', 'mail', 'since', 'tax', 'old', 'new']);
  // Index 3 is `since`. Its default goes because this same file had it before, unlike in the row
  // without a default above, where another path is read.
  expect(table?.properties?.[3]).not.toHaveProperty('default');
});

test.each([
  [
    'mssql',
    `CREATE TABLE [shop].[bills]([id] [int] NOT NULL, [paid] [datetime2](7) NULL, [tax] [decimal](18, 0) NULL,
      [kind] [varchar](5) NULL, [twice] AS ([tax]*(2)), PRIMARY KEY CLUSTERED ([id] ASC) ON [PRIMARY],
      UNIQUE NONCLUSTERED ([kind] ASC) ON [PRIMARY]) ON [PRIMARY]
    GO
    ALTER TABLE [shop].[bills] ADD DEFAULT (getdate()) FOR [paid]
    GO
    ALTER TABLE [shop].[bills] WITH CHECK ADD CONSTRAINT [ck_tax] CHECK (([tax]>=(0)))
    GO
    ALTER TABLE [shop].[bills] WITH CHECK ADD CHECK (([kind]='b' OR [kind]='a'))
    GO
    CREATE NONCLUSTERED INDEX [by_tax] ON [shop].[bills]([tax] ASC) WHERE ([tax] IS NOT NULL)`,
  ],
  [
    'snowflake',
    `create or replace TABLE SHOP.BILLS (ID NUMBER(38,0) NOT NULL,
      PAID TIMESTAMP_NTZ(9) DEFAULT CAST(CURRENT_TIMESTAMP() AS TIMESTAMP_NTZ(9)),
      TAX NUMBER(38,0), KIND VARCHAR(5), TWICE NUMBER(38,0) AS (CAST(TAX * 2 AS NUMBER(38,0))),
      primary key (ID), unique (KIND));`,
  ],
])('what a %s server says in its own words is no news', async (dialect, dump) => {
  // The dumps say the same in other words: `tax decimal` becomes [decimal](18, 0), and the list
  // ('a', 'b') becomes two comparisons in reverse order. The snowflake dump has neither the checks
  // nor the index, which the model must keep all the same.
  const design = `CREATE TABLE shop.bills (id int NOT NULL PRIMARY KEY, paid datetime2 DEFAULT GETDATE(), tax decimal,
      kind varchar(5) UNIQUE, twice AS (tax * 2), CONSTRAINT ck_tax CHECK (tax >= 0), CHECK (kind IN ('a', 'b')));
    CREATE INDEX by_tax ON shop.bills (tax) WHERE tax IS NOT NULL;`;
  const designed = (await read(getEmptyModel(target), design, 'mssql', 'design.sql')).model;
  const result = await read(designed, dump, dialect);
  expect([result.model.collections, result.keptNames, result.replaced]).toEqual([designed.collections, [], []]);
  // The first reading is only held to the same collections. From then on the whole model has to
  // stay equal.
  expect((await read(result.model, dump, dialect)).model).toEqual(result.model);
});

test('what replaces the model’s tables, or comes beside them, has its own types and foreign keys', async () => {
  const shop = 'CREATE TABLE s.a (id int PRIMARY KEY); CREATE TABLE s.b (a int REFERENCES s.a (id), mail varchar(9));';
  const { model: designed } = await read(getEmptyModel(target), shop, 'mssql');
  const [first, second] = designed.collections!;
  const [key, mail] = second!.properties!;
  // A type that only this table has, which a script creates for all.
  const reference = { id: mail!.id, name: 'mail', type: 'reference', refType: 'internal', ref: 'type' } as const;
  // The path leads through the table's own definitions, not through those of the model.
  const typed = { ...reference, $ref: '#/definitions/Mail', refIdPath: [second!.id, 'types', 'type'] };
  const definitions = {
    id: 'types',
    type: 'definitions',
    properties: [{ ...mail!, id: 'type', name: 'Mail' }],
  } as const;
  const edited: Model = { ...designed, collections: [first!, { ...second!, properties: [key!, typed], definitions }] };
  const own = await writeDdl(edited, { format: 'mssql' });

  // The script creates the type for all tables, but the model would say so itself, so merging adds
  // no shared type.
  expect((await read(edited, own, 'mssql')).model.definitions?.properties).toEqual([]);
  for (const strategy of ['replace', 'keepBoth'] as const) {
    const choose: ChooseStrategy = async () => strategy;
    const result = (await read(edited, own, 'mssql', 'own.sql', choose)).model;
    const column = result.collections?.at(-1)?.properties?.[1];
    // The table that was read can't use the type inside the model's table, so the shared type
    // comes along, and the column must refer to it by its id.
    expect(result.definitions?.properties?.map(({ id }) => id)).toEqual([column?.ref]);
    // Replacing the table leaves one foreign key, while keeping both leaves the model's and that
    // of the copy.
    expect(result.relationships).toHaveLength(strategy === 'replace' ? 1 : 2);
  }
});
