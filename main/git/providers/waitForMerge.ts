import { setTimeout } from 'node:timers/promises';

/** Waits until a merge has ended, for providers that merge in the background. */
export const waitForMerge = async <Merged>(readEnd: () => Promise<Merged | undefined>): Promise<Merged> => {
  const deadline = Date.now() + longestWait;
  for (let pause = shortestPause; Date.now() < deadline; pause = Math.min(pause * 1.3, longestPause)) {
    await setTimeout(pause, undefined, { ref: false });
    const merged = await readEnd();
    if (merged) return merged;
  }
  throw new Error('The pull request is still being merged. Refresh it in a while.');
};

/** The first pause, in milliseconds. */
const shortestPause = 500;
const longestPause = 5000;
const longestWait = 5 * 60_000;
