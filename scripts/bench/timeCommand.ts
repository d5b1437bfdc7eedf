import { execFileSync } from 'node:child_process';
import { globSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { formatTime } from './measure.ts';

/**
 * Code that records the memory of the command and of its worker. A worker can be ended from outside at any time, even
 * while this writes.
 */
const codeRecordingMemory = `
  import { renameSync, writeFileSync } from 'node:fs';
  import { fileURLToPath } from 'node:url';
  const path = fileURLToPath(new URL(String(process.pid), import.meta.url));
  const start = Date.now();
  const note = () => {
    const life = { start, end: Date.now(), peak: Math.round(process.resourceUsage().maxRSS / 1024) };
    writeFileSync(path + '.part', JSON.stringify(life));
    renameSync(path + '.part', path + '.peak');
  };
  note();
  setInterval(note, 50).unref();
  process.on('exit', note);`;

interface Life {
  readonly start: number;
  readonly end: number;
  /** The highest memory in MB. */
  readonly peak: number;
}

/** Returns the highest peaks of processes that ran at the same time. Their sum is at least the memory that was used. */
const findPeaks = (lives: readonly Life[]): readonly number[] => {
  const add = (peaks: readonly number[]): number => peaks.reduce((sum, peak) => sum + peak, 0);
  return lives
    .map(({ start }) => lives.filter((life) => life.start <= start && start < life.end).map(({ peak }) => peak))
    .reduce((most, peaks) => (add(peaks) > add(most) ? peaks : most), []);
};

/** Runs a command of the application in a folder: "1200 ms, 300 + 120 MB in its processes". */
export const timeCommand = (home: string, words: readonly string[]): string => {
  writeFileSync(join(home, 'peak.mjs'), codeRecordingMemory);
  const env = { ...process.env, HOME: home, NODE_OPTIONS: `--import=${pathToFileURL(join(home, 'peak.mjs'))}` };
  const start = performance.now();
  execFileSync(process.execPath, [join(import.meta.dirname, '../../main/start.js'), ...words], {
    cwd: home,
    env,
    stdio: 'pipe',
  });
  const time = performance.now() - start;
  const notes = globSync(join(home, '*.peak'));
  const peaks = findPeaks(notes.map((path) => JSON.parse(readFileSync(path, 'utf8')) as Life));
  for (const path of notes) rmSync(path);
  return `${formatTime(time)}, ${peaks.join(' + ')} MB in its processes`;
};
