import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createHandlers } from '../handlers/handlers.ts';
import { openSettings } from '../settings/settings.ts';
import { openNodeWindow } from './nodeWindow.ts';
import { createWindows } from './windows.ts';

const folder = mkdtempSync(join(tmpdir(), 'node-window-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('a command has a window of its own without any browser', async () => {
  const windows = createWindows();
  const settings = openSettings(folder);
  await settings.set('appearance', 'dark');

  const store = await openNodeWindow({ id: 'command', windows, handlers: createHandlers({ windows, settings }) });

  expect(store.getState().appearance).toMatchObject({ chosen: 'dark' });
  const answer = store.dispatch((_dispatch, _getState, { host }) => host.main.request('instances:ownFolder'));
  expect(await answer).toBe(folder);
});
