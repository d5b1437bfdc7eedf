/*
 * Checks what a merge does with an index when one person moves its columns to another table and
 * the other person changes, shortens or deletes it. Small models are built from strings of column
 * letters, compared with their common base and merged, and the result is printed as one short line
 * that the tests compare. A conflict gives two such lines, the answer for the left side first, so
 * swapping the sides reverses the expected list. Without a conflict there is one line, the
 * proposal.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import type { ComparedRow } from '../visual/comparison.ts';
import { decideFor, hasOtherPlace } from '../visual/decisions.ts';
import { compareWithBase } from './compareWithBase.ts';
import { followDeletions } from './followDeletions.ts';
import { mergeModels } from './mergeModels.ts';

interface Index {
  readonly key: string;
  readonly included?: string;
  readonly filter?: string;
  readonly name?: string;
}

/**
 * One key part per letter, in order: 'ab' gives parts for a and b, and no argument gives an empty
 * list.
 */
const listParts = (columns = '') => [...columns].map((keyId) => ({ keyId, type: 'ascending' }));

/** Columns have letters for names. */
const shop = (tables: Readonly<Record<string, readonly [columns: string, index?: Index]>>): Model =>
  modelOf(
    Object.entries(tables).map(([id, [columns, index]]) => {
      const { key, included, filter = '', name = 'i' } = index ?? {};
      const parts = { indxKey: listParts(key), indxInclude: listParts(included), indxFilterExpression: filter };
      // The id is 'i' in whatever table the index stands, so a model that has it in u instead of t
      // has moved the same index, not made a second one.
      const Indxs = index ? [{ id: 'i', indxName: name, ...parts }] : [];
      return entity(
        id,
        [...columns].map((column) => field(column, 'int')),
        { Indxs },
      );
    }),
    { appTarget: exampleTarget.target.link },
  );

const outline = ({ collections = [] }: Model): string =>
  collections
    .map((table) => {
      const listColumns = (row: object, keyword: string): string =>
        listRows(getProperty(row, keyword))
          .map(({ keyId, name }) => keyId ?? `(${name as string})`)
          .join('');
      // Prints the name, the key after a colon, the included columns after a plus sign and then
      // the filter. So 'i:ab+d' includes d, while 'i:ab+d > 1' includes nothing and has the filter
      // 'd > 1'.
      const indexes = listRows(getProperty(table, 'Indxs')).map(
        (row) =>
          ` ${row['indxName'] as string}:${listColumns(row, 'indxKey')}+${listColumns(row, 'indxInclude')}${row['indxFilterExpression'] as string}`,
      );
      // Sorted, because a merge may put columns that come along in another order.
      return `${table
        .properties!.map(({ id }) => id)
        .toSorted()
        .join('')}${indexes.join('')}`;
    })
    .join(' | ');

const isOpen = (row: ComparedRow): boolean => row.isConflict || hasOtherPlace(row);

/** What is proposed without a question. Otherwise, what either answer leads to. */
const merge = (base: Model, one: Model, other: Model, isAnswered = isOpen): readonly string[] => {
  const [ancestor, left, right] = [base, one, other].map((model) => ({ model, layout: emptyLayout }));
  const request = { target: exampleTarget, left: left!, right: right! };
  const { comparison, decisions } = atOnce(compareWithBase(request, ancestor!));
  const rows = comparison.differences.filter(isAnswered);
  // Any conflict leads to two merges, in which all the chosen rows get the same side. Otherwise
  // the decisions stay as they were proposed.
  const answers = comparison.differences.some(({ isConflict }) => isConflict)
    ? (['left', 'right'] as const).map((side) =>
        atOnce(followDeletions(comparison, decideFor(decisions, rows, side), rows)),
      )
    : [decisions];
  return answers.map((each) => outline(atOnce(mergeModels(comparison, each)).model));
};

const ab = { key: 'ab' };
const base = shop({ t: ['abcd', ab], u: ['x'] });
const split = shop({ t: ['cd'], u: ['abx', ab] });

// The index follows a and b without a question as long as it names no others. Once it also needs
// d, which stays in t, either answer keeps it whole: with its columns in u, or with all of them
// back in t. An index on d alone shares no column with the moved one, so both stay, and the one in
// u becomes i_1.
test.each([
  ['turns round', { key: 'ba' }, ['cd | abx i:ba+']],
  ['gives another column', { key: 'abd' }, ['cd | abx i:ab+', 'abcd i:abd+ | x']],
  ['adds a column to', { key: 'ab', included: 'd' }, ['cd | abx i:ab+', 'abcd i:ab+d | x']],
  ['gives a filter', { key: 'ab', filter: 'd > 1' }, ['cd | abx i:ab+', 'abcd i:ab+d > 1 | x']],
  ['gives only other columns', { key: 'd' }, ['cd i:d+ | abx i_1:ab+']],
])('an index that one person takes along with its columns, and the other one %s', (_, index, expected) => {
  const changed = shop({ t: ['abcd', index], u: ['x'] });
  expect(merge(base, split, changed)).toEqual(expected);
  expect(merge(base, changed, split)).toEqual(expected.toReversed());
});

