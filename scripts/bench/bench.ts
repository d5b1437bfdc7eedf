/**
 * Measures how long people have to wait, and prints the results: `npm run bench`, or `npm run bench -- window` for one
 * subject. Each subject is a file here that exports `measures`.
 */
import { globSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setup as startInTemporaryFolder } from '../../testing/temporaryFolder.ts';
import type { Measure } from './measure.ts';

const wanted = process.argv.slice(2);
const removeFolder = startInTemporaryFolder();
const subjects = globSync('*.bench.ts', { cwd: import.meta.dirname }).toSorted();

for (const file of subjects) {
  const subject = basename(file, '.bench.ts');
  if (wanted.length > 0 && !wanted.includes(subject)) continue;
  const { measures } = (await import(pathToFileURL(join(import.meta.dirname, file)).href)) as {
    readonly measures: readonly Measure[];
  };

  console.log(`\n${subject}`);
  for (const { name, run } of measures) {
    const result = await run().catch((error: unknown) => `failed: ${error instanceof Error ? error.message : error}`);
    console.log(`  ${name.padEnd(60)} ${result}`);
  }
}
// Ends the process even if a measurement has left something running.
process.on('exit', removeFolder);
process.exit(0);
