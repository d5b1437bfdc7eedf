/*
 * Checks that reading external files comes to an end when every schema refers to a further one. A
 * fake host answers the requests and collects what is reported, and only the clock is faked, so
 * promises run as usual.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Host } from '../host/host.ts';
import { createWindowStore } from '../store/store.ts';
import { readExternalDefinitionModels } from './readFiles.ts';

afterEach(() => vi.useRealTimers());

/** A command reads from a server whose every schema names a new one. */
const readEndless = async (secondsForEach: number) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const lines: string[] = [];
  const say = (line: string) => void lines.push(line);
  const request = async () => {
    // The clock moves within the request, so the reader measures this as time spent waiting.
    vi.setSystemTime(Date.now() + secondsForEach * 1000);
    // Each finished read adds a line, so the number of lines gives the next new address: the first
    // answer names 1.json, the second 2.json.
    return JSON.stringify({ type: 'object', properties: { next: { $ref: `${lines.length + 1}.json` } } });
  };
  const host = { main: { request, push: () => {} }, unattended: { report: say, warn: say, progress: () => {} } };
  const { dispatch } = createWindowStore({
    services: { host: host as unknown as Host },
    preloadedState: { mainModel: { id: 'shop', modelName: 'shop', appTarget: 'JSON' } },
  });
  await dispatch(readExternalDefinitionModels(['https://far.example/0.json?key=secret']));
  return lines;
};

// Without any waiting, the given file and 1000 further ones are read, 1001 in all. At 60 seconds
// each, five reads use up the five minutes, and the sixth is refused.
test.each([
  [0, 1001],
  [60, 5],
])('with %i s for each address, a command ends after %i of them, and names each', async (seconds, count) => {
  const lines = await readEndless(seconds);

  expect(lines.slice(0, 2)).toEqual(['Read https://far.example/0.json?…', 'Read https://far.example/1.json']);
  // Whatever follows the reads must be a single warning.
  expect(lines.slice(count)).toEqual([expect.stringContaining('No more were read.')]);
});
