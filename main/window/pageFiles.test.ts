import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { keepPageFiles, removeEarlierFiles } from './pageFiles.ts';

// Runs the same clean-up twice on a real temporary folder, while the page is held and after its
// release.
test('what an open window may still load outlasts an update, and goes with the next one', () => {
  const folder = mkdtempSync(join(tmpdir(), 'page-'));
  const assets = join(folder, 'assets');
  mkdirSync(assets);
  for (const name of ['window-1.js', 'window-2.js']) writeFileSync(join(assets, name), '');
  const present = new Set(['assets/window-2.js']);

  const release = keepPageFiles(folder);
  // The mark bears the id of this process, which is running, so the clean-up returns before it
  // deletes anything.
  removeEarlierFiles(folder, present);
  expect(readdirSync(assets)).toEqual(['window-1.js', 'window-2.js']);
  release();
  removeEarlierFiles(folder, present);
  expect(readdirSync(assets)).toEqual(['window-2.js']);
});
