import { expect, test } from 'vitest';
import { vodaravoTarget } from '../../config/builtInTargets.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { convertFieldTypes } from '../../modelling/typeMapping/convertTypes.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { takeFrom } from '../../testing/polyglotShop.ts';
import { readText } from '../../testing/readText.ts';
import { joinParts, writeScript } from '../scripts/writeScript.ts';
import { readDdl } from './readDdl.ts';

test.each([
  ['money', { precision: 19, scale: 4 }],
  ['nvarchar(max)', { hasMaxLength: true }],
  ['varbinary(max)', { hasMaxLength: true }],
  ['uniqueidentifier', { length: 36 }],
])('a column of %s that goes through a polyglot model still holds its values', async (type, sizes) => {
  const text = `CREATE TABLE t (c ${type});`;
  const { parts } = await readText(readDdl, { text, target: vodaravoTarget, options: { dialect: 'mssql' } });
  const fields = convertFieldTypes({ from: vodaravoTarget, to: exampleTarget }, parts.collections?.[0]?.properties);
  expect(fields).toMatchObject([sizes]);
});

test("the person is told that a view's query stays behind", async () => {
  const text = 'CREATE TABLE t (c int);\nGO\nCREATE VIEW few AS SELECT c FROM t WHERE c < 3';
  const { warnings } = await readText(readDdl, { text, target: vodaravoTarget, options: { dialect: 'mssql' } });
  expect(warnings).toMatchObject([{ message: expect.stringContaining('(view query): few') }]);
});

test('what the script of a derived view has to guess stands above it, and in a warning', async () => {
  const text = [
    'CREATE TABLE t (a int); CREATE TABLE u (b int);',
    'CREATE VIEW plain AS SELECT a FROM t',
    'CREATE VIEW sums AS SELECT t.a, u.b, t.a + u.b AS c FROM t JOIN u ON t.a < u.b',
  ].join('\nGO\n');
  const { parts } = await readText(readDdl, { text, target: vodaravoTarget, options: { dialect: 'mssql' } });
  const { buckets, collections, views } = parts;
  const polyglotModel = { ...getEmptyModel(vodaravoTarget), buckets, collections, views };
  const { model } = takeFrom({ target: exampleTarget, model: getEmptyModel(exampleTarget), polyglotModel });
  const warnings: string[] = [];
  const request = { target: exampleTarget, kindKey: 'DdlScript', model, warn: (each: string) => warnings.push(each) };
  const script = joinParts(await writeScript(request, { level: 'model' }));

  expect(script).toMatch(/-- .*CROSS JOIN\.\n-- .*NULL\.\nCREATE VIEW .*sums/);
  expect(warnings).toEqual([expect.stringMatching(/"sums".*CROSS JOIN.*NULL/)]);
});
