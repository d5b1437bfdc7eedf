/*
 * Simulates moves that fail with a given code on a pretended Windows, for the asynchronous and the
 * synchronous function.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { whenFree, whenFreeSync } from './whenFree.ts';

beforeEach(() => void vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } })));
afterEach(() => void vi.unstubAllGlobals());

/**
 * Throws on the first two calls and succeeds on the third, so a retried move ends after pauses of
 * 10 and 30 milliseconds.
 */
const failTwice = (code: string) => {
  let count = 0;
  return () => {
    if (++count < 3) throw Object.assign(new Error(`Attempt ${count}`), { code });
  };
};

test('a file that a scanner holds is moved a moment later; any other failure is told at once', async () => {
  const [held, missing] = ['EBUSY', 'ENOENT'].map(failTwice) as [() => void, () => void];
  await whenFree(async () => held());
  whenFreeSync(failTwice('EPERM'));
  await expect(whenFree(async () => missing())).rejects.toThrow('Attempt 1');
  // Continues the same counter: one attempt was made above, and this is the second.
  expect(() => whenFreeSync(missing)).toThrow('Attempt 2');
});
