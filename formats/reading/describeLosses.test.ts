/*
 * Checks how the losses of an import are grouped by kind, added up and put into words.
 */
import { expect, test } from 'vitest';
import { describeLosses } from './describeLosses.ts';

test('what is lost is said once for each kind: by name where something has one, else by number', () => {
  const losses = [
    { skipped: 'function', count: 2, names: ['a', 'b'] },
    { skipped: 'statement', count: 2 },
    { skipped: 'check', names: ['year'] },
    { skipped: 'index', count: 2, names: ['by_name', 'by_day'] },
    {},
    { skipped: 'statement' },
    { skipped: 'index' },
    { skipped: 'index on a view', names: ['fast'] },
    { skipped: 'trigger', count: 16, names: ['touched'] },
    { changed: ['loans.book (now bigint)'] },
  ];

  // A loss without a count adds 1, so the statements are 2 + 1 = 3. The index without names also
  // puts "…" in its list, and `{}` has no kind to list.
  expect(describeLosses(losses)).toEqual([
    [
      'Left out:',
      '– the functions a and b',
      '– 3 statements',
      '– the check year',
      '– 3 indexes (by_name, by_day, …)',
      '– 1 index on a view (fast)',
      '– 16 triggers (touched)',
    ].join('\n'),
    'Otherwise than in the source, since keys and indexes need it: loans.book (now bigint)',
  ]);
  // Up to three kinds stay in one sentence.
  expect(describeLosses(losses.slice(0, 2))).toEqual(['Left out: the functions a and b, 2 statements']);
});
