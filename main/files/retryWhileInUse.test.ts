/*
 * Simulates moves that fail with a given code, and checks which failures are repeated and what is
 * thrown in the end. The pauses are real, so the tests take as long as the attempts do.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { retryWhileInUse, retryWhileInUseSync } from './retryWhileInUse.ts';

// Inherits all else from the real process; only the platform differs, as errors are retried on
// Windows alone.
beforeEach(() => void vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } })));
afterEach(() => void vi.unstubAllGlobals());

const failTwice = (code: string) => {
  let count = 0;
  return () => {
    if (++count < 3) throw Object.assign(new Error(`Attempt ${count}`), { code });
  };
};

test('a file that a scanner holds is moved a moment later; any other failure is told at once', async () => {
  const [held, missing] = ['EBUSY', 'ENOENT'].map(failTwice) as [() => void, () => void];
  await retryWhileInUse(async () => held());
  retryWhileInUseSync(failTwice('EPERM'));
  await expect(retryWhileInUse(async () => missing())).rejects.toThrow('Attempt 1');
  // The counter goes on from the call before, so "Attempt 2" shows that each function tried just
  // once.
  expect(() => retryWhileInUseSync(missing)).toThrow('Attempt 2');
});

test('of a file that stays open elsewhere, a person hears what to do', async () => {
  const denied = { code: 'EPERM', syscall: 'rename', path: 'shop.xlsx' };
  // Fails each time, so all pauses pass first: 10 + 30 + 100 + 300 + 600 = 1040 milliseconds.
  const fail = () => Promise.reject(Object.assign(new Error('EPERM: operation not permitted'), denied));
  await expect(retryWhileInUse(fail)).rejects.toMatchObject({
    code: 'EBUSY',
    message: "The file can't be replaced. Another program may have it open: shop.xlsx",
  });
});
