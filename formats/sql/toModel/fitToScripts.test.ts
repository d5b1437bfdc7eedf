/*
 * Reads a PostgreSQL script into a model and compares the column lines of the DDL written from it.
 */
import { expect, test } from 'vitest';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';

test('SQL Server can pair the columns of foreign keys from another database, and index their bytes', async () => {
  // Each pair gets one type that holds both sides: numeric(9,1) has 8 digits before the point and
  // numeric(5,2) has 2 after it, so both become DECIMAL(10,2).
  const model = await modelOfDdl(
    `CREATE TABLE shop (id serial PRIMARY KEY, hash bytea UNIQUE, name varchar(9) UNIQUE,
       rate numeric(9,1) UNIQUE);
     CREATE TABLE item (shop bigint REFERENCES shop, hash bytea REFERENCES shop (hash), name varchar(20) REFERENCES shop (name),
       rate numeric(5,2) REFERENCES shop (rate));`,
    'postgres',
  );
  const columns = (await writeDdl(model)).split('\n').filter((line) => line.startsWith('\t['));
  expect(columns.map((line) => line.trim().replace(/,$/, ''))).toEqual([
    '[id] BIGINT IDENTITY(1, 1) NOT NULL PRIMARY KEY',
    '[hash] VARBINARY(900) UNIQUE',
    '[name] VARCHAR(20) UNIQUE',
    '[rate] DECIMAL(10,2) UNIQUE',
    '[shop] BIGINT',
    '[hash] VARBINARY(900)',
    '[name] VARCHAR(20)',
    '[rate] DECIMAL(10,2)',
  ]);
});
