import { setTimeout as wait } from 'node:timers/promises';

/** Milliseconds between the attempts. */
const pauses = [10, 30, 100, 300, 600];

/**
 * Repeats moving a file while another program has it open, which makes it fail on Windows. Virus scanners and indexers
 * open each new file for a moment.
 */
export const retryWhileInUse = async <Result>(move: () => Promise<Result>): Promise<Result> => {
  for (const pause of pauses) {
    try {
      return await move();
    } catch (error) {
      if (!isHeld(error)) throw error;
    }
    await wait(pause);
  }
  return move().catch(explain);
};

/** The same, synchronously. */
export const retryWhileInUseSync = (move: () => void): void => {
  for (const pause of pauses) {
    try {
      return move();
    } catch (error) {
      if (!isHeld(error)) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause);
  }
  try {
    return move();
  } catch (error) {
    return explain(error);
  }
};

/** On other systems, these errors are permanent. */
const isHeld = (error: unknown): boolean =>
  process.platform === 'win32' && ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');

/** Windows reports a missing permission, although the person only has to close the file in another program. */
const explain = (error: unknown): never => {
  const { syscall, path } = error as NodeJS.ErrnoException;
  if (!isHeld(error) || syscall !== 'rename') throw error;
  const message = `The file can't be replaced. Another program may have it open: ${path}`;
  throw Object.assign(new Error(message, { cause: error }), { code: 'EBUSY' });
};
