/*
 * Checks what survives when SQL scripts go into a polyglot model and come out again as scripts of
 * a derived one. A script is read either straight into the polyglot target or into another target
 * and then converted. Both roads give a model and a list of messages, so the same tests can run on
 * both, and writeDerived takes the way back. The later tests stand alone: they cover keys, scripts
 * that are read on top of a derived model, and a model that starts to depend on the polyglot one
 * made from it.
 */
import { describe, expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { dynamoDbTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { createLink } from '../../modelling/polyglot/links.ts';
import { convertToPolyglot, dependOnPolyglot } from '../../modelling/polyglot/toPolyglot.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { followNames } from '../following/followNames.ts';
import { removeScriptHeader } from '../scripts/generationOptions.ts';
import { listTargetKinds } from '../scripts/kinds.ts';
import { readDdl } from './readDdl.ts';

/**
 * The dialect is that of SQL Server, so the scripts can use GO, IDENTITY and hierarchyid. What the
 * reader gives is laid over an empty model, and its loose list of definitions gets a parent with
 * an id.
 */
const read = async (target: TargetConfigs, text: string) => {
  const { parts, warnings = [] } = await readText(readDdl, { text, target, options: { dialect: 'mssql' } });
  const { buckets, collections, views, relationships } = parts;
  const definitions = { id: 'definitions', properties: parts.definitions ?? [] };
  const model = { ...getEmptyModel(target), id: 'model', buckets, collections, views, relationships, definitions };
  return { model, told: warnings.map(({ message }) => message) };
};

const importAsPolyglot = (text: string) => read(polyglotTarget, text);

/**
 * Warnings from reading are dropped here: told has the losses of the conversion, with their
 * places, in one line for each.
 */
const importAndConvert = async (text: string, target = exampleTarget) => {
  const { model } = await read(target, text);
  const made = atOnce(convertToPolyglot({ target, polyglotTarget, model, withViews: true }));
  return { model: made.polyglotModel, told: made.losses.map(({ what, where }) => `${what}: ${where}`) };
};

/**
 * Derives into an empty model, so the polyglot model is the one source of the script. Brackets
 * around names are removed to let the tests expect plain names. Targets other than the example one
 * write the first kind of script that they list.
 */
const writeDerived = async (polyglotModel: Model, target = exampleTarget) => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const warnings: string[] = [];
  const kindKey = target === exampleTarget ? 'DdlScript' : (listTargetKinds(target)[0] ?? '');
  const script = await scriptOf({ target, kindKey, model, warn: (each) => warnings.push(each) });
  return { script: script.replaceAll(/[[\]]/g, ''), warnings };
};

describe.each([
  ['imported as a polyglot model', importAsPolyglot],
  ['converted to a polyglot model', importAndConvert],
])('a script that is %s', (_road, toPolyglot) => {
  const writeAgain = async (text: string) => writeDerived((await toPolyglot(text)).model);

  // A type may come back under another name if that has room for its values: money as
  // DECIMAL(19,4), with the same four decimals, and image as VARBINARY(MAX).
  test.each([
    ['money', 'DECIMAL(19,4)'],
    ['nvarchar(max)', 'NVARCHAR(MAX)'],
    ['image', 'VARBINARY(MAX)'],
    ['hierarchyid', 'VARCHAR(892)'],
    ['geography', 'GEOGRAPHY'],
    ['datetime2(3)', 'DATETIME2(3)'],
    ['datetimeoffset(3)', 'DATETIMEOFFSET(3)'],
    ['uniqueidentifier DEFAULT NEWID()', 'UNIQUEIDENTIFIER DEFAULT NEWID()'],
  ])('has a column of %s that still holds its values', async (type, expected) => {
    const { script } = await writeAgain(`CREATE TABLE t (c ${type});`);
    // Spaces after commas go, so that DECIMAL(19, 4) matches as well. The line break at the end
    // makes sure that nothing follows the type, such as an option nobody asked for.
    expect(script.toUpperCase().replaceAll(', ', ',')).toContain(`C ${expected}\n`);
  });

  test('keeps its keys whole and in their order', async () => {
    // The key names b before a, against the order of the columns, and b has a type of the user's
    // own. A key rebuilt from the order of the columns would come out as (a, b).
    const { script } = await writeAgain(`
      CREATE TYPE phone FROM varchar(9);
      CREATE TABLE t (a int, b phone, mail int UNIQUE, PRIMARY KEY (b, a));
      CREATE TABLE u (a int, b phone, FOREIGN KEY (b, a) REFERENCES t (b, a) ON DELETE CASCADE);`);

    expect(script).toContain('PRIMARY KEY (b, a)');
    expect(script).toContain('FOREIGN KEY (b, a) REFERENCES dbo.t (b, a) ON DELETE CASCADE');
  });

  test('tells what stays behind', async () => {
    const { told } = await toPolyglot(`
      CREATE TABLE t (id int IDENTITY(1,1), twice AS (id * 2));
      GO
      CREATE VIEW few AS SELECT id FROM t WHERE id < 3`);

    // The two roads word their messages differently, so the patterns are loose. Still, each loss
    // has to be told exactly once: a repeated message fails the test just as an absent one does.
    for (const words of [/identity/i, /computed.*twice/i, /query\)?: few|query few/]) {
      expect(told.filter((line) => words.test(line))).toHaveLength(1);
    }
  });

  test('has views whose scripts say what they have to guess', async () => {
    const text = [
      'CREATE TABLE t (a int); CREATE TABLE u (b int);',
      'CREATE VIEW few AS SELECT a FROM t WHERE a < 3',
      'CREATE VIEW sums AS SELECT t.a, u.b, t.a + u.b AS c FROM t JOIN u ON t.a < u.b',
    ].join('\nGO\n');
    const { model } = await toPolyglot(text);
    const { script, warnings } = await writeDerived(model);

    expect(script).toMatch(/-- .*conditions.*\nCREATE VIEW .*few/);
    // The join of sums compares with a less-than sign, and its column c is calculated. The remarks
    // above the view have to mention a CROSS JOIN and a NULL for these.
    expect(script).toMatch(/-- .*CROSS JOIN\.\n-- .*NULL\.\nCREATE VIEW .*sums/);
    // The whole list is compared, so the table scripts may not add warnings, and the two have to
    // come in the order of the views.
    expect(warnings).toEqual([expect.stringMatching(/"few".*conditions/), expect.stringMatching(/"sums".*NULL/)]);
    expect((await writeDerived(model, mongoDbTarget)).script).toMatch(/\/\/ .*"few".*conditions/);
  });
});

