/**
 * Runs all tests, and the checks beside them: by themselves, these would leave most processors idle for half a minute.
 * Fails if either fails.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { join } from 'node:path';
import { projectRoot } from './freshness.ts';

const vitest = join(projectRoot, 'node_modules/vitest/vitest.mjs');
const tests = spawn(process.execPath, [vitest, 'run', ...process.argv.slice(2)], { stdio: 'inherit' });
// On Windows npm is a script, which only a shell can run. The second stream joins the first, so that all stays in order.
const checks = spawn('npm run --silent check 2>&1', { shell: true, stdio: ['ignore', 'pipe', 'inherit'] });

const checking = Promise.all([text(checks.stdout), once(checks, 'close')]).then(([output, [status]]) => {
  const complaint = status === 0 ? undefined : `\nThe checks have failed:\n${output}`;
  // Nobody waits for the tests to hear of it. At the end it is said once more: among their output, it is easily missed.
  if (complaint && tests.exitCode === null) console.error(complaint);
  return complaint;
});
const [[status], complaint] = await Promise.all([once(tests, 'close'), checking]);
if (complaint) console.error(complaint);
process.exitCode = status === 0 && !complaint ? 0 : 1;
