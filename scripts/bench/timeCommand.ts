import { execFileSync } from 'node:child_process';
import { globSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { formatTime } from './measure.ts';

/** Runs in the command and in its worker. A worker is ended from outside, so it can't wait with this until its end. */
const notePeak = `
  import { writeFileSync } from 'node:fs';
  const note = () => writeFileSync(new URL(process.pid + '.peak', import.meta.url), String(process.resourceUsage().maxRSS));
  setInterval(note, 50).unref();
  process.on('exit', note);`;

/** Runs a command of the application in a folder: "1200 ms, 300 + 120 MB in its processes". */
export const timeCommand = (home: string, words: readonly string[]): string => {
  writeFileSync(join(home, 'peak.mjs'), notePeak);
  const env = { ...process.env, HOME: home, NODE_OPTIONS: `--import=${pathToFileURL(join(home, 'peak.mjs'))}` };
  const start = performance.now();
  execFileSync(process.execPath, [join(import.meta.dirname, '../../main/start.js'), ...words], {
    cwd: home,
    env,
    stdio: 'pipe',
  });
  const time = performance.now() - start;
  const notes = globSync(join(home, '*.peak'));
  const peaks = notes.map((path) => Math.round(Number(readFileSync(path, 'utf8')) / 1024));
  for (const path of notes) rmSync(path);
  return `${formatTime(time)}, ${peaks.join(' + ')} MB in its processes`;
};
