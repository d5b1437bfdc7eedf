/*
 * Fixes the exact text of built addresses: where parameters go beside a query or fragment, and
 * which signs are escaped or stay readable.
 */
import { expect, test } from 'vitest';
import { buildUrl } from './buildUrl.ts';

test.each([
  ['/a#top', {}, '/a#top'],
  ['/a', { none: null, gone: undefined }, '/a'],
  ['/a#top', { b: 'x y,z' }, '/a?b=x+y,z#top'],
  ['/a?b=1', { c: ['1&2', 3] }, '/a?b=1&c[]=1%262&c[]=3'],
  ['/a', { at: new Date(0), where: { id: 1 } }, '/a?at=1970-01-01T00:00:00.000Z&where=%7B%22id%22:1%7D'],
])('%s with %o is %s', (url, parameters, whole) => {
  expect(buildUrl(url, parameters)).toBe(whole);
});
