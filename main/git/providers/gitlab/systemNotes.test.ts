/*
 * Checks what readSystemNote makes of sample texts, from verdicts and new titles to commits and
 * people. A text that it ignores must yield an empty list.
 */
import { expect, test } from 'vitest';
import { readSystemNote } from './systemNotes.ts';

test.each([
  ['approved this merge request', [{ event: 'reviewed', state: 'approved' }]],
  ['merged', [{ event: 'merged' }]],
  [
    'changed title from **Add {-all -}orders** to **Add orders{+ **now**+}**',
    [{ event: 'renamed', rename: { from: 'Add all orders', to: 'Add orders **now**' } }],
  ],
  [
    'added 2 commits\n\n<ul><li>c0ffee12 - Add orders</li><li>c0ffee34 - Fix - them</li></ul>\n\n[Compare](/x)',
    [
      {
        event: 'rescoped',
        commits: [
          { sha: 'c0ffee12', message: 'Add orders' },
          { sha: 'c0ffee34', message: 'Fix - them' },
        ],
      },
    ],
  ],
  [
    'requested review from @ann and @bob.b and removed review request for @eve',
    [
      { event: 'reviewRequested', reviewer: { username: 'ann' } },
      { event: 'reviewRequested', reviewer: { username: 'bob.b' } },
      { event: 'reviewRequestRemoved', reviewer: { username: 'eve' } },
    ],
  ],
  ['assigned to @ann', [{ event: 'assigned', assignee: { username: 'ann' } }]],
  ['mentioned in issue #3', []],
])('%j', (body, events) => {
  const author = { username: 'ann', name: 'Ann' };
  // Keys that a case doesn't list, such as id and created, are not compared, but the number of
  // events must match.
  expect(readSystemNote({ id: 5, body, author, created_at: '2026-03-31T14:05:00Z' })).toMatchObject(events);
});
