import { EventEmitter } from 'node:events';
import { vi } from 'vitest';
import { findCommand, runCommand } from '../main/cli/runCommand.ts';

// A command leaves what it listens for to the end of its process.
EventEmitter.defaultMaxListeners = 0;

/** Runs a command as it is typed in this folder, which is its person's home too. A process of its own would cost seconds. */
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
