import { execFileSync } from 'node:child_process';
import { appendFileSync, globSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { formatTime, type Measure } from './measure.ts';

/** Runs in the command and in its worker. A worker is ended from outside, so it can't wait with this until its end. */
const notePeak = `
  import { writeFileSync } from 'node:fs';
  const note = () => writeFileSync(new URL(process.pid + '.peak', import.meta.url), String(process.resourceUsage().maxRSS));
  setInterval(note, 50).unref();
  process.on('exit', note);`;

const createOrder = (number: number) => ({
  _id: { $oid: number.toString(16).padStart(24, '0') },
  placed: { $date: new Date(number * 60_000).toJSON() },
  customer: { name: `Customer ${number}`, address: { city: 'Bergen', zip: number % 3 ? 5003 : 'N-5003' } },
  lines: Array.from({ length: 1 + (number % 5) }, (_, place) => ({ item: `A${place}`, count: place, price: 9.95 })),
  [`remark${number % 40}`]: number % 2 === 0,
});

const importFile = (write: (path: string) => void): string => {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  write(join(home, 'orders.ndjson'));
  writeFileSync(join(home, 'peak.mjs'), notePeak);
  const env = { ...process.env, HOME: home, NODE_OPTIONS: `--import=${pathToFileURL(join(home, 'peak.mjs'))}` };
  const words = ['revengjson', '--target', 'MONGODB', '--file', 'orders.ndjson', '--model', 'model.json'];

  const start = performance.now();
  execFileSync(process.execPath, [join(import.meta.dirname, '../../main/start.js'), ...words], { cwd: home, env });
  const time = performance.now() - start;
  const peaks = globSync(join(home, '*.peak')).map((path) => Math.round(Number(readFileSync(path, 'utf8')) / 1024));
  rmSync(home, { recursive: true });
  return `${formatTime(time)}, ${peaks.join(' + ')} MB in its processes`;
};

export const measures: readonly Measure[] = [
  {
    name: 'revengjson of 100 MB of NDJSON, every document read',
    run: async () =>
      importFile((path) => {
        for (let first = 0; (statSync(path, { throwIfNoEntry: false })?.size ?? 0) < 100e6; first += 5000) {
          const lines = Array.from({ length: 5000 }, (_, place) => `${JSON.stringify(createOrder(first + place))}\n`);
          appendFileSync(path, lines.join(''));
        }
      }),
  },
  {
    name: 'revengjson of a document whose 5,000 keys are data',
    run: async () =>
      importFile((path) => {
        const entries = Array.from({ length: 5000 }, () => [`k${crypto.randomUUID().slice(0, 13)}`, { count: 1 }]);
        writeFileSync(path, JSON.stringify({ byKey: Object.fromEntries(entries) }));
      }),
  },
];
