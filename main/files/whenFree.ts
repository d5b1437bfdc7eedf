import { setTimeout as wait } from 'node:timers/promises';

/** In milliseconds, between one attempt and the next. */
const pauses = [10, 30, 100, 300, 600];

/**
 * Moves a file. On Windows that fails as long as anybody has it open, and a virus scanner or an indexer looks at each new
 * file for a moment.
 */
export const whenFree = async <Result>(move: () => Promise<Result>): Promise<Result> => {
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

/** The same where nothing else may happen meanwhile. */
export const whenFreeSync = (move: () => void): void => {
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

/** Elsewhere these say that it will never work. */
const isHeld = (error: unknown): boolean =>
  process.platform === 'win32' && ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');

/** Windows speaks of permissions, where a person only has to close the workbook that they look at. */
const explain = (error: unknown): never => {
  const { syscall, path } = error as NodeJS.ErrnoException;
  if (!isHeld(error) || syscall !== 'rename') throw error;
  const message = `The file can't be replaced. Another program may have it open: ${path}`;
  throw Object.assign(new Error(message, { cause: error }), { code: 'EBUSY' });
};