test('an index goes along where each person moves one of its columns to the same table', () => {
  const [one, other] = ['a', 'b'].map((column) => {
    // For 'a', t keeps bcd, u gets ax, and the key has a lost part in place of a. Neither side has
    // the whole index in one table.
    const [left, lost] = [column === 'a' ? 'b' : 'a', { name: column, isLost: true }];
    const { collections, ...model } = shop({ t: [`${left}cd`, ab], u: [`${column}x`] });
    const [t, u] = collections!;
    const indxKey = listParts('ab').map((part) => (part.keyId === column ? lost : part));
    const Indxs = listRows(getProperty(t, 'Indxs')).map((row) => ({ ...row, indxKey }));
    return { ...model, collections: [{ ...t!, Indxs }, u!] };
  });
  expect(merge(base, one!, other!)).toEqual(['cd | abx i:ab+']);
  expect(merge(base, other!, one!)).toEqual(['cd | abx i:ab+']);
});

test('an index that comes along into a table where the other person has made one of that name gets another one', () => {
  const added = shop({ t: ['abcd', ab], u: ['x'] });
  const [t, u] = added.collections!;
  const Indxs = [{ id: 'j', indxName: 'i', indxKey: listParts('x'), indxInclude: [], indxFilterExpression: '' }];
  const other = { ...added, collections: [t!, { ...u!, Indxs }] };
  // Merges in both orders and takes only the index names, the text before each colon. They are
  // sorted, so it doesn't matter which index is printed first.
  const names = [split, other].map((one, side, all) =>
    merge(base, one, all[1 - side]!)[0]!
      .match(/i\S*(?=:)/g)
      ?.toSorted(),
  );
  expect(names).toEqual([
    ['i', 'i_1'],
    ['i', 'i_1'],
  ]);
});

test('an index that one person takes along stands in its former table where the columns are left there', () => {
  const own = { key: 'ab', included: 'c' };
  const [former, moved] = [shop({ t: ['abcd', own], u: ['x'] }), shop({ t: ['d'], u: ['abcx', own] })];
  // Here c is gone from the table as well as from the index, so the answer for this side must also
  // bring a and b back to t.
  const shorter = shop({ t: ['abd', ab], u: ['x'] });
  expect(merge(former, moved, shorter)).toEqual(['d | abcx i:ab+c', 'abd i:ab+ | x']);
});

test('an index comes back with its columns where the table is deleted to which one person has moved them', () => {
  const without = shop({ t: ['abcd', ab] });
  const expected = ['cd | abx i:ab+', 'abcd i:ab+'];
  // Only conflicts are answered here, not rows that merely have another place. The columns and the
  // index must still return to t by themselves when the deletion of u wins.
  expect(merge(base, split, without, ({ isConflict }) => isConflict)).toEqual(expected);
  expect(merge(base, without, split, ({ isConflict }) => isConflict)).toEqual(expected.toReversed());
});

test('an index that one person takes along and changes, and the other one deletes, is asked about', () => {
  const changed = shop({ t: ['cd'], u: ['abx', { key: 'ba' }] });
  const deleted = shop({ t: ['abcd'], u: ['x'] });
  expect(merge(base, changed, deleted)).toEqual(['cd | abx i:ba+', 'abcd | x']);
  expect(merge(base, deleted, changed)).toEqual(['abcd | x', 'cd | abx i:ba+']);
  // Moved but otherwise unchanged, the index is no reason to ask: the deletion wins and the
  // columns still move.
  expect(merge(base, split, deleted)).toEqual(['cd | abx']);
  // The table may have an index of that name already, and filters name columns that were renamed on the way.
  const named = shop({ t: ['cd'], u: ['abx', { ...ab, name: 'i_1' }] });
  expect(merge(base, named, deleted)).toEqual(['cd | abx']);
  // The two filters differ only in their text, 'a > 1' and 'new_a > 1', which must not count as a
  // change that keeps the index from being deleted.
  const filtered = (filter: string): readonly Model[] => [
    shop({ t: ['abcd', { ...ab, filter }], u: ['x'] }),
    shop({ t: ['cd'], u: ['abx', { ...ab, filter: `new_${filter}` }] }),
  ];
  const [former, renamed] = filtered('a > 1');
  expect(merge(former!, renamed!, deleted)).toEqual(['cd | abx']);
});
