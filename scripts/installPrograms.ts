import { spawn, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser, ownPrograms } from '../main/window/findBrowser.ts';
import { projectRoot } from './freshness.ts';

/** The second package lets ordinary users start the browser on systems that don't allow them to create namespaces. */
const browserPackages = ['chromium', 'chromium-sandbox'];

/**
 * Installs a browser, and the programs for tests, if that is possible without asking. Otherwise, it prints what to do.
 * Returns false if the next start should try again.
 */
export const installPrograms = async ({ isForTests }: { readonly isForTests: boolean }): Promise<boolean> => {
  const packages = [...(findBrowser() ? [] : browserPackages), ...(isForTests && !hasSsh() ? ['openssh-client'] : [])];
  const isSettled = packages.length === 0 || process.platform !== 'linux' || (await installPackages(packages));
  if (!findBrowser()) {
    console.warn('No browser found to show the window in. Install Chromium, Chrome or Edge; commands work without.');
  }
  return isSettled;
};

const hasSsh = (): boolean => existsSync(join(ownPrograms, 'ssh')) || !spawnSync('ssh', ['-V']).error;

/** Installs all packages with one process, since this one is busy with the parsers and the page meanwhile. */
const installPackages = (packages: readonly string[]): Promise<boolean> => {
  const child = spawn('sh', [join(projectRoot, 'scripts/installPackages.sh'), ...packages], { stdio: 'inherit' });
  return new Promise((resolve) =>
    child.once('error', () => resolve(false)).once('close', (status) => resolve(status === 0)),
  );
};
