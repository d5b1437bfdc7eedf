import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { createDumpOfTables } from './largeDdl.ts';
import { formatTime, type Measure } from './measure.ts';

const root = join(import.meta.dirname, '../..');

const parseAlone = `
  (await import('node:module')).enableCompileCache();
  const { parseDdl } = await import('${pathToFileURL(join(root, 'formats/sql/parseDdl.ts'))}');
  await parseDdl({ ddl: (await import('node:fs')).readFileSync('dump.sql', 'utf8'), typeOfDb: 'postgres' });`;

const command = [join(root, 'main/start.js'), 'revengddl', '--target', 'MONGODB', '--database', 'postgres'];

/** The best of several runs, taken in turns: what else the machine does only ever adds to them. */
const timePrograms = (home: string, programs: readonly ((run: number) => readonly string[])[]): readonly number[] => {
  const best = programs.map(() => Infinity);
  for (let run = 0; run < 5; run++) {
    for (const [index, getWords] of programs.entries()) {
      const start = performance.now();
      execFileSync(process.execPath, getWords(run), { cwd: home, env: { ...process.env, HOME: home }, stdio: 'pipe' });
      best[index] = Math.min(best[index] ?? Infinity, performance.now() - start);
    }
  }
  return best;
};

export const measures: readonly Measure[] = [
  {
    name: 'revengddl of 800 tables, up to the saved and arranged model',
    run: async () => {
      const home = mkdtempSync(join(tmpdir(), 'bench-'));
      writeFileSync(join(home, 'dump.sql'), createDumpOfTables());
      const [whole = 0, parse = 0] = timePrograms(home, [
        (run) => [...command, '--file', 'dump.sql', '--model', `${run}.json`],
        () => ['--input-type=module', '-e', parseAlone],
      ]);
      rmSync(home, { recursive: true });
      return `${formatTime(whole)}, ${(whole / parse).toFixed(1)} times the parse alone (${formatTime(parse)})`;
    },
  },
];
