/*
 * Checks that option changes on tables, columns and schemas come out as ALTER scripts, or at least
 * as a written notice, and never vanish silently. Tests build an old and a present model, either
 * by parsing DDL strings or by copying a parsed model with changed properties, and hand both to
 * writeAlter. The expectations then look at the whole script, at its listed statements, or at the
 * order of fragments within it. The last part sweeps through configured checkboxes and choices
 * instead of naming cases by hand.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { getOptionValue } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { listChanges, writeAlter } from '../../testing/writeAlter.ts';

/**
 * The other table definitions are string edits of this one, so its wording matters: 'n int' must
 * first occur at the column n, and the closing bracket must be the very last character.
 */
const plain = 'CREATE TABLE s.t (id int NOT NULL, n int, CONSTRAINT pk PRIMARY KEY (id))';
const period = `from_ datetime2(0) GENERATED ALWAYS AS ROW START HIDDEN NOT NULL, to_ datetime2(0) GENERATED ALWAYS
  AS ROW END NOT NULL, PERIOD FOR SYSTEM_TIME (from_, to_)`;
/**
 * HIDDEN stands only on from_, so one replace of that word exposes the whole period, and the case
 * that shows it expects a single ALTER.
 */
const versioned = `${plain.replace('n int', `n int, ${period}`)} WITH (SYSTEM_VERSIONING = ON (HISTORY_TABLE = s.past))`;
/**
 * The pattern swaps only the final bracket, which puts the index inside the column list and the
 * option behind it. The index's '(n)' is the first in the text, so a later replace with '(n, id)'
 * hits the index alone.
 */
const inMemory = plain.replace(/\)$/, ', INDEX i NONCLUSTERED (n)) WITH (MEMORY_OPTIMIZED = ON)');

test.each([
  [
    'begins to keep its history',
    plain,
    versioned,
    [
      'ALTER TABLE [s].[t] ADD [from_] DATETIME2(0) NOT NULL DEFAULT DATEADD(SECOND, -1, SYSUTCDATETIME())',
      "ALTER TABLE [s].[t] ADD [to_] DATETIME2(0) NOT NULL DEFAULT '9999-12-31 23:59:59'",
      'ALTER TABLE [s].[t] ADD PERIOD FOR SYSTEM_TIME ([from_], [to_])',
      'ALTER TABLE [s].[t] ALTER COLUMN [from_] ADD HIDDEN',
      'ALTER TABLE [s].[t] SET (SYSTEM_VERSIONING = ON (HISTORY_TABLE = [s].[past]))',
    ],
  ],
  [
    'ends its history',
    versioned,
    plain,
    [
      'ALTER TABLE [s].[t] SET (SYSTEM_VERSIONING = OFF)',
      'ALTER TABLE [s].[t] DROP PERIOD FOR SYSTEM_TIME',
      'ALTER TABLE [s].[t] DROP COLUMN [from_]',
      'ALTER TABLE [s].[t] DROP COLUMN [to_]',
    ],
  ],
  [
    'shows its period',
    versioned,
    versioned.replace('HIDDEN', ''),
    ['ALTER TABLE [s].[t] ALTER COLUMN [from_] DROP HIDDEN'],
  ],
  [
    'gets another index in memory',
    inMemory,
    inMemory.replace('(n)', '(n, id)'),
    ['ALTER TABLE [s].[t] DROP INDEX [i]', 'ALTER TABLE [s].[t] ADD INDEX [i] NONCLUSTERED ([n], [id])'],
  ],
  ['keeps its index where it can not move to memory', `${plain}; CREATE INDEX i ON s.t (n)`, inMemory, []],
])('a table of SQL Server %s', async (_what, from, to, statements) => {
  const [old, present] = await Promise.all([modelOfDdl(from), modelOfDdl(to)]);
  // Lines that don't start with ALTER are filtered out, so an empty expectation means no ALTER
  // statement, not an empty script.
  const script = await writeAlter(old, present);
  // The defaults that new columns need for a moment are gone behind them.
  expect(listChanges(script).filter((line) => line.startsWith('ALTER'))).toEqual(statements);
});

