/*
 * Plays through the dialogs of generating a document, answering each in turn, to check the warning
 * about a missing logo and the paper handed to the worker. The thunk is dispatched without
 * awaiting it, since it can't finish until its dialogs are answered.
 */
import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { answer, pathOf, shop, startWindow, store } from '../../testing/windowRun.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { printSettingsChanged } from '../printing/printSettings.ts';
import { documentationOptions } from '../store/documentationOptions.ts';
import type { DocumentWork } from './channels.ts';
import { generateDocumentation } from './generateDocumentation.ts';

test('a logo that is gone is told before anything is written, and one that is there is not', async () => {
  store.dispatch(showDocument({ document: shop, file: {} }));
  store.dispatch(documentationOptions.change({ documentationLogo: pathOf('logo.png') }));
  const first = store.dispatch(generateDocumentation('md'));
  expect(await answer('options')).toBe(`Path to custom logo image is incorrect: ${pathOf('logo.png')}`);
  await first;
  // The options open without being awaited by the first run, so they may appear after it is done.
  await expect.poll(() => store.getState().dialogs[0]?.request).toEqual({ page: 'documentation' });
  await answer();

  // The file only has to be there: the next dialog is then the choice of contents, not the
  // warning.
  writeFileSync(pathOf('logo.png'), 'png');
  const second = store.dispatch(generateDocumentation('md'));
  expect(await answer()).toBe('Generate Markdown documentation');
  await second;
});

test.each([
  ['A0', 'A4'],
  ['Ledger', 'letter'],
] as const)('whoever prints diagrams on %s reads documents on %s', async (pageSize, paper) => {
  const works: DocumentWork[] = [];
  // This handler records the work and writes nothing, so the export counts as done at once.
  await startWindow({ 'documents:write': (work) => void works.push(work) });
  store.dispatch(showDocument({ document: shop, file: {} }));
  store.dispatch(printSettingsChanged({ pageSize }));
  const done = store.dispatch(generateDocumentation('md'));
  // The answers go to the choice of contents, the path and the closing message, in this order.
  await answer(new Set(['modelDiagram']));
  await answer([pathOf('shop.md')]);
  await answer();
  await done;

  expect(works.map(({ request }) => request.paper)).toEqual([paper]);
});
