import { expect, test } from 'vitest';
import { vodaravoTarget } from '../../config/builtInTargets.ts';
import { convertFieldTypes } from '../../modelling/typeMapping/convertTypes.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { readText } from '../../testing/readText.ts';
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
