/*
 * Steps three times forward and once back through the activities, so that it passes the end of the
 * bar in both directions: from last to first, and back.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../testing/exampleShop.ts';
import '../app/features.ts';
import { changeContext, getActivity } from './activity.ts';

test('the contexts of the window follow one another in a circle', () => {
  const { dispatch, getState } = createShopStore();
  const shown = (['next', 'next', 'next', 'previous'] as const).map((direction) => {
    dispatch(changeContext(direction));
    return getActivity(getState());
  });
  expect(shown).toEqual(['gitContext', 'health-check', 'welcomePage', 'health-check']);
});