test("DynamoDB's keys are a primary key in a polyglot model, and come back as they were", async () => {
  const { model } = await importAndConvert(
    'CREATE TABLE tab (a int, b int, c int, PRIMARY KEY (b, a))',
    dynamoDbTarget,
  );
  // The flags follow the order of the columns: a and b belong to the key, c doesn't.
  expect(model.collections?.[0]?.properties?.map(({ primaryKey }) => Boolean(primaryKey))).toEqual([true, true, false]);
  // The partition key has to be b, the first column of the key, although a is the first column of
  // the table.
  expect((await writeDerived(model, dynamoDbTarget)).script).toMatch(/"b",\s*"KeyType": "HASH"/);
});

test.each([
  ['Plain SQL', exampleTarget],
  ['DynamoDB', dynamoDbTarget],
])('keys of %s without names or options lose nothing', async (_name, target) => {
  const text = 'CREATE TABLE t (a int, b int, PRIMARY KEY (b, a)); CREATE TABLE u (a int PRIMARY KEY)';
  expect((await importAndConvert(text, target)).told).toEqual([]);
});

test('a script that is read into a derived model refers to its tables, by their names and by their keys', async () => {
  const { model: polyglotModel } = await importAsPolyglot('CREATE TABLE emp (id int PRIMARY KEY, boss int);');
  const { model } = deriveOrUpdate({ target: exampleTarget, model: getEmptyModel(exampleTarget), polyglotModel });
  // The two foreign keys differ on purpose: at_desk names no column, so its target has to be found
  // by the primary key of emp. The asterisk in all_of_them likewise has to be resolved to the
  // columns of the derived table.
  const text = `
    CREATE TABLE badges (emp int CONSTRAINT of_emp REFERENCES emp (id));
    CREATE TABLE desks (emp int CONSTRAINT at_desk REFERENCES emp);
    CREATE VIEW bosses AS SELECT boss FROM emp;
    CREATE VIEW all_of_them AS SELECT * FROM emp;`;
  const result = await readText(readDdl, { text, target: exampleTarget, model, options: { dialect: 'postgres' } });
  expect(result.warnings ?? []).toEqual([]);

  const merged = await mergeFile(exampleTarget, model, { path: 'badges.sql', format: 'ddl', result });
  // The first table is the derived emp. Its ref leads to a definition, and the fields id and boss
  // are looked up there.
  const [{ id, ref = '' } = { id: '' }] = merged.collections!;
  const fields = indexFields(merged.vodaravoDefinitions!);
  const shown = merged.views?.map(({ properties }) => properties?.map(({ refIdPath }) => refIdPath));
  // A column of a derived table is reached by a path of three ids: the table, the definition, the
  // field.
  const [key, boss] = fields.get(ref)!.field.properties!.map((field) => [id, ref, field.id]);
  expect(shown).toEqual([[boss], [key, boss]]);
  const script = await scriptOf({ target: exampleTarget, kindKey: 'DdlScript', model: merged });
  expect(script).toContain('CONSTRAINT [of_emp] FOREIGN KEY ([emp]) REFERENCES [dbo].[emp] ([id])');
  expect(script).toContain('CONSTRAINT [at_desk] FOREIGN KEY ([emp]) REFERENCES [dbo].[emp] ([id])');
});

