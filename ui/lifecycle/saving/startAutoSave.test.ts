/*
 * Counts what startAutoSave dispatches on a fake clock, with a spy as dispatch. Each round of
 * scrollFor reports input and then lets one second pass, so a check during scrolling finds the
 * last action only a second old, short of a pause.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startAutoSave } from './startAutoSave.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('saving waits until the person pauses, though not for ever', async () => {
  const save = vi.fn(async () => {});
  let scroll = (): void => {};
  startAutoSave({
    host: { onInput: (listener) => (scroll = listener) },
    store: { dispatch: save as never, subscribe: () => () => {} },
  });
  const scrollFor = async (seconds: number): Promise<void> => {
    for (let second = 0; second < seconds; second++) {
      scroll();
      await vi.advanceTimersByTimeAsync(1000);
    }
  };

  await scrollFor(30);
  expect(save).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(2000);
  expect(save).toHaveBeenCalledTimes(1);
  await scrollFor(61);
  expect(save).toHaveBeenCalledTimes(2);
});
