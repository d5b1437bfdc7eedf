/*
 * Checks which parser a dialect's key leads to, and that parsers with a grammar refuse a script
 * that the others read in part.
 */
import { expect, test } from 'vitest';
import { sqlDialects } from './dialectNames.ts';
import { loadParser } from './loadParser.ts';

test('dialects are told apart exactly', async () => {
  await expect(loadParser('Postgres')).rejects.toThrow('DDL type "Postgres" is not supported');
  // Both keys must give the very same function, not just one that behaves alike.
  expect(await loadParser('yugabytedb-ysql')).toBe(await loadParser('postgres'));
});

test.each(sqlDialects)('$title is read by a grammar, or else by the dialect table', async ({ key, reader }) => {
  const getCommands = await loadParser(key);
  const read = (ddl: string) => getCommands({ ddl, typeOfDb: key }).map(({ type }) => type);
  const withNonsense = () => read('CREATE TABLE t (a int); CREATE NONSENSE;');

  expect(read('CREATE TABLE t (a int);')).toEqual(['addTable']);
  // The nonsense stands behind a good table, which a grammar doesn't let pass.
  if (reader === 'grammar') expect(withNonsense).toThrow('Line 1');
  else expect(withNonsense()).toEqual(['addTable']);
});