test('a history that pauses for a change keeps its rows as long as before', async () => {
  const [old, present] = await Promise.all(
    [versioned, versioned.replace('id int', 'id bigint')].map((each) => modelOfDdl(each)),
  );
  // The pattern fixes an order, not adjacency, since [^]* also spans line breaks: read the
  // retention, store it in the session context, switch versioning off, change the type to BIGINT,
  // read the retention back, switch versioning on with it. A T-SQL variable ends with its batch,
  // whereas the session context outlives it.
  const script = listChanges(await writeAlter(old!, present!)).join('\n');
  expect(script).toMatch(
    /history_retention_period[^]*sp_set_session_context @key, @retention[^]*= OFF\)[^]*BIGINT[^]*SESSION_CONTEXT\(@key\)[^]*HISTORY_TABLE = \[s\]\.\[past\]' \+ @retention \+ N'\)\)'/,
  );
});

/**
 * Lays options over the table and ofColumn over the column note alone, for settings given as model
 * properties instead of DDL. Both are spread into copies, and properties comes last, so options
 * can't replace the column list.
 */
const withOptions = async (format: string, options: object, ofColumn: object): Promise<Model> => {
  const model = await modelOfDdl('CREATE TABLE s.t (id int, note varchar(9), n int)', format);
  const [entity] = model.collections as [Entity];
  const properties = entity.properties!.map((field) => (field.name === 'note' ? { ...field, ...ofColumn } : field));
  return { ...model, collections: [{ ...entity, ...options, properties }] };
};

const mask = (maskedWithFunction: string) => ({ maskedWithFunction });
const alter = 'ALTER TABLE [s].[t] ALTER COLUMN [note]';

// Another mask function takes two statements, DROP before ADD. A new length, here 9 to 20,
// restates mask and SPARSE in the column definition; its quotes are doubled because the statement
// is itself a string, joined with the collation at run time. SQL Server would otherwise give the
// column the database's default collation.
test.each([
  [{}, mask('default()'), [`${alter} ADD MASKED WITH (FUNCTION='default()')`]],
  [mask('default()'), mask('email()'), [`${alter} DROP MASKED`, `${alter} ADD MASKED WITH (FUNCTION='email()')`]],
  [mask('default()'), {}, [`${alter} DROP MASKED`]],
  [{}, { sparse: true }, [`${alter} ADD SPARSE`]],
  [
    { sparse: true, ...mask('email()') },
    { sparse: true, ...mask('email()'), length: 20 },
    [
      expect.stringContaining('@collation'),
      expect.stringContaining("VARCHAR(20)' + @collation + N' MASKED WITH (FUNCTION=''email()'') NULL SPARSE'"),
    ],
  ],
])('a column of SQL Server changes in place from %j to %j', async (old, now, statements) => {
  const script = await writeAlter(await withOptions('mssql', {}, old), await withOptions('mssql', {}, now));
  expect(listChanges(script)).toEqual(statements);
});

const clustered = (name: string) => ({ clusteringKey: [{ expression: name }] });
test.each([
  [{}, clustered('n'), 'CLUSTER BY (n)'],
  [clustered('n'), {}, 'DROP CLUSTERING KEY'],
])('a table of Snowflake changes in place from %j to %j', async (old, now, change) => {
  const [from, to] = await Promise.all([old, now].map((each) => withOptions('snowflake', each, {})));
  // Comparing the entire text also proves that nothing else is written beside the one statement.
  expect(await writeAlter(from!, to!, { format: 'snowflake' })).toBe(`ALTER TABLE s.t ${change};\n`);
});

