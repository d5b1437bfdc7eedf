import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { whenFree } from './whenFree.ts';

interface Lock {
  readonly folder: string;
  /** Of the file that shows it. */
  readonly name: string;
  /** In milliseconds. An instance that was killed leaves its lock behind: it counts for so long, and the others wait longer. */
  readonly stale: number;
}

/** Several instances of the application share a folder: one changes it at a time. Answers with what unlocks it. */
export const lockFolder = async ({ folder, name, stale }: Lock): Promise<() => Promise<void>> => {
  // Loaded only here: commands read such folders, and change none.
  const { lock } = await import('proper-lockfile');
  // Held up for longer than that, this instance may lose its lock: no reason to end the application.
  const options = { lockfilePath: join(folder, name), stale, onCompromised: () => {} };
  for (const end = performance.now() + 2 * stale; ;) {
    try {
      // On Windows, a lock that was just given back is in the way for a moment longer.
      const unlock = await whenFree(() => lock(folder, options));
      return () => unlock().catch(() => {});
    } catch (error) {
      // Only another instance is worth waiting for: a folder that can't be written stays so.
      if ((error as NodeJS.ErrnoException).code !== 'ELOCKED' || performance.now() > end) throw error;
    }
    await wait(10 + Math.random() * 20);
  }
};
