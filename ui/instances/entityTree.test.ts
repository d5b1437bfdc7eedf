/*
 * Covers the path from a server's listing to the chosen containers, and the joining of pages,
 * without a server or a component.
 */
import { expect, test } from 'vitest';
import { createCheckTree, getChosenEntities, onTreeCheckChange, withOtherNodes } from '../frame/checkTree/checkTree.ts';
import { getChosenContainers, joinListings, listNodes } from './entityTree.ts';

test('a container that was checked before it was listed has all its entities checked afterwards', () => {
  const crm = { dbName: 'crm', loadChildren: true };
  const before = createCheckTree(listNodes({ containers: [{ dbName: 'shop', loadChildren: true }, crm] }));
  const listed = { containers: [{ dbName: 'shop', dbCollections: ['a'], views: ['a'] }, crm] };
  // Everything is checked while shop is still pending, so the entity and the view, both called a,
  // must inherit that check once the new nodes replace the old ones.
  const after = withOtherNodes(onTreeCheckChange(before, before.nodes), listNodes(listed));

  expect(getChosenContainers(listed, getChosenEntities(after))).toEqual([
    { name: 'shop', entities: ['a'], views: ['a'] },
    { name: 'crm', entities: [], views: [], loadChildren: true },
  ]);
});

test('the next page takes the place of its entry, and may go on with a container', () => {
  // The second entry is no container but the marker that another page exists.
  const first = [
    { dbName: 'shop', dbCollections: ['a'] },
    { dbName: '', loadMore: true },
  ];

  expect(joinListings(first, [{ dbName: 'shop', dbCollections: ['b'] }, { dbName: 'crm' }])).toMatchObject([
    { dbName: 'shop', dbCollections: ['a', 'b'] },
    { dbName: 'crm' },
  ]);
});
