/*
 * Replaces the clock and both output streams, to see which progress steps are printed at log level
 * 4.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createOutput } from './output.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('without a terminal, the log of a job tells which step takes long, and no other', () => {
  vi.useFakeTimers();
  let printed = '';
  for (const stream of [process.stdout, process.stderr])
    vi.spyOn(stream, 'write').mockImplementation((text) => {
      printed += String(text);
      return true;
    });
  const { showProgress, report } = createOutput(4);
  // `first` is replaced after 30 seconds, `second` stays for the full 60, the empty step prints
  // nothing, and `report` cancels `third`.
  for (const step of ['first', 'second', '', 'third']) {
    showProgress(step);
    vi.advanceTimersByTime(step === 'second' || !step ? 60_000 : 30_000);
  }
  report('done');
  vi.advanceTimersByTime(60_000);
  expect(printed).toBe('second\ndone\n');
});
