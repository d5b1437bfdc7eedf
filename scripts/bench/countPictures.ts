import type { Page } from 'puppeteer-core';

interface TraceEvent {
  readonly name: string;
  /** The time in microseconds. */
  readonly ts: number;
}

/**
 * Counts the frames that are displayed while something moves. Animation frames aren't exact enough, since the page gets
 * them before their pixels are ready.
 */
export const countPictures = async (page: Page, work: () => Promise<void>): Promise<string> => {
  await page.tracing.start({ categories: ['disabled-by-default-devtools.timeline.frame', 'devtools.timeline.frame'] });
  await work();
  const trace = await page.tracing.stop();
  const { traceEvents } = JSON.parse(new TextDecoder().decode(trace)) as {
    readonly traceEvents: readonly TraceEvent[];
  };
  const times = traceEvents
    .filter(({ name }) => name === 'DrawFrame')
    .map(({ ts }) => ts / 1000)
    .toSorted((a, b) => a - b);
  const pauses = times.slice(1).map((time, index) => time - (times[index] ?? time));
  const duration = (times.at(-1) ?? 0) - (times[0] ?? 0);
  return `${Math.round((pauses.length * 1000) / duration)} pictures a second, longest wait ${Math.round(Math.max(...pauses))} ms`;
};