test('a table of Redshift gets another distribution and order in place, outside of a transaction', async () => {
  const old = await withOptions('redshift', { DISTSTYLE: 'EVEN' }, {});
  const [entity] = old.collections as [Entity];
  const keys = [{ keyId: entity.properties![0]!.id }];
  // Copying from old keeps the ids the same on both sides, which matching by id needs, and lets
  // keyId point at the first column. A BEGIN or COMMIT around the statements would break the exact
  // comparison below.
  const present = { ...old, collections: [{ ...entity, DISTSTYLE: 'KEY', distKey: keys, sortKey: keys }] };
  expect(await writeAlter(old, present, { format: 'redshift', matching: 'id' })).toBe(
    'ALTER TABLE s.t ALTER DISTSTYLE KEY DISTKEY id;\n\nALTER TABLE s.t ALTER SORTKEY (id);\n',
  );
});

test('a table of Snowflake is no longer clustered by a column before that goes', async () => {
  const old = await withOptions('snowflake', clustered('n'), {});
  const [entity] = old.collections as [Entity];
  // slice(0, 2) keeps id and note and drops n, the old clustering column, while the key moves to
  // id. The new key must therefore be set before the column goes.
  const present = {
    ...old,
    collections: [{ ...entity, ...clustered('id'), properties: entity.properties!.slice(0, 2) }],
  };
  const script = await writeAlter(old, present, { format: 'snowflake' });
  expect(script).toMatch(/ALTER TABLE s.t CLUSTER BY \(id\);[^]*ALTER TABLE s.t DROP COLUMN n;/);
});

/**
 * GO is needed because SQL Server wants CREATE VIEW to be first in its batch. The sweep below
 * shares this model across formats, so variants must copy it and never write to it.
 */
const model = await modelOfDdl(`${plain}; CREATE INDEX i ON s.t (n)\nGO\nCREATE VIEW s.v AS SELECT id FROM s.t`);

/** The model with each value that a checkbox or a choice of the properties pane can have, for its table and its view. */
const listVariants = (): readonly Model[] =>
  (['collection', 'view'] as const).flatMap((category) =>
    getConfigStructureByItemAndCategory({ target, item: {}, category }).flatMap(
      ({ fieldKeyword = '', fieldType, options = [] }) =>
        // This lets a script run twice, and is no part of the database.
        fieldKeyword === 'ifNotExist'
          ? []
          : [...(fieldType === 'checkbox' ? [true] : []), ...options.map(getOptionValue)].map((value): Model => {
              // A checkbox yields one variant with true, and a choice yields one for each option;
              // a field with neither yields none. The value is set on copies of the views or of
              // the tables, never both at once.
              const change = <Item extends object>(item: Item): Item => ({ ...item, [fieldKeyword]: value });
              return category === 'view'
                ? { ...model, views: model.views!.map(change) }
                : { ...model, collections: model.collections!.map(change) };
            }),
    ),
  );

test.each(['mssql', 'snowflake', 'redshift', 'synapse'])('%s: no option changes without a word', async (format) => {
  const created = await writeDdl(model, { format });
  for (const variant of listVariants()) {
    // A variant counts only if its CREATE script differs from the base; a value that the format
    // doesn't write may rightly change nothing. Both directions are tried, setting the option and
    // taking it away, and a failure prints the offending script.
    const isOther = (await writeDdl(variant, { format })) !== created;
    const scripts = [await writeAlter(model, variant, { format }), await writeAlter(variant, model, { format })];
    if (isOther) expect(scripts.filter((script) => script.includes('changes nothing'))).toEqual([]);
  }
});

test('a schema that lies in another database now is no change without a word either', async () => {
  // Only databaseName differs between the two copies, so the notice must name the schema by its
  // new place: database two and schema s give two.s.
  const [old, present] = ['one', 'two'].map((databaseName) => ({
    ...model,
    buckets: model.buckets!.map((bucket) => ({ ...bucket, databaseName })),
  }));
  expect(await writeAlter(old!, present!)).toContain('expects these where the new model has them: two.s\n');
});
