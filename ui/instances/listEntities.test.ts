/*
 * Checks when paging stops, with a peer that answers each request with the same page.
 */
import { expect, test } from 'vitest';
import type { Peer } from '../../common/messages/peer.ts';
import { hasNextPage, listNextPage } from './listEntities.ts';

const pageOf = (...dbCollections: readonly string[]) => [
  { dbName: 'shop', dbCollections },
  { dbName: '', loadMore: true },
];

// An empty page still leads on, because it repeats nothing; one with the known orders again drops
// the marker.
test.each([
  [['items'], true],
  [[], true],
  [['orders'], false],
])('after the orders, a page with %j leads on: %s', async (names, leadsOn) => {
  const main = { request: async () => pageOf(...names) } as unknown as Peer;

  expect(hasNextPage(await listNextPage(main, { includeSystemCollection: false }, pageOf('orders')))).toBe(leadsOn);
});
