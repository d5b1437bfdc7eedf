/*
 * Checks that holding validation delays the marks of an edit, and that releasing it brings them
 * without another edit.
 */
import { expect, test, vi } from 'vitest';
import { createShopStore } from '../../testing/exampleShop.ts';
import type { Host } from '../host/host.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { validationHeld } from './holdValidation.ts';
import { watchModel } from './watchModel.ts';

test('nothing is marked while a person fills in what they have just added', async () => {
  vi.useFakeTimers();
  const store = createShopStore();
  const { dispatch, getState } = store;
  watchModel({ store, host: {} as Host });
  // Lets the first check, which waits 200 ms, finish before the hold, so that only the edit below
  // is left to check.
  await vi.advanceTimersByTimeAsync(1000);

  dispatch(validationHeld(true));
  const [first, ...others] = getState().mainModel.collections!;
  const indexes = [{ id: 'i', name: 'i', key: [] }];
  dispatch(modelReplaced({ model: { ...getState().mainModel, collections: [{ ...first!, indexes }, ...others] } }));
  const getMarks = () => getState().mainModel.collections![0]!.quorvelanMeta?.validationErrors;
  await vi.advanceTimersByTimeAsync(1000);
  expect(getMarks()).toBeUndefined();

  // The model still differs from the last one checked, so this change of state makes a check due.
  dispatch(validationHeld(false));
  await vi.advanceTimersByTimeAsync(1000);
  expect(getMarks()).toEqual({ indexes: true });
});
