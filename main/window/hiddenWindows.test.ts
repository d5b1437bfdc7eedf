/*
 * Opens a hidden window through a complete main process and checks it from both sides: the driver
 * reads how the empty page looks, and the peer sends it a request.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type {} from '../../testing/exampleWorker.ts';
import type {} from '../../ui/app/measuring.tsx';
import { createMainProcess } from '../mainProcess.ts';
import { openSettings } from '../settings/settings.ts';

test('a hidden window needs no main window, starts as a clear sheet, and answers requests', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hidden-window-'));
  const main = createMainProcess({ settings: openSettings(folder), isMeasured: true });
  onTestFinished(async () => {
    await main.close();
    rmSync(folder, { recursive: true });
  });

  const { peer, page } = await main.hiddenWindows.open('/sheet');
  const sheet = await page!.driver.evaluate(() => {
    // The handler is registered inside the page, so the request below has to travel from the main
    // process to the page and back: `['a', 'b']` returns as `['b', 'a']`.
    globalThis.measuring!.host.main.answer('example:reverse', (items) => items.toReversed());
    return [document.body.innerText, getComputedStyle(document.body).backgroundColor];
  });
  expect(sheet).toEqual(['', 'rgba(0, 0, 0, 0)']);
  expect(await peer.request('example:reverse', ['a', 'b'])).toEqual(['b', 'a']);
});
