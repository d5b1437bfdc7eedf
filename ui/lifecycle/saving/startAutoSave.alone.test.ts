import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { getDocument } from '../../store/document.ts';
import { documentSaved } from '../../store/openFile.ts';
import type { Thunk } from '../../store/store.ts';
import { startAutoSave } from './startAutoSave.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** What is written while a person scrolls or pauses, and when: each takes so many milliseconds. */
const startSaving = ({ isSaved = false, duration = 0 }) => {
  const { dispatch, getState } = createShopStore();
  if (isSaved) dispatch(documentSaved({ saved: getDocument(getState()) }));
  const begin = performance.now();
  const written: string[] = [];
  // The expected strings hold these function names, so renaming an action's inner function changes
  // the result.
  const save = async ({ name }: Thunk): Promise<boolean> => {
    written.push(`${Math.round((performance.now() - begin) / 1000)} ${name}`);
    await new Promise((resolve) => setTimeout(resolve, duration));
    return true;
  };
  let scroll = (): void => {};
  startAutoSave({
    host: { onInput: (listener) => (scroll = listener) },
    store: { dispatch: save as never, getState, subscribe: () => () => {} },
  });
  const scrollFor = async (seconds: number): Promise<void> => {
    for (let second = 0; second < seconds; second++) {
      scroll();
      await vi.advanceTimersByTimeAsync(1000);
    }
  };
  return { written, scrollFor };
};

test('saving waits until the person pauses, though not for ever', async () => {
  const { written, scrollFor } = startSaving({ isSaved: true });
  await scrollFor(30);
  expect(written).toEqual([]);
  await vi.advanceTimersByTimeAsync(2000);
  // The save of second 31 ends a fake millisecond later, so at second 91 not quite 60 seconds have
  // passed, and 92 is the first check that saves despite the scrolling.
  await scrollFor(61);
  expect(written).toEqual(['31 autoSaveModelAction', '92 autoSaveModelAction']);
});

test('what no file holds yet gets its first backup within seconds, the next ones when it is worth the time', async () => {
  // The backup of second 1 lasts until 2, more than the 300 ms allowed, which rules out further
  // quick ones for this session. The full save comes at 22, 20 seconds after that.
  const large = startSaving({ duration: 1000 });
  await large.scrollFor(5);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(large.written).toEqual(['1 saveBackupToTempDirectoryAction', '22 autoSaveModelAction']);
});
