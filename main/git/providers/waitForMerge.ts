import { setTimeout } from 'node:timers/promises';

/** For providers that go on merging after they have answered: asks until there is an end. */
export const waitForMerge = async <Merged>(readEnd: () => Promise<Merged | undefined>): Promise<Merged> => {
  const deadline = Date.now() + longestWait;
  for (let pause = shortestPause; Date.now() < deadline; pause = Math.min(pause * 1.3, longestPause)) {
    await setTimeout(pause, undefined, { ref: false });
    const merged = await readEnd();
    if (merged) return merged;
  }
  throw new Error('The pull request is still being merged. Refresh it in a while.');
};

/** Milliseconds. */
const shortestPause = 500;
const longestPause = 5000;
const longestWait = 5 * 60_000;
