import { EventEmitter } from 'node:events';
import { vi } from 'vitest';
import { findCommand, runCommand } from '../main/cli/runCommand.ts';

// Commands leave their listeners, since their process normally ends.
EventEmitter.defaultMaxListeners = 0;

/**
 * Runs a typed command in this folder, which is also the home folder. This is seconds faster than a separate process.
 */
export const runHere = async (home: string, words: readonly string[]) => {
  const before = process.cwd();
  const printed = { stdout: '', stderr: '' };
  const spies = (['stdout', 'stderr'] as const).map((name) =>
    vi.spyOn(process[name], 'write').mockImplementation((text, encoding, written?) => {
      printed[name] += String(text);
      (typeof encoding === 'function' ? encoding : written)?.();
      return true;
    }),
  );
  for (const name of ['HOME', 'USERPROFILE', 'XDG_CONFIG_HOME']) vi.stubEnv(name, home);
  process.chdir(home);
  try {
    const status = await runCommand(findCommand(words)!);
    return { status, ...printed };
  } finally {
    process.chdir(before);
    vi.unstubAllEnvs();
    for (const spy of spies) spy.mockRestore();
  }
};
