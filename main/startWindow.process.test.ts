/*
 * Starts the whole application as a child process that keeps throwing errors while nobody reads
 * its output. The log file then shows whether it survives them, and a signal whether it still ends
 * in order.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

// It goes wrong again and again, from when the application is ready on.
const faults = `
  process.on('newListener', (name) => {
    if (name === 'SIGHUP') setInterval(() => { throw new Error('A fault in one corner'); }, 100);
  });`;

// Elsewhere a window would open on the screen of whoever runs the tests.
test.runIf(process.platform === 'linux')('faults are logged once each, though nobody reads the terminal', async () => {
  const home = mkdtempSync(join(tmpdir(), 'start-'));
  // The import runs before the start script, so its listener is there when the application
  // registers SIGHUP, the last of its signals.
  const words = [
    '--import',
    `data:text/javascript,${encodeURIComponent(faults)}`,
    join(import.meta.dirname, 'start.js'),
  ];
  const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: home, DISPLAY: '', WAYLAND_DISPLAY: '' };
  const child = spawn(process.execPath, words, { env });
  onTestFinished(() => {
    child.kill('SIGKILL');
    rmSync(home, { recursive: true, force: true });
  });
  const ended = once(child, 'exit');
  // With the reading ends closed, the child's writes to the terminal fail.
  child.stdout.destroy();
  child.stderr.destroy();

  const log = join(home, 'Documents/QuorvelanLogs/Quorvelan.log');
  const readLog = () => (existsSync(log) ? readFileSync(log, 'utf8') : '');
  await expect.poll(() => readLog().match(/"message": "A fault/g)?.length, { timeout: 20_000 }).toBeGreaterThan(3);
  expect(readLog()).not.toContain('EPIPE');
  child.kill('SIGTERM');
  // Code 0 and no signal: the process handled SIGTERM and exited by itself.
  expect(await ended).toEqual([0, null]);
});
