/*
 * Pins the stored form of the tabs in both directions: what toStoredTabs writes, what
 * readStoredTabs takes back, and that unreadable input gives undefined instead of throwing.
 */
import { expect, test } from 'vitest';
import { shopModel } from '../../../testing/exampleShop.ts';
import { readStoredTabs, toStoredTabs } from './storedTabs.ts';

const centralPane = {
  id: 'orders',
  topTabs: ['orders'],
  bottomTabs: { model: 'modeldefinitions', objects: { orders: 'jsonpreview' } },
};

test('tabs are kept in the form of earlier versions, and theirs are restored', () => {
  const stored = {
    id: 'orders',
    topTabs: [{ id: 'orders', name: 'orders', type: 'collection' }],
    bottomTabs: { model: { active: 'modeldefinitions' }, collection: { orders: 'jsonpreview' }, diagramView: {} },
  };
  expect(toStoredTabs({ centralPane, mainModel: shopModel })).toEqual(stored);
  expect(readStoredTabs(stored)).toEqual(centralPane);
  // An id of -1 isn't text, so the result has none, and "Diagram" comes back in lower case.
  expect(readStoredTabs({ id: -1, topTabs: [], bottomTabs: { model: { active: 'Diagram' }, collection: {} } })).toEqual(
    {
      topTabs: [],
      bottomTabs: { model: 'diagram', objects: {} },
    },
  );
});

test('those of version 0.1.0 are restored, and what is none is left', () => {
  expect(readStoredTabs(centralPane)).toEqual(centralPane);
  // The empty tab has no id, so the list of ids isn't all text and the whole is refused.
  expect([undefined, { topTabs: [{}], bottomTabs: { model: 'diagram' } }].map(readStoredTabs)).toEqual([
    undefined,
    undefined,
  ]);
});
