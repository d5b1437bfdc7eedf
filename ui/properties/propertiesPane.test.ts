/*
 * Checks through a shop store that a group follows its default until a toggle is stored for its
 * own place, and that the stored toggle then beats either default.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../testing/exampleShop.ts';
import { isGroupOpen, propertyGroupToggled } from './propertiesPane.ts';

test('a group is as it is at first until a person folds or opens it, whatever the others are', () => {
  const { dispatch, getState } = createShopStore();
  // Asks with both defaults at once, so two equal answers prove that a stored state decided.
  const look = () => [true, false].map((isOpenAtFirst) => isGroupOpen(getState(), 'indexes', isOpenAtFirst));
  expect(look()).toEqual([true, false]);

  dispatch(propertyGroupToggled({ place: 'indexes', isOpen: false }));
  dispatch(propertyGroupToggled({ place: 'users', isOpen: true }));
  expect(look()).toEqual([false, false]);
  dispatch(propertyGroupToggled({ place: 'indexes', isOpen: true }));
  expect(look()).toEqual([true, true]);
});
