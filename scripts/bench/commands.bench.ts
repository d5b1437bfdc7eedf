/*
 * Times whole processes: a new Node.js process runs a script on a model file, and its time is set
 * against that of an empty program. Both get the same temporary folder as their home, which is
 * removed afterwards.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { formatTime, type Measure } from './measure.ts';

/** Returns the shortest time of several runs, since other programs can only make them slower. */
const timeProgram = (words: readonly string[], home: string): number => {
  // The application's start file enables the cache itself.
  const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: home, NODE_COMPILE_CACHE: join(home, 'cache') };
  // The compile cache lies in `home`, so the first run can fill it for the five after it, and the
  // minimum leaves the slower start out.
  const durations = Array.from({ length: 6 }, () => {
    const start = performance.now();
    // Waits until the program has ended, and throws if it fails, so a failed run never counts as a
    // fast one.
    execFileSync(process.execPath, words, { env });
    return performance.now() - start;
  });
  return Math.min(...durations);
};

export const measures: readonly Measure[] = [10, 1250].map((count) => ({
  name: `a command that starts, opens a model of ${count} entities and saves it`,
  run: async () => {
    const home = mkdtempSync(join(tmpdir(), 'bench-'));
    const path = join(home, 'model.json');
    writeFileSync(
      path,
      prepareModelContentForSave({ document: createLargeModel(count), target, applicationVersion: '0.1.0' }),
    );
    const time = timeProgram([join(import.meta.dirname, '../../testing/openAndSave.ts'), path], home);
    const empty = timeProgram(['-e', '0'], home);
    rmSync(home, { recursive: true });
    return `${formatTime(time)}, ${(time / empty).toFixed(1)} times an empty Node.js program`;
  },
}));
