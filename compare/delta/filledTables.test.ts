import { expect, test } from 'vitest';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { startDatabase } from '../../testing/standInDatabase.ts';
import { writeAlter } from '../../testing/writeAlter.ts';

const database = await startDatabase('mssql');

const fillTables = async (from: string, to: string) => {
  const [old, present] = [await modelOfDdl(from), await modelOfDdl(to)];
  await database.clear();
  await database.run(await writeDdl(old));
  await database.fill();
  return {
    before: await database.readValues(),
    script: await writeAlter(old, present, { applyDropStatements: false }),
  };
};

const parent = 'CREATE TABLE s.a (x int NOT NULL, y int NOT NULL, CONSTRAINT p PRIMARY KEY (x));';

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
  ['a column is no longer computed', 'CREATE TABLE s.a (x int, y AS (x * 2))', 'CREATE TABLE s.a (x int, y int)'],
  ['a new column has a default', parent, parent.replace('y int', 'z int NOT NULL DEFAULT 5, y int')],
])('all values stay when %s', async (_what, from, to) => {
  const { before, script } = await fillTables(from, to);
  await expect(database.run(script)).resolves.toBeUndefined();
  expect(await database.readValues()).toEqual(expect.arrayContaining([...before]));
});

test.each([
  ['a new column', 'CREATE TABLE s.c (x int); CREATE TABLE s.a (x int, y int NOT NULL);'],
  ['a column that was empty', 'CREATE TABLE s.c (x int); CREATE TABLE s.a (x int NOT NULL);'],
])('rows that lack a value for %s stop the script before it changes anything', async (_what, to) => {
  const { before, script } = await fillTables('CREATE TABLE s.a (x int);', to);
  await database.run('INSERT INTO s.a VALUES (NULL)');
  await expect(database.run(script)).rejects.toThrow('division by zero');
  expect(await database.readValues()).toEqual(before);
});
