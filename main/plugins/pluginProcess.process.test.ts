/*
 * Runs small plugins, written to temporary folders, in real processes, and checks their answers,
 * their errors and that their processes end. Most tests go through a helper that starts a process
 * of its own for a single call, while one uses the pool of runs to see when a process is used
 * again. Each plugin first reports its process ID as progress, which lets a test look for that
 * process afterwards.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { isCancellation } from '../../common/cancellation.ts';
import { packTexts } from '../../common/messages/packedTexts.ts';
import { isRunning } from '../../testing/isRunning.ts';
import { startPluginProcess } from './pluginProcess.ts';
import { createPluginRuns } from './pluginRuns.ts';

/** Its method is `code`. Before that, the plugin tells its process. */
const createPlugin = (code: string): string => {
  const pluginPath = mkdtempSync(join(tmpdir(), 'plugin-'));
  mkdirSync(join(pluginPath, 'forward_engineering'));
  writeFileSync(
    join(pluginPath, 'forward_engineering/api.js'),
    `exports.generateScript = exports.validate = async (data, logger, callback, app) => { logger.progress({ message: process.pid }); ${code} };`,
  );
  onTestFinished(() => rmSync(pluginPath, { recursive: true }));
  return pluginPath;
};

/**
 * The answer is returned as a pending promise, so that a test can wait for reports or end the
 * plugin while the call is still running.
 */
const run = (code: string, { method = 'generateScript', patience = 20_000 } = {}) => {
  const pluginPath = createPlugin(code);
  const reports: string[] = [];
  const plugin = startPluginProcess({
    patience,
    onProgress: ({ message }) => reports.push(message),
    findProxy: async () => 'http://proxy:8080',
  });
  onTestFinished(plugin.end);
  return {
    plugin,
    reports,
    answer: plugin.call({ runId: 'run', pluginPath, method, data: packTexts({ name: 'orders' }) }),
  };
};

/**
 * A process may still be listed for a moment after it was told to end, so this asks repeatedly for
 * up to five seconds.
 */
const expectGone = (processId: unknown) =>
  vi.waitFor(() => expect(isRunning(Number(processId))).toBe(false), { timeout: 5000 });

test('a plugin answers with what it was handed and lent, whatever it prints', async () => {
  // The backslash keeps this template literal from filling in the name itself. The plugin does it
  // from its data: “drop ${name}” becomes “drop orders”, then “DROP ORDERS”, and the series
  // collects its one result in an array.
  const { answer } = run(`
    console.log('noise');
    const { assignTemplates } = app.require('@quorvelan/ddl-fe-utils');
    const text = app.require('lodash').upperCase(assignTemplates('drop \${name}', data));
    app.require('async').series([(done) => done(null, text)], callback);`);

  expect(await answer).toEqual(['DROP ORDERS']);
});

test('a validator may be a service on the web, and hears of the proxy', async () => {
  const { answer } = run('callback(null, data.options.proxy)', { method: 'validate' });
  expect(await answer).toBe('http://proxy:8080');
});

// Each row has a title, the plugin's code and the part of the error that must match. The code is
// pasted into the function's body, so “}}” breaks the whole module before any method can run. The
// error in the timer is thrown after the function has returned, so its promise can't carry it.
test.each([
  ['throws', `throw new Error('No such type')`, { message: 'No such type', code: 'ERROR' }],
  ['answers with a text as its error', `callback('Too long')`, { message: 'Too long' }],
  ['says why in another word', `callback({ errmsg: 'Too short' })`, { message: 'Too short' }],
  ['throws in a timer', `setTimeout(() => { throw new Error('Late') })`, { message: 'Late' }],
  ['forgets its callback', `return 'script'`, { message: expect.stringContaining('stopped without an answer') }],
  [
    'is no JavaScript',
    `}}`,
    { message: expect.stringMatching(/^The plugin's code could not be loaded: .*\nFile: .*api.js/) },
  ],
  ['exits', `process.exit(3)`, { message: expect.stringContaining('The plugin ended before it had answered.') }],
  [
    'loses its connection',
    `callback({ message: 'reset', code: 'ECONNRESET' })`,
    { message: expect.stringContaining('Something went wrong'), code: 'ECONNRESET', originalMessage: 'reset' },
  ],
  ['asks for what is not lent', `app.require('fs')`, { message: expect.stringContaining('fs is not exposed') }],
  [
    'opens a keystore without a password',
    `app.require('java-ssl', (error, open) => open('keys.jks', ''))`,
    { message: 'Keystore: keystore password - must not be empty.' },
  ],
])('a plugin that %s gives a sentence', async (_, code, error) => {
  await expect(run(code).answer).rejects.toMatchObject(error);
});

test('a method that the plugin lacks, and one that no plugin has', async () => {
  await expect(run('', { method: 'isDropInStatements' }).answer).rejects.toMatchObject({
    code: 'HANDLER_IS_NOT_DEFINED',
  });
  // Every ordinary object inherits a “constructor”, so a mere lookup by name would find one here.
  await expect(run('', { method: 'constructor' }).answer).rejects.toThrow('API method does not exist!');
});

test('a plugin that hangs is stopped', async () => {
  // The endless loop blocks the plugin's own process, so the limit has to be enforced from
  // outside. The 50 milliseconds let the process ID get out first.
  const { answer, reports } = run('setTimeout(() => { for (;;); }, 50)', { patience: 3000 });

  await expect(answer).rejects.toThrow('The plugin gave no answer for 3 seconds');
  await expectGone(reports[0]);
});

test('a process that stood ready serves one run only', async () => {
  const pluginPath = createPlugin('callback(null, process.pid)');
  const runs = createPluginRuns(() => {});
  onTestFinished(runs.endAll);
  const call = (runId: string) => runs.call({ runId, pluginPath, method: 'generateScript', data: packTexts({}) });
  runs.expect();
  const first = await call('first');
  const again = await call('first');
  const other = await call('other');

  // Both calls of the run “first” got the same process ID, and the run “other” got a different
  // one.
  expect([again === first, other === first]).toEqual([true, false]);
  runs.endAll();
  await Promise.all([first, other].map(expectGone));
});

test.skipIf(process.platform === 'win32')('a cancel is silent, and ends what the plugin started too', async () => {
  const { plugin, answer, reports } = run(`
    const child = require('node:child_process').spawn(process.execPath, ['-e', 'setTimeout(() => {}, 30000)']);
    logger.progress({ message: child.pid });`);
  // The second report is the ID of the child. Ending the plugin earlier could leave nothing to
  // check, as the child might not have started. It would live for 30 seconds, longer than the
  // check waits, so it can't pass by ending on its own.
  await vi.waitFor(() => expect(reports).toHaveLength(2), { timeout: 10_000 });
  plugin.end();

  await expect(answer).rejects.toSatisfy(isCancellation);
  await Promise.all(reports.map(expectGone));
});
