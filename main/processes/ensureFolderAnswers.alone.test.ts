/*
 * Simulates a disk that stays silent: `stat` is replaced by a promise that settles when a test
 * calls `disk.answer`, and faked timers let the three seconds of patience pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createHandlers } from '../handlers/files.ts';
import { runGitProcess } from '../git/gitProcess.ts';

const disk = vi.hoisted(() => ({ answer: () => {} }));
vi.mock(import('node:fs/promises'), async (load) => ({
  ...(await load()),
  stat: (() => new Promise<void>((resolve) => (disk.answer = resolve))) as never,
}));

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test('no program is started in a folder whose disk doesn’t answer; nobody waits for it twice', async () => {
  const folder = import.meta.dirname;
  const run = () => runGitProcess({ args: ['version'], folder }).then(String, ({ message }: Error) => message);
  const first = run();
  await vi.advanceTimersByTimeAsync(3000);
  // The clock isn't advanced for the second run, so this line would hang if that run waited for
  // three seconds of its own.
  expect([await first, await run()]).toEqual([expect.stringContaining(folder), expect.stringContaining(folder)]);

  // Each call of `stat` replaces `disk.answer`, so this settles the latest question that is still
  // open.
  disk.answer();
  await vi.advanceTimersByTimeAsync(0);
  const later = run();
  disk.answer();
  expect(await later).toMatch(/^git version/);
});

test('a file on such a disk is no other file, and keeps nobody from opening or saving that', async () => {
  const isAmong = createHandlers()['files:isAmong']({ path: '/a/shop.json', others: ['/b/shop.json'] }, {} as never);
  await vi.advanceTimersByTimeAsync(3000);
  expect(await isAmong).toBe(false);
});
