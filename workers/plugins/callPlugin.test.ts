/*
 * Runs plugins through `callPlugin` as the worker does, most of them written to a temporary folder
 * for one test. Covered are what reaches the log, how errors are worded and how names are kept
 * from breaking a script; the last test calls `importCouchbase` directly.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Peer } from '../../common/messages/peer.ts';
import { examplePluginFolder } from '../../testing/examplePlugin.ts';
import { callPlugin, forwardToApplication } from './callPlugin.ts';
import { importCouchbase } from './modulesForPlugins.ts';

test('the settings of a connection reach the log only with an error', async () => {
  const pluginPath = mkdtempSync(join(tmpdir(), 'plugin-'));
  onTestFinished(() => rmSync(pluginPath, { recursive: true }));
  mkdirSync(join(pluginPath, 'forward_engineering'));
  writeFileSync(
    join(pluginPath, 'forward_engineering/api.js'),
    `exports.testConnection = (data, logger, callback) => {
      logger.log('info', data, 'Connecting');
      logger.log('info', { user: 'ada' }, 'connectionInfo');
      logger.log('error', data, 'Refused');
      callback();
    };`,
  );
  // Forwarding the log needs nothing but `push` here, so the rest of the peer is left out.
  const push = vi.fn();
  const call = { runId: '', pluginPath, method: 'testConnection', data: { port: 1433 } };

  // The plugin calls back without arguments, which arrives as null.
  expect(await callPlugin(call, forwardToApplication({ push } as unknown as Peer, call.runId))).toBe(null);
  // Of the plugin's three entries, only the title of the error appears. Neither "Connecting" nor
  // "connectionInfo" is pushed, though both were logged.
  expect(push.mock.calls.map(([, { title }]) => title)).toEqual(['[FE WORKER]', 'Refused', '[FE WORKER]']);
});

test('a slip in the code of a plugin is told with its line, and what the plugin says itself without one', async () => {
  // The spaces in the folder's name check that the path is still found whole when the error is
  // located.
  const pluginPath = mkdtempSync(join(tmpdir(), 'plugin of mine-'));
  onTestFinished(() => rmSync(pluginPath, { recursive: true }));
  mkdirSync(join(pluginPath, 'forward_engineering'));
  const file = join(pluginPath, 'forward_engineering/api.js');
  writeFileSync(
    file,
    `exports.generateScript = (data) => data.tables.map(String);
    exports.validate = () => { throw new Error('The catalogue is locked.'); };`,
  );
  const call = (method: string) => callPlugin({ pluginPath, method, data: {} }, { log: () => {}, progress: () => {} });

  await expect(call('generateScript')).rejects.toThrow(new RegExp(`undefined.*\nFile: ${file}:1$`, 's'));
  await expect(call('validate')).rejects.toThrow(/^The catalogue is locked\.$/);
});

test('no name ends the batch of a starter query', async () => {
  // In scripts for SQL Server, GO alone on a line ends a batch. A name with such lines could end
  // the query early and have the rest run as statements.
  const jsonSchema = JSON.stringify({ name: 'orders\nGO\nDROP TABLE customers\nGO\n' });
  const data = { jsonSchema, containerData: [], modelData: {} };
  const call = { pluginPath: examplePluginFolder, method: 'generateScript', data };

  const query = await callPlugin(call, { log: () => {}, progress: () => {} });
  expect(query).toMatch(/^EXEC\(N'SELECT.*\[orders\n.*DROP TABLE/s);
  // With the flag m, the pattern looks at every line of the query, not just at its start and end.
  expect(query).not.toMatch(/^GO$/m);
});

test('a Couchbase library that misses OpenSSL says how to get it', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  // The failing loader and the platform are passed in, so the test needs neither macOS nor the
  // real library.
  const loadLibrary = () => {
    throw new Error('Library not loaded: openssl@3');
  };

  await expect(importCouchbase({ loadLibrary, platform: 'darwin' })).rejects.toThrow('"brew install openssl"');
});
