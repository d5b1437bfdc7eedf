/*
 * Compares the statements that providers write for changes of an existing database with the
 * scripts expected of them. Each test builds a job for one dialect with `withProvider`, has the
 * model's plain objects described as tables and schemas, and passes an old and a new version to
 * the provider. For columns and schemas, a hydrating method first works out the difference, and a
 * second method turns that into changes. The tests on Snowflake alone look at single rules about
 * types and options, while the last block runs the same four changes through all dialects in
 * `scripts`. The model is shared, so a change to its names or defaults alters several expectations
 * at once.
 */
import { describe, expect, test } from 'vitest';
import type { TreeItem } from '../../../../model/field.ts';
import type { Model } from '../../../../model/model.ts';
import { exampleTarget as target } from '../../../../testing/examplePlugin.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import { describeSchema, describeTable } from '../describeTable.ts';
import type { Change } from '../provider.ts';
import { withProvider } from './providers.ts';

const text = (name: string, more: object) => ({ id: name, name, type: 'string', childType: 'varchar', ...more });

/**
 * The first two columns serve as the old and the new version of one column: `a` becomes `b']`,
 * grows from 5 to 9, becomes required, gets a description and loses its default. The quote and the
 * bracket in the new name show that both are escaped: SQL Server's script has `[b']]]` as an
 * identifier, with the quote doubled again inside a text. The third column is the one that is
 * added.
 */
const entity = {
  id: 't',
  collectionName: 't',
  bucketId: 'new',
  properties: [
    text('a', { length: 5, default: 'x' }),
    text("b']", { length: 9, required: true, description: 'Second' }),
    text('c', { default: 'y', defaultConstraintName: 'df' }),
  ],
};
/**
 * The first two are the versions of one renamed schema. The last two stand for schemas that every
 * database has, which must not be dropped.
 */
const buckets = [
  { id: 'old', name: 'old' },
  { id: 'new', name: 'new one', description: 'Moved' },
  { id: 'dbo', name: 'dbo' },
  { id: 'public', name: 'PUBLIC' },
];
const model = { id: 'model', appTarget: 'PLAINSQL', modelName: '', buckets, collections: [entity] } as Model;

/**
 * The keys are passed on as `ddlType`. Each script has four parts with an empty line between them,
 * in this order: drop a schema, rename it, add a column, alter a column. In SQL Server's last part
 * the default goes before the renaming, because the lookup finds it by the old column name `a`.
 */
const scripts = {
  mssql: `
DROP SCHEMA [old]
GO

-- What moves to another schema loses the rights that were granted on it: old
CREATE SCHEMA [new one]
GO
DECLARE @statements NVARCHAR(MAX) = N'';
SELECT @statements += N'ALTER SCHEMA [new one] TRANSFER [old].' + QUOTENAME(name) + N';'
FROM sys.objects WHERE parent_object_id = 0 AND is_ms_shipped = 0 AND schema_id = SCHEMA_ID(N'old');
SELECT @statements += N'ALTER SCHEMA [new one] TRANSFER TYPE::[old].' + QUOTENAME(name) + N';'
FROM sys.types WHERE is_user_defined = 1 AND schema_id = SCHEMA_ID(N'old');
SELECT @statements += N'ALTER SCHEMA [new one] TRANSFER XML SCHEMA COLLECTION::[old].' + QUOTENAME(name) + N';'
FROM sys.xml_schema_collections WHERE name IS NOT NULL AND schema_id = SCHEMA_ID(N'old');
EXEC(@statements)
GO
DROP SCHEMA [old]
GO
EXEC sp_addextendedproperty N'MS_Description', N'Moved', N'SCHEMA', N'new one'
GO

ALTER TABLE [new one].[t] ADD [c] VARCHAR(8000) CONSTRAINT [df] DEFAULT N'y'
GO

DECLARE @statement NVARCHAR(MAX) = (SELECT N'ALTER TABLE [new one].[t] DROP CONSTRAINT ' + QUOTENAME(name)
FROM sys.default_constraints WHERE parent_object_id = OBJECT_ID(N'[new one].[t]') AND COL_NAME(parent_object_id, parent_column_id) = N'a');
EXEC(@statement)
GO
EXEC sp_rename N'[new one].[t].[a]', N'b'']', N'COLUMN'
GO
DECLARE @collation NVARCHAR(200) = ISNULL((SELECT N' COLLATE ' + collation_name FROM sys.columns WHERE object_id = OBJECT_ID(N'[new one].[t]') AND name = N'b'']'), N'');
EXEC(N'ALTER TABLE [new one].[t] ALTER COLUMN [b'']]] VARCHAR(9)' + @collation + N' NOT NULL')
GO
IF EXISTS (SELECT * FROM sys.fn_listextendedproperty(N'MS_Description', N'SCHEMA', N'new one', N'TABLE', N't', N'COLUMN', N'b'']')) EXEC sp_updateextendedproperty N'MS_Description', N'Second', N'SCHEMA', N'new one', N'TABLE', N't', N'COLUMN', N'b'']'
ELSE EXEC sp_addextendedproperty N'MS_Description', N'Second', N'SCHEMA', N'new one', N'TABLE', N't', N'COLUMN', N'b'']'
GO`,
  redshift: `
DROP SCHEMA "old" RESTRICT;

ALTER SCHEMA "old" RENAME TO "new one";
COMMENT ON SCHEMA "new one" IS 'Moved';

ALTER TABLE "new one".t ADD COLUMN c VARCHAR DEFAULT 'y';

ALTER TABLE "new one".t RENAME COLUMN a TO "b']";
COMMENT ON COLUMN "new one".t."b']" IS 'Second';`,
  snowflake: `
DROP SCHEMA IF EXISTS old RESTRICT;

ALTER SCHEMA old RENAME TO "new one";
COMMENT ON SCHEMA "new one" IS 'Moved';

ALTER TABLE "new one".t ADD COLUMN c VARCHAR DEFAULT 'y';

ALTER TABLE "new one".t RENAME COLUMN a TO "b']";
ALTER TABLE "new one".t ALTER COLUMN "b']" SET DATA TYPE VARCHAR(9);
ALTER TABLE "new one".t ALTER COLUMN "b']" SET NOT NULL;
COMMENT ON COLUMN "new one".t."b']" IS 'Second';
ALTER TABLE "new one".t ALTER COLUMN "b']" DROP DEFAULT;`,
};

