import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { retryWhileInUse } from './retryWhileInUse.ts';

interface Lock {
  readonly folder: string;
  /** The name of the lock file. */
  readonly name: string;
  /**
   * Milliseconds after which the lock of an instance that was killed is ignored. Other instances wait longer than that.
   */
  readonly stale: number;
}

/**
 * Locks a folder that several instances of the application share, so that only one changes it at a time. Returns the
 * function that unlocks it.
 */
export const lockFolder = async ({ folder, name, stale }: Lock): Promise<() => Promise<void>> => {
  // Loaded only here, since commands read such folders without changing them.
  const { lock } = await import('proper-lockfile');
  // If this instance is blocked for longer than that, it may lose its lock, which must not end the application.
  const options = { lockfilePath: join(folder, name), stale, onCompromised: () => {} };
  for (const end = performance.now() + 2 * stale; ;) {
    try {
      // On Windows, a lock that was just removed can't be created again for a moment.
      const unlock = await retryWhileInUse(() => lock(folder, options));
      return () => unlock().catch(() => {});
    } catch (error) {
      // Only a lock of another instance is worth waiting for, unlike a missing permission.
      if ((error as NodeJS.ErrnoException).code !== 'ELOCKED' || performance.now() > end) throw error;
    }
    await wait(10 + Math.random() * 20);
  }
};
