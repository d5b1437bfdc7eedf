/*
 * Starts real processes that each open a browser with a profile in a shared temporary folder, and
 * kills one of them. The next start has to remove the profile of the killed run and spare that of
 * the living one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, existsSync, mkdirSync, mkdtempSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const openBrowser = `
  const { launchBrowser } = await import(${JSON.stringify(join(import.meta.dirname, '../window/browser.ts'))});
  await launchBrowser({});
  console.log('open');
`;

test('what a killed run has left goes with the next start, and what a living one has stays', async () => {
  const temporary = mkdtempSync(join(tmpdir(), 't'));
  const start = async () => {
    // Which of these variables tmpdir() reads depends on the system, so all three are set.
    const environment = { ...process.env, TMPDIR: temporary, TEMP: temporary, TMP: temporary };
    const run = spawn(process.execPath, ['--input-type=module', '--eval', openBrowser], {
      env: environment,
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    // The output comes once the browser is open, so its profile can be looked up by the process
    // number in the folder's name.
    await once(run.stdout, 'data');
    const [profile = ''] = readdirSync(temporary).filter((name) => name.includes(`-${run.pid}-`));
    return {
      hasProfile: () => existsSync(join(temporary, profile, 'Default')),
      kill: () => run.kill('SIGKILL') && once(run, 'exit'),
    };
  };
  const killed = await start();
  const living = await start();
  await killed.kill();
  // SIGKILL leaves no time for exit handlers, so the folder of the killed run is still there.
  expect([killed, living].map((run) => run.hasProfile())).toEqual([true, true]);

  const ofAnother = join(temporary, 'quorvelan-browser-999999999-abcdef');
  mkdirSync(ofAnother);
  // Only root can give a folder away, and could remove it.
  const isRoot = process.getuid?.() === 0;
  // As root, the folder gets another owner and must stay. Otherwise it belongs to this user and
  // must go.
  if (isRoot) chownSync(ofAnother, 65_534, 65_534);

  const next = await start();
  // Leftovers are removed in the background, so their end has to be polled for.
  await expect.poll(() => killed.hasProfile()).toBe(false);
  await expect.poll(() => existsSync(ofAnother)).toBe(isRoot);
  expect(living.hasProfile()).toBe(true);
  await Promise.all([living.kill(), next.kill()]);
});
