/*
 * Starts a second Node.js process that announces itself in a temporary folder, and checks from
 * this process when it counts as running. The setup waits for that process's first output, which
 * follows its announcement, so no test asks too early. The last test starts a whole instance
 * instead and reads the address that it prints.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { isAnotherInstanceRunning } from './instances.ts';

let folder: string;
let other: ChildProcess;
beforeEach(async () => {
  // No socket can have a path as long as that.
  folder = mkdtempSync(join(tmpdir(), `instances-${'of-somebody-'.repeat(10)}`));
  const script = `
    import { isAnotherInstanceRunning } from ${JSON.stringify(join(import.meta.dirname, 'instances.ts'))};
    await isAnotherInstanceRunning(${JSON.stringify(folder)});
    console.log('announced');
    setInterval(() => {}, 1000);`;
  other = spawn(process.execPath, ['--input-type=module', '--eval', script], { stdio: ['ignore', 'pipe', 'inherit'] });
  await once(other.stdout!, 'data');
});
afterEach(() => {
  other.kill('SIGKILL');
  rmSync(folder, { recursive: true });
});

test('another instance counts as long as it lives, also when it was killed', async () => {
  expect(await isAnotherInstanceRunning(folder)).toBe(true);
  other.kill('SIGKILL');
  await once(other, 'exit');
  expect(await isAnotherInstanceRunning(folder)).toBe(false);
});

test.skipIf(process.platform === 'win32')('one that can only take calls, and not answer them, is dead', async () => {
  // The system still takes connections for a stopped process, but nobody hangs up, so `false`
  // comes after the full 3000 ms.
  other.kill('SIGSTOP');
  expect(await isAnotherInstanceRunning(folder)).toBe(false);
});

test('where nothing can be written, the start goes on', async () => {
  // The folder would lie below a file, so creating it fails. That is logged, and a folder that
  // can't be listed counts as empty.
  expect(await isAnotherInstanceRunning(join(import.meta.filename, 'instances'))).toBe(false);
});

test.runIf(process.platform === 'linux')('without a display, the terminal says where another one opens', async () => {
  const script = `
    import { startInstance } from ${JSON.stringify(join(import.meta.dirname, 'instances.ts'))};
    startInstance({});`;
  const env = { ...process.env, HOME: folder, XDG_CONFIG_HOME: folder, DISPLAY: '', WAYLAND_DISPLAY: '' };
  const terminal = spawn(process.execPath, ['--input-type=module', '--eval', script], { env, detached: true });
  const closed = once(terminal.stdout, 'close');
  const told = await once(terminal.stdout, 'data');
  // What belongs to the terminal ends with it.
  process.kill(-terminal.pid!, 'SIGINT');
  // The new instance inherits this output, so the stream closes once both processes have ended,
  // and the folder can be removed.
  await closed;
  expect(String(told)).toContain('http://127.0.0.1');
});
