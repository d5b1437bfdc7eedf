/*
 * Takes a small model through the two workbook commands and back in one temporary folder. The
 * steps build on each other: the model comes from an SQL script, is exported, and is imported
 * again from its own workbook. After that, damaged workbooks must be refused without a change to
 * any model file.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { editWorkbook } from '../../testing/editWorkbook.ts';
import { runHere } from '../../testing/runHere.ts';

const home = mkdtempSync(join(tmpdir(), 'xlsx-commands-'));
afterAll(() => rmSync(home, { recursive: true }));

const run = (line: string) => runHere(home, line.split(' '));
const read = (name: string) => readFileSync(join(home, name), 'utf8');

test('a model goes to a workbook and comes back by commands', { timeout: 120_000 }, async () => {
  writeFileSync(join(home, 'shop.sql'), 'CREATE TABLE orders (id int PRIMARY KEY, total decimal(8, 2));');
  await run('revengddl --target mongodb --database postgres --file shop.sql --model shop.json');
  const before = read('shop.json');

  expect(await run('forwengxlsx --model shop.json --path sheets/')).toMatchObject({ status: 0, stderr: '' });
  // A path that ends as a folder gets a file named after the model, while `shop` below becomes
  // `shop.xlsx`.
  expect(readdirSync(join(home, 'sheets'))).toEqual(['shop.xlsx']);
  expect(await run('forwengxlsx --model shop.json --path shop')).toMatchObject({ status: 0, stderr: '' });
  expect(await run('revengxlsx --file shop.xlsx --model shop.json')).toMatchObject({ status: 0, stderr: '' });
  expect(read('shop.json')).toBe(before);

  await editWorkbook(join(home, 'shop.xlsx'), {}, ['Application information']);
  expect((await run('revengxlsx --file shop.xlsx --model shop.json')).stderr).toContain(
    '"Application information" is missing',
  );

  // The workbook is exported anew, since the last step left it without a sheet.
  await run('forwengxlsx --model shop.json --path shop');
  await editWorkbook(join(home, 'shop.xlsx'), { 'Collection fields/Type/3': 'money' });
  // The wrong cell is tried on a model that exists and on one that doesn't: the first must stay
  // the same, the second must not appear.
  for (const model of ['shop.json', 'new.json']) {
    expect(await run(`revengxlsx --file shop.xlsx --model ${model}`)).toMatchObject({
      status: 1,
      stderr: expect.stringContaining('Collection fields, row 3, column "Type"'),
    });
  }
  expect(read('shop.json')).toBe(before);
  expect(existsSync(join(home, 'new.json'))).toBe(false);
});
