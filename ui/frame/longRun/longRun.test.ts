/*
 * Runs long work against a window store and checks the three ways it can go: cancelled, failed,
 * and done with its result. Each test also looks at a side effect of the run: the list of running
 * work must be empty after a cancel or a failure, and the printed lines must not repeat.
 */
import { expect, test } from 'vitest';
import type { Host } from '../../host/host.ts';
import { createWindowStore } from '../../store/store.ts';
import { runLong } from './longRun.ts';

const createStore = (host: Partial<Host> = {}) => createWindowStore({ services: { host: host as Host } });

test('a cancel ends the run at once and tells the work, whose late failure is nobody’s business', async () => {
  const { dispatch, getState } = createStore();
  const work = Promise.withResolvers<string>();
  let signal: AbortSignal | undefined;
  // The work is called before the dispatch returns, so the signal is set and the run is listed
  // when the next line cancels it.
  const running = dispatch(runLong({ title: 'Reading' }, (run) => ((signal = run.signal), work.promise)));

  getState().longRuns[0]!.cancel();
  expect([await running, signal?.aborted, getState().longRuns]).toEqual([undefined, true, []]);
  // The run is over by now, but its race still handles this rejection, so the runner sees no
  // unhandled error.
  work.reject(new Error('The worker was stopped'));
});

test('a failure ends the run and reaches its caller', async () => {
  const { dispatch, getState } = createStore();
  await expect(dispatch(runLong({ title: 'Reading' }, () => Promise.reject(new Error('Full'))))).rejects.toThrow(
    'Full',
  );
  expect(getState().longRuns).toEqual([]);
});

test('a command prints the progress as lines, none twice', async () => {
  const lines: string[] = [];
  const { dispatch } = createStore({
    unattended: { report: () => {}, warn: () => {}, progress: (line) => lines.push(line) },
  });
  const result = await dispatch(
    runLong({ title: 'Reading' }, async ({ report }) => {
      report({ message: 'a.sql', fraction: 0 });
      report({ message: 'a.sql', fraction: 0.5 });
      report({ row: { name: 'orders', step: 'read' } });
      return 7;
    }),
  );
  expect([result, lines]).toEqual([7, ['a.sql', 'orders read']]);
});
