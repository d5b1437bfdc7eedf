/*
 * Filters the same three names by each search, so a row shows what it leaves out as well as finds.
 */
import { expect, test } from 'vitest';
import { isFoundBy } from './isFoundBy.ts';

test.each([
  [undefined, ['Data-Models', 'Übung_2', 'a/b']],
  [' data models ', ['Data-Models']],
  ['ÜBUNG 2', ['Übung_2']],
  ['/', ['a/b']],
  ['models data', []],
])('the search "%s" finds %j', (search, expected) => {
  expect(['Data-Models', 'Übung_2', 'a/b'].filter((name) => isFoundBy(search, name))).toEqual(expected);
});
