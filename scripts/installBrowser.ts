import { spawnSync } from 'node:child_process';
import { findBrowser } from '../main/window/findBrowser.ts';

/** Installs a browser where the system's package manager does it without a question; says what to do elsewhere. */
export const installBrowser = (): void => {
  if (findBrowser()) return;

  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '--non-interactive'];
  const apt = (...words: string[]) => {
    const [command = 'apt-get', ...rest] = [...asRoot, 'apt-get', ...words];
    return spawnSync(command, rest, {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  };
  if (process.platform === 'linux' && !apt('--version').error) {
    console.log('Installing the browser that shows the window…');
    apt('update');
    apt('install', '--yes', '--no-install-recommends', 'chromium');
  }
  if (!findBrowser()) {
    console.warn('No browser found to show the window in. Install Chromium, Chrome or Edge; commands work without.');
  }
};
