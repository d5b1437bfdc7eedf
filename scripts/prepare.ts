/** Brings everything up to date that is made from the sources: parsers, page, and the browser that shows the page. */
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
// Two builds at once would take each other's files away; the second one finds the work done.
const release = await lock(buildFolder, { retries: { retries: 600, minTimeout: 200, maxTimeout: 500 } }).catch(
  (error: NodeJS.ErrnoException) => {
    // Somebody else has installed the application, and has probably built all of it.
    if (!['EACCES', 'EPERM', 'EROFS'].includes(error.code ?? '')) throw error;
  },
);

try {
  const isMeasuring = process.argv.includes('--measuring');
  const building = buildLetterWidths().then(() =>
    Promise.all([buildParsers(), buildPage(), ...(isMeasuring ? [buildPage('measuring')] : [])]),
  );
  // Whoever runs commands somewhere may have no use for a browser.
  const installing = process.argv.includes('--commands') || installPrograms({ isForTests: isMeasuring });
  const [isSettled] = await Promise.all([installing, building]);
  // scripts/setup.js knows this number.
  if (!isSettled) process.exitCode = 3;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
} finally {
  await release?.();
}
