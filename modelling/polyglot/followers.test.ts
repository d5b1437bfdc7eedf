/*
 * Takes the shop into an empty model, then again with other entity descriptions, and compares the
 * collections of both results.
 */
import { expect, test } from 'vitest';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { polyglotShop, takeFrom } from '../../testing/polyglotShop.ts';
import { getEmptyModel } from '../items/newEntities.ts';

test('an update from the source leaves the keys of what follows it in their order, so that files stay alike', () => {
  const { model } = takeFrom({ target, model: getEmptyModel(target) });
  const collections = polyglotShop.collections?.map((entity) => ({ ...entity, description: 'Updated' }));
  const updated = takeFrom({ target, model, polyglotModel: { ...polyglotShop, collections } }).model;

  // Without a new array, the strings below would match even if the update had done nothing.
  expect(updated.collections).not.toBe(model.collections);
  // Strings differ when keys change places, which toEqual would overlook.
  expect(JSON.stringify(updated.collections)).toBe(JSON.stringify(model.collections));
});
