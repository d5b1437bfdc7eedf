/*
 * Pins down how table names are found, unquoted and put in small letters.
 */
import { expect, test } from 'vitest';
import { getDependentEntityNames } from './queries.ts';

test('a query reads what follows FROM and JOIN, not what its texts and comments say', () => {
  // `]]` stands for one `]` in a bracketed name, and the last comma continues the outer FROM, so
  // `f` counts.
  const query = `SELECT 'from a' /* from b */ FROM (db.[S].[c]]d] c JOIN "E" e ON 1 = 1), f`;
  expect(getDependentEntityNames(query)).toEqual([
    { name: 'c]d', schemaName: 's', databaseName: 'db' },
    { name: 'e' },
    { name: 'f' },
  ]);
});
