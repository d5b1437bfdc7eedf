/*
 * Checks with real files that a window is told when its model file is replaced and when it is
 * removed. The changes are collected in a list and polled, since they arrive some time after the
 * file operation.
 */
import { mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type {} from '../../common/channels/modelFile.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

test('a window hears when its model file is replaced or removed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'model-file-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const filePath = join(folder, 'shop.json');
  writeFileSync(filePath, '{"modelName":"Shop"}');
  using window = openGitWindow();
  const changes: unknown[] = [];
  window.listen('modelFile:changed', (change) => changes.push(change));
  await window.request('modelFile:subscribeToModelChange', { filePath });

  writeFileSync(join(folder, 'draft'), '{\n  "modelName": "Shop"\n}');
  // Renaming puts a different file at the watched path, instead of writing into the watched one.
  renameSync(join(folder, 'draft'), filePath);
  // Comparing the whole list also shows that the replacement was reported once, not twice.
  await expect.poll(() => changes).toEqual([{ filePath, isDeleted: false }]);

  rmSync(filePath);
  await expect.poll(() => changes.at(-1)).toEqual({ filePath, isDeleted: true });
});
