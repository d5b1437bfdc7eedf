import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

/** Builds the parsers and the page, since tests would otherwise use outdated ones. */
export const setup = (): void => {
  const words = [join(import.meta.dirname, '../scripts/setup.js'), '--measuring'];
  const { status } = spawnSync(process.execPath, words, { stdio: 'inherit' });
  if (status !== 0) throw new Error('What the tests need could not be built');
};
