/** Updates everything that is built from the sources: parsers and page, and the browser for the page. */
import { access, constants, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { lock } from 'proper-lockfile';
import { succeeds } from '../common/succeeds.ts';
import { buildLetterWidths } from './buildLetterWidths.ts';
import { buildPage } from './buildPage.ts';
import { buildParsers } from './buildParsers.ts';
import { projectRoot } from './freshness.ts';
import { installPrograms } from './installPrograms.ts';

const buildFolder = join(projectRoot, 'build');
// Where another user has installed the application, all is used as it is.
const isOwn = await succeeds(mkdir(buildFolder, { recursive: true }).then(() => access(buildFolder, constants.W_OK)));
// Simultaneous builds would remove each other's files. The second one waits, and then has nothing left to do.
const release = isOwn && (await lock(buildFolder, { retries: { retries: 600, minTimeout: 200, maxTimeout: 500 } }));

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
  const how = process.argv.includes('--commands') ? 'npm run cli -- version' : 'npm start';
  const advice = `A part of the application isn't built yet, and you can't write into its folder. Whoever owns that has to do so once:\n  cd ${projectRoot}\n  ${how}`;
  if (isOwn) console.error(error instanceof Error ? error.message : error);
  else console.error(advice);
  process.exitCode = 1;
} finally {
  if (release) await release();
}