test('a model that depends on the polyglot one made from it has the same script and columns, and follows it', async () => {
  const { model } = await read(
    exampleTarget,
    `CREATE TABLE t (a int, b int);
     GO
     CREATE VIEW sums AS SELECT sum(b) AS total FROM t GROUP BY a
     GO
     CREATE VIEW few AS SELECT a, b FROM t WHERE a < 3
     GO
     CREATE VIEW above AS SELECT a FROM few
     GO
     CREATE VIEW top AS SELECT * FROM above`,
  );
  const targets = { target: exampleTarget, polyglotTarget };
  const made = atOnce(convertToPolyglot({ ...targets, model, withViews: true }));
  const converted = atOnce(dependOnPolyglot({ ...targets, made, link: createLink(model, 'shop.json') }));
  const dependent = followNames({ target: exampleTarget, model: converted, before: model });
  // Equal ids show that the views and columns are still the old ones, and not new ones that look
  // alike.
  const listIds = ({ views }: Model) => views?.map(({ id, properties }) => [id, properties?.map((field) => field.id)]);
  const write = (written: Model) => scriptOf({ target: exampleTarget, kindKey: 'DdlScript', model: written });
  expect(listIds(dependent)).toEqual(listIds(model));
  expect(removeScriptHeader(await write(dependent))).toBe(removeScriptHeader(await write(model)));

  // Of the four views, few is the one with a column b, so the renaming reaches just this one.
  const views = made.polyglotModel.views!.map((view) => ({
    ...view,
    properties: view.properties!.map((field) =>
      field.name === 'b' ? { ...field, name: 'called', code: 'called' } : field,
    ),
  }));
  const polyglotModel = { ...made.polyglotModel, views };
  const updated = deriveOrUpdate({ target: exampleTarget, model: dependent, polyglotModel });
  const followed = followNames({ target: exampleTarget, model: updated.model, before: dependent });
  expect(listIds(followed)).toEqual(listIds(model));
  // The table still calls its column b, so the view can follow the new name only with an alias.
  expect(await write(followed)).toContain('AS SELECT a, b AS called FROM t WHERE a < 3');
});