// The flag tells whether a change is expected. A missing scale counts as 0, so `decimal` with
// precision 9 equals `number` (9, 0), but a scale of 2 differs. A `text` without a length equals a
// `varchar` of 16,777,216, whereas one of length 9 differs from a `varchar` without a length.
test.each([
  [{ childType: 'int' }, { childType: 'number', precision: 38, scale: 0 }, false],
  [{ childType: 'decimal', precision: 9 }, { childType: 'number', precision: 9, scale: 0 }, false],
  [{ childType: 'decimal', precision: 9, scale: 2 }, { childType: 'number', precision: 9, scale: 0 }, true],
  [{ childType: 'text' }, { childType: 'varchar', length: 16_777_216 }, false],
  [{ childType: 'text', length: 9 }, { childType: 'varchar' }, true],
])('Snowflake has one type under many names: %o, %o', (old, now, isOther) => {
  const job = withProvider({ target, model, kind: { ddlType: 'snowflake' }, options: {} } as ScriptJob);
  // Both get the same id and name, since a renaming would count as a change, too, and hide whether
  // the types differ.
  const [a, b] = [old, now].map((own) => ({ id: 'a', name: 'a', type: 'string', ...own }));
  const table = describeTable(job, { ...entity, properties: [a!, b!] });
  const versions = { old: table.columns[0]!, new: table.columns[1]! };
  const changes = job.provider.alterColumn(job.provider.hydrateAlterColumn(versions, table), table);
  expect(changes.length > 0).toBe(isOther);
});

test('Snowflake makes no date of a time, so that change is a comment', () => {
  const job = withProvider({ target, model, kind: { ddlType: 'snowflake' }, options: {} } as ScriptJob);
  const fields = ['time', 'datetime2'].map((childType) => ({ id: 'a', name: 'a', type: 'string', childType }));
  const table = describeTable(job, { ...entity, properties: fields });
  const versions = { old: table.columns[0]!, new: table.columns[1]! };
  const changes = job.provider.alterColumn(job.provider.hydrateAlterColumn(versions, table), table);
  // This also demands exactly one change: an empty list, which would pass over the new type
  // silently, fails as well.
  expect(changes.map(({ isActivated }) => isActivated)).toEqual([false]);
});

test('Snowflake keeps deleted rows for another time without a new table', () => {
  const job = withProvider({ target, model, kind: { ddlType: 'snowflake' }, options: {} } as ScriptJob);
  // The first table lacks the option altogether, so going back to it must give `UNSET` and not a
  // number.
  const [old, short, long] = [undefined, 1, 9].map((DATA_RETENTION_TIME_IN_DAYS) =>
    describeTable(job, { ...entity, bucketId: 'old', DATA_RETENTION_TIME_IN_DAYS } as TreeItem),
  );
  const change = (from: typeof old, to: typeof old) =>
    job.provider.alterOptions({ old: from!, new: to! }).map(({ statement }) => statement);
  expect(change(short, long)).toEqual(['ALTER TABLE old.t SET DATA_RETENTION_TIME_IN_DAYS = 9;']);
  expect(change(long, old)).toEqual(['ALTER TABLE old.t UNSET DATA_RETENTION_TIME_IN_DAYS;']);
});

describe.each(Object.entries(scripts))('changes in %s', (ddlType, script) => {
  const job = withProvider({ target, model, kind: { ddlType }, options: {} } as ScriptJob);
  const { provider } = job;
  const schema = (id: string) => describeSchema(job, id);
  const table = describeTable(job, entity);
  const a = table.columns[0]!;
  const b = table.columns[1]!;
  const c = table.columns[2]!;

  // This runs while the tests are collected, so an error here breaks the whole block and not a
  // single test.
  const dropped = provider.dropDatabase(provider.hydrateDropDatabase(schema('old'))!);
  const renamed = provider.alterDatabase(provider.hydrateAlterDatabase({ old: schema('old'), new: schema('new') }));
  const added = provider.addColumn(c, table);
  const altered = provider.alterColumn(provider.hydrateAlterColumn({ old: a, new: b }, table), table);

  test('their statements', () => {
    const write = (changes: readonly Change[]): string =>
      changes.flatMap((change) => provider.commentIfDeactivated(change.statement, change) || []).join('\n');
    expect([dropped, renamed, added, altered].map(write).join('\n\n')).toBe(script.trim());
  });

  test('what is the same, or in every database, is left alone', () => {
    // The column has a default and the schema below has a description, so this also shows that
    // neither is written again when unchanged.
    expect(provider.alterColumn(provider.hydrateAlterColumn({ old: c, new: c }, table), table)).toEqual([]);
    expect(provider.alterDatabase(provider.hydrateAlterDatabase({ old: schema('new'), new: schema('new') }))).toEqual(
      [],
    );
    expect(provider.hydrateDropDatabase(schema(ddlType === 'mssql' ? 'dbo' : 'public'))).toBeUndefined();
  });
});
