import { spawn } from 'node:child_process';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser } from '../main/window/findBrowser.ts';
import { projectRoot } from './freshness.ts';

/** Where it lies, the next start tries again. scripts/setup.js looks for it. */
const failure = join(projectRoot, 'build/.browserNotInstalled');

/** Installs a browser where the system's package manager does it without a question; says what to do elsewhere. */
export const installBrowser = async (): Promise<void> => {
  const canInstall = !findBrowser() && process.platform === 'linux' && (await runAsRoot('apt-get', '--version'));
  if (canInstall) {
    console.log('Installing the browser that shows the window…');
    writeFileSync(failure, '');
    // An installation that was interrupted, by Ctrl+C perhaps, would block all others.
    await runAsRoot('dpkg', '--configure', '-a');
    await runAsRoot('apt-get', 'update');
    // The second lets ordinary users start it where the system allows them no namespaces of their own.
    await runAsRoot('apt-get', 'install', '--yes', '--no-install-recommends', 'chromium', 'chromium-sandbox');
  }
  if (findBrowser()) rmSync(failure, { force: true });
  else console.warn('No browser found to show the window in. Install Chromium, Chrome or Edge; commands work without.');
};

/** Tells whether it has worked. Nobody is asked for a password. */
const runAsRoot = (...words: readonly string[]): Promise<boolean> => {
  const [command = '', ...rest] = process.getuid?.() === 0 ? words : ['sudo', '--non-interactive', ...words];
  const child = spawn(command, rest, {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
  return new Promise((resolve) => {
    child.once('error', () => resolve(false)).once('close', (status) => resolve(status === 0));
  });
};
