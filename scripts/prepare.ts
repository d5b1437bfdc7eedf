/** Updates everything that is built from the sources: parsers and page, and the browser for the page. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { lock } from 'proper-lockfile';
import { buildLetterWidths } from './buildLetterWidths.ts';
import { buildPage } from './buildPage.ts';
import { buildParsers } from './buildParsers.ts';
import { projectRoot } from './freshness.ts';
import { installPrograms } from './installPrograms.ts';

const buildFolder = join(projectRoot, 'build');
mkdirSync(buildFolder, { recursive: true });
// Simultaneous builds would remove each other's files. The second one waits, and then has nothing left to do.
const release = await lock(buildFolder, { retries: { retries: 600, minTimeout: 200, maxTimeout: 500 } }).catch(
  (error: NodeJS.ErrnoException) => {
    // Another user has installed the application, and has probably built it completely.
    if (!['EACCES', 'EPERM', 'EROFS'].includes(error.code ?? '')) throw error;
  },
);

try {
  const isMeasuring = process.argv.includes('--measuring');
  const building = buildLetterWidths().then(() =>
    Promise.all([buildParsers(), buildPage(), ...(isMeasuring ? [buildPage('measuring')] : [])]),
  );
  // A browser isn't installed for commands, since they may run on a server.
  const installing = process.argv.includes('--commands') || installPrograms({ isForTests: isMeasuring });
  const [isSettled] = await Promise.all([installing, building]);
  // This status is checked in scripts/setup.js.
  if (!isSettled) process.exitCode = 3;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
} finally {
  await release?.();
}
