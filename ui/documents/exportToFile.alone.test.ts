/*
 * Checks the export in a window that leaves the writing to a worker: its result must equal that of
 * a command, and a stopped export must not touch an existing file. Both tests use one large model,
 * which gives enough work to report progress and to be interrupted.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { createLargeModel } from '../../testing/largeModel.ts';
import { host, pathOf, store } from '../../testing/windowRun.ts';
import { getDiagramSource } from '../editing/diagramViews/diagramSource.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { createWindowStore } from '../store/store.ts';
import { exportToFile } from './exportToFile.ts';
import { toSelection } from './selectionTree.ts';

const document = createLargeModel(100);
const ids = new Set(document.model.collections?.map(({ id }) => id));
/**
 * Shows the document before building the selection, because that is read from the store's state.
 */
const request = (path: string) => {
  store.dispatch(showDocument({ document, file: {} }));
  const selection = toSelection(getDiagramSource(store.getState()), ids);
  // Samples have new ids each time.
  return { format: 'html', path, selection, openDoc: false, options: { includeJsonData: false } } as const;
};

test('a window has its document written by a worker, which writes what a command does', async () => {
  // An unattended host makes the export write in its own process, which gives the second store
  // something to compare with.
  const unattended = { report: () => {}, warn: () => {}, progress: () => {} };
  const command = createWindowStore({
    services: { host: { ...host, unattended } },
    preloadedState: store.getState(),
  });
  const inWindow = pathOf('window.html');
  const inCommand = pathOf('command.html');
  const heard: string[] = [];
  host.main.listen('documents:progress', ({ message = '' }) => heard.push(message));

  expect(await store.dispatch(exportToFile(request(inWindow)))).toBe(true);
  command.dispatch(showDocument({ document, file: {} }));
  expect(await command.dispatch(exportToFile(request(inCommand)))).toBe(true);

  expect(heard.length).toBeGreaterThan(0);
  // Comparing to a boolean keeps two large documents out of the message when this fails.
  expect(readFileSync(inWindow, 'utf8') === readFileSync(inCommand, 'utf8')).toBe(true);
  // Two equally empty files would pass the comparison, but not this.
  expect(readFileSync(inWindow, 'utf8')).toContain('collection_99');
});

test('a cancel and the time limit leave the old document', async () => {
  const path = pathOf('shop.html');
  writeFileSync(path, 'old');
  const wanted = request(path);

  // Running out of time rejects with a message, whereas the cancel below resolves to false.
  await expect(store.dispatch(exportToFile({ ...wanted, options: { timeLimit: 1 } }))).rejects.toThrow('within 1 ms');
  const cancelled = store.dispatch(exportToFile(wanted));
  // The run must have started before it can be cancelled, and a short interval catches it before
  // it ends.
  await expect.poll(() => store.getState().longRuns, { interval: 1 }).toHaveLength(1);
  store.getState().longRuns[0]?.cancel();

  expect([await cancelled, readFileSync(path, 'utf8')]).toEqual([false, 'old']);
});
