/*
 * Pins down the rules behind the two narrowing dialogs, called as plain functions.
 */
import { expect, test } from 'vitest';
import { listKinds, narrowDatabases, suggestKinds } from './questions.ts';

// Case and outer blanks don't matter to the search. Where it hides the wanted database, the first
// one shown is chosen, and where it leaves none, nothing is.
test.each([
  ['', 'sales', ['archive', 'sales', 'Shop'], 'sales'],
  [' S', 'sales', ['sales', 'Shop'], 'sales'],
  ['shop', 'sales', ['Shop'], 'Shop'],
  ['x', 'sales', [], undefined],
])('a search for "%s" chooses only among the databases that it leaves', (searched, wanted, shown, chosen) => {
  const databases = ['archive', 'sales', 'Shop'];

  expect(narrowDatabases({ databases, searched, wanted })).toEqual({ shown, chosen, isLong: false });
});

test('the field that tells documents apart is suggested, and each other one offered once', () => {
  const sales = { bucketName: 'sales', documentList: ['type', 'kind'], otherDocKinds: ['kind', 'name'] };

  expect(suggestKinds([sales, { ...sales, bucketName: 'hr', documentKind: 'kind' }])).toEqual({
    sales: { documentKindName: 'type' },
    hr: { documentKindName: 'kind' },
  });
  // A container that can't be read gets no suggestion, despite its list of fields.
  expect(suggestKinds([{ ...sales, status: 'authFailed' }])).toEqual({});
  // The field already known comes first, and its repeats in both lists are dropped.
  expect(listKinds({ ...sales, documentKind: 'kind' })).toEqual(['kind', 'type', 'name']);
});
