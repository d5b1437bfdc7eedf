/*
 * Times the `gendoc` command as a child process, for three formats and two sizes of model, and
 * reports the duration along with the size of the document. The model is written before the clock
 * starts, and the document is measured before its folder is removed.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { formatTime, type Measure } from './measure.ts';

const start = join(import.meta.dirname, '../../main/start.js');

const timeCommand = (count: number, format: string): string => {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  const model = join(home, 'model.json');
  const doc = join(home, `model.${format}`);
  writeFileSync(
    model,
    prepareModelContentForSave({ document: createLargeModel(count), target, applicationVersion: '0.1.0' }),
  );
  const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: home };
  // The first run fills the cache of compiled code.
  const durations = Array.from({ length: format === 'pdf' ? 1 : 3 }, () => {
    const before = performance.now();
    execFileSync(process.execPath, [start, 'gendoc', `--model=${model}`, `--doc=${doc}`, '--logLevel=2'], { env });
    return performance.now() - before;
  });
  const { size } = statSync(doc);
  rmSync(home, { recursive: true });
  // Megabytes are decimal here: 2,340,000 bytes are shown as 2.3 MB.
  return `${formatTime(Math.min(...durations))}, ${(size / 1e6).toFixed(1)} MB`;
};

export const measures: readonly Measure[] = ['html', 'md', 'pdf'].flatMap((format) =>
  [200, 800].map((count) => ({
    name: `gendoc of ${count} entities as ${format}, the whole command`,
    run: async () => timeCommand(count, format),
  })),
);
