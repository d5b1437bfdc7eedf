/*
 * Reads one DDL script into a model twice, the second time with its first table renamed, and
 * checks which constraint names each table ends up with. The reads build on each other: each gets
 * the model that the former one gave. At the end, the script that leads from the first model to
 * the second has to run on a real connection that holds the first.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, textOf } from '../../model/objects.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { startDatabase } from '../../testing/standInDatabase.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import { writeAlter } from '../../testing/writeAlter.ts';
import { readDdl } from '../sql/readDdl.ts';

// Its start takes longer than a test may.
const database = await startDatabase('mssql');

/**
 * Key and check are called the same whatever `table` is, so the second read collides with the
 * first one's names.
 */
const read = async (model: Model, table: string): Promise<Model> => {
  const text = `CREATE TABLE hr.${table} (id int NOT NULL, up int, CONSTRAINT PK_Department PRIMARY KEY (id, up), CONSTRAINT C CHECK (id > 0));
    CREATE TABLE hr.Other (id int, x int, CONSTRAINT PK_Other PRIMARY KEY (id, x));`;
  const result = await readText(readDdl, { text, target, model, options: { dialect: 'mssql' } });
  return mergeFile(target, model, { path: 'vendor.sql', format: 'ddl', result });
};

const nameKeys = ({ collections = [] }: Model) =>
  Object.fromEntries(
    collections.map((table) => [
      table.collectionName,
      [
        ...listRows(getProperty(table, 'primaryKey')).map((row) => textOf(row['constraintName'])),
        ...listRows(getProperty(table, 'chkConstr')).map((row) => textOf(row['chkConstrName'])),
      ],
    ]),
  );

test('a renamed table keeps the names of its keys and checks, and the former one, which stays in the model, gets others', async () => {
  const first = await read(getEmptyModel(target), 'Department');
  const second = await read(first, 'Departments');
  expect(nameKeys(second)).toEqual({
    Department: ['PK_Department_1', 'C_1'],
    Departments: ['PK_Department', 'C'],
    Other: ['PK_Other'],
  });
  // What was given once must last: a suffix that counted on to `C_2` would show here.
  expect(await read(second, 'Departments')).toEqual(second);

  await database.run(await writeDdl(first));
  const script = await writeAlter(first, second, { matching: 'id' });
  // The script is also the message, so a failure prints the SQL that was refused.
  await expect(database.run(script), script).resolves.toBeUndefined();
  await database.clear();
});
