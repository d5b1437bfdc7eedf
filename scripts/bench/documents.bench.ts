/*
 * Times the `revengjson` command on two generated files: one with very many small documents, the
 * other with a single document that has very many keys. `importFile` lets a callback write the
 * file, and only then hands over to `timeCommand`, so generating the data isn't part of the
 * command's run.
 */
import { appendFileSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Measure } from './measure.ts';
import { timeCommand } from './timeCommand.ts';

/**
 * The documents differ in shape: order 7 has three lines, a numeric `zip` and the key `remark7`,
 * while order 9 has five lines and a `zip` that is a string.
 */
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
  const words = ['revengjson', '--target', 'MONGODB', '--file', 'orders.ndjson', '--model', 'model.json'];
  const told = timeCommand(home, words);
  rmSync(home, { recursive: true });
  return told;
};

export const measures: readonly Measure[] = [
  {
    name: 'revengjson of 100 MB of NDJSON, every document read',
    run: async () =>
      importFile((path) => {
        // Before the first batch there is no file, which counts as size 0. The size is checked
        // once per 5000 lines, so the file exceeds 100 MB by less than one batch. `first` keeps
        // counting, so no `_id` occurs twice.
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
        // A key is `k` and the first 13 characters of a UUID, like `k3f2a9c1e-7b04`, so the keys
        // are new in each run.
        const entries = Array.from({ length: 5000 }, () => [`k${crypto.randomUUID().slice(0, 13)}`, { count: 1 }]);
        writeFileSync(path, JSON.stringify({ byKey: Object.fromEntries(entries) }));
      }),
  },
];
