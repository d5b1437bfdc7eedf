/*
 * Checks that an export to Markdown which is stopped midway leaves the file that was there, in a
 * window working on real files. One export runs out of time and another is cancelled, and both aim
 * at the same path.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createLargeModel } from '../../testing/largeModel.ts';
import { createWindowWithFiles } from '../../testing/windowWithFiles.ts';
import { getDiagramSource } from '../editing/diagramViews/diagramSource.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { exportToFile } from './exportToFile.ts';
import { toSelection } from './selectionTree.ts';

test('a cancel and the time limit leave the old document', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'documents-'));
  const path = join(folder, 'shop.md');
  writeFileSync(path, 'old');
  const { dispatch, getState } = createWindowWithFiles(folder);
  const document = createLargeModel(100);
  dispatch(showDocument({ document, file: {} }));
  const selection = toSelection(getDiagramSource(getState()), new Set(document.model.collections?.map(({ id }) => id)));
  // Schemas, data and scripts are left out, whatever the window's own options say, as these values
  // take precedence.
  const options = { includeJsonSchema: false, includeJsonData: false, includeTargetScript: false };
  const request = { format: 'md', path, selection, options, openDoc: false } as const;

  // The limit of 1 ms is a failure and rejects.
  await expect(dispatch(exportToFile({ ...request, options: { ...options, timeLimit: 1 } }))).rejects.toThrow(
    'within 1 ms',
  );
  const cancelled = dispatch(exportToFile(request));
  // Polling each millisecond finds the run while it is still going. Cancelling it gives false and
  // no error.
  await expect.poll(() => getState().longRuns, { interval: 1 }).toHaveLength(1);
  getState().longRuns[0]?.cancel();

  expect([await cancelled, readFileSync(path, 'utf8')]).toEqual([false, 'old']);
});
