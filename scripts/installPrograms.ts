import { spawn, spawnSync } from 'node:child_process';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser } from '../main/window/findBrowser.ts';
import { projectRoot } from './freshness.ts';

/** Where it lies, the next start tries again. scripts/setup.js looks for it. */
const failure = join(projectRoot, 'build/.browserNotInstalled');

/** The second package lets ordinary users start the browser where the system allows them no namespaces of their own. */
const browserPackages = ['chromium', 'chromium-sandbox'];

/**
 * Installs a browser, and what the tests call, where the system's package manager does it without a question. Says what
 * to do elsewhere.
 */
export const installPrograms = async ({ isForTests }: { readonly isForTests: boolean }): Promise<void> => {
  const hadBrowser = findBrowser() !== undefined;
  const packages = [
    ...(hadBrowser ? [] : browserPackages),
    ...(isForTests && spawnSync('ssh', ['-V']).error ? ['openssh-client'] : []),
  ];
  if (packages.length > 0 && process.platform === 'linux' && mayInstall()) {
    console.log(`Installing ${packages.join(', ')}…`);
    if (!hadBrowser) writeFileSync(failure, '');
    // An installation that was interrupted, by Ctrl+C perhaps, would block all others.
    const installation = `dpkg --configure -a; apt-get update;
      exec apt-get install --yes --no-install-recommends ${packages.join(' ')}`;
    // One process for all of it: the parsers and the page are built meanwhile, and leave this one no time.
    const [command, ...words] = asRoot('sh', '-c', installation);
    const child = spawn(command, words, { stdio: ['ignore', 'ignore', 'inherit'], env });
    await new Promise((resolve) => child.once('error', resolve).once('close', resolve));
  }
  if (findBrowser()) rmSync(failure, { force: true });
  else console.warn('No browser found to show the window in. Install Chromium, Chrome or Edge; commands work without.');
};

const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };

const mayInstall = (): boolean => {
  const [command, ...words] = asRoot('apt-get', '--version');
  return spawnSync(command, words, { stdio: 'ignore' }).status === 0;
};

/** Nobody is asked for a password. */
const asRoot = (command: string, ...words: readonly string[]): readonly [string, ...string[]] =>
  process.getuid?.() === 0 ? [command, ...words] : ['sudo', '--non-interactive', command, ...words];
