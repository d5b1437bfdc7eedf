/*
 * Checks `describeView` against small plugins written to a temporary folder, each with a different
 * `parseViewStatement` or none.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Peer } from '../../common/messages/peer.ts';
import type { ViewStatement } from '../../formats/sql/views/channels.ts';
import { describeView } from './describeView.ts';

// The callback is found both as the second and as the third parameter. The second row also shows
// that `data.target` is the target's `link`. With an empty file, the statement itself comes back
// as `query`.
test.each([
  ['exports.parseViewStatement = (data, done) => done(null, { name: data.statement });', { name: 'SELECT 1' }],
  ['exports.parseViewStatement = (data, logger, done) => done(null, { name: data.target });', { name: 'MINE' }],
  ['', { query: 'SELECT 1' }],
])('a plugin with "%s" describes a view', async (code, described) => {
  const pluginPath = mkdtempSync(join(tmpdir(), 'plugin-'));
  onTestFinished(() => rmSync(pluginPath, { recursive: true }));
  mkdirSync(join(pluginPath, 'reverse_engineering'));
  writeFileSync(join(pluginPath, 'reverse_engineering/api.js'), code);
  const request = { target: { target: { link: 'MINE', pluginPath } }, statement: 'SELECT 1' } as ViewStatement;

  expect(await describeView(request, { push: () => {} } as unknown as Peer)).toEqual(described);
});
