import { expect, test } from 'vitest';
import { renameInQuery } from './renameInQuery.ts';

// A window renames while a person waits.
test('names change in a query of some hundred kilobytes, too', { timeout: 15_000 }, () => {
  const union = (query: string) => Array.from({ length: 10_000 }, () => query).join(' UNION ALL ');
  const columns = new Map([
    ['a', 'c'],
    ['b', 'b'],
  ]);
  const source = { old: { name: 't' }, now: { name: 'u' }, columns };
  expect(renameInQuery(union('SELECT a, t.b FROM t'), [source])).toBe(union('SELECT c, u.b FROM u'));
});
