/*
 * Checks which foreign keys lose their cascading action when a change could reach one table twice,
 * with small graphs of tables written as text. The position of a key in the text is its rank.
 */
import { expect, test } from 'vitest';
import { isRefused } from './cascades.ts';

test.each([
  ['two keys to one table', 'a>b a>b', [false, true]],
  ['two ways to one table', 'a>b a>c b>d c>d', [false, false, false, true]],
  ['a key that closes the second way above', 'b>d c>d a>b a>c', [false, false, false, true]],
  ['a circle', 'a>b b>a', [false, true]],
  ['a table that refers to itself', 'a>a', [true]],
  ['two parents', 'a>c b>c c>d', [false, false, false]],
])('of %s, the server takes the first', (_, ways, expected) => {
  const relationships = ways.split(' ').map((way, place) => {
    const [parentCollection = '', childCollection = ''] = way.split('>');
    return { id: `${place}`, name: '', parentCollection, childCollection, relationshipOnDelete: 'CASCADE' };
  });
  expect(relationships.map((each) => isRefused(relationships, each, 'relationshipOnDelete'))).toEqual(expected);
  // No relationship here has an update action, so what is refused for deletions must not spill
  // over.
  expect(relationships.some((each) => isRefused(relationships, each, 'relationshipOnUpdate'))).toBe(false);
});
