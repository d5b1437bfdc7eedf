import { spawn } from 'node:child_process';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser } from '../main/window/findBrowser.ts';
import { projectRoot } from './freshness.ts';

/** Where it lies, the next start tries again. scripts/setup.js looks for it. */
const failure = join(projectRoot, 'build/.browserNotInstalled');

/** Installs a browser where the system's package manager does it without a question; says what to do elsewhere. */
export const installBrowser = async (): Promise<void> => {
  const canInstall = !findBrowser() && process.platform === 'linux' && (await apt('--version'));
  if (canInstall) {
    console.log('Installing the browser that shows the window…');
    writeFileSync(failure, '');
    await apt('update');
    await apt('install', '--yes', '--no-install-recommends', 'chromium');
  }
  if (findBrowser()) rmSync(failure, { force: true });
  else console.warn('No browser found to show the window in. Install Chromium, Chrome or Edge; commands work without.');
};

/** Tells whether it has worked. */
const apt = (...words: string[]): Promise<boolean> => {
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '--non-interactive'];
  const [command = 'apt-get', ...rest] = [...asRoot, 'apt-get', ...words];
  const child = spawn(command, rest, {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
  return new Promise((resolve) => {
    child.once('error', () => resolve(false)).once('close', (status) => resolve(status === 0));
  });
};
