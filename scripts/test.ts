/**
 * Runs all tests, and the checks. Tests that start processes hold each other up: on all processors at once, they take as
 * long as on half of them. So the quick tests and the checks run beside them. Fails if any of these fails.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { join } from 'node:path';
import { projectRoot } from './freshness.ts';

const vitest = join(projectRoot, 'node_modules/vitest/vitest.mjs');
const words = process.argv.slice(2);
const isWhole = words.length === 0;
const ofProcesses = ['--project=!4-quick', '--maxWorkers=50%'];
const tests = spawn(process.execPath, [vitest, 'run', ...(isWhole ? ofProcesses : words)], { stdio: 'inherit' });

/** Runs a command, and shows what it has said once it has ended. Returns that again if it has failed. */
const runBeside = async (command: string): Promise<string | undefined> => {
  // On Windows npm is a script, which only a shell can run. The second stream joins the first, so that all stays in order.
  const child = spawn(`${command} 2>&1`, { shell: true, stdio: ['ignore', 'pipe', 'inherit'] });
  const [output, [exitCode]] = await Promise.all([text(child.stdout), once(child, 'close')]);
  if (output) console.log(output);
  return exitCode === 0 ? undefined : output;
};

const quick = `"${process.execPath}" "${vitest}" run --project=4-quick --maxWorkers=40%`;
const beside = ['npm run --silent check', ...(isWhole ? [quick] : [])].map(runBeside);
const [[status], ...complaints] = await Promise.all([once(tests, 'close'), ...beside]);
const failed = complaints.filter((complaint) => complaint !== undefined);
// Among the output of the tests, it is easily missed.
for (const complaint of failed) console.error(`\nThis has failed, too:\n${complaint}`);
process.exitCode = status === 0 && failed.length === 0 ? 0 : 1;
