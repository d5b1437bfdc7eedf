import { constants } from 'node:os';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { commandWords, loadCommand } from './commandList.ts';
import type { CommandWindow } from './commandWindow.ts';
import { commonOptions } from './defineCommand.ts';
import { errors } from './errors.ts';
import { createOutput, type Output } from './output.ts';
import { findLogLevel, parseArguments } from './parseArguments.ts';

export interface TypedCommand {
  readonly word: string;
  /** The other arguments. */
  readonly typed: readonly string[];
}

/** Finds the command among the arguments. Returns undefined if the window should be opened. */
export const findCommand = (typed: readonly string[]): TypedCommand | undefined => {
  const places = [...typed.keys()].filter((index) => commandWords.includes(typed[index]?.toLowerCase() ?? ''));
  // In "--model open forweng", "open" is only the name of a file.
  const at = places.find((index) => !/^--[^=]+$/.test(typed[index - 1] ?? '')) ?? places.at(-1) ?? -1;
  const word = typed[at]?.toLowerCase();
  if (typed.includes('--help') || typed.includes('-h')) return { word: 'help', typed: word ? [word] : [] };
  if (typed[0] === '--version' || typed[0] === '-v') return { word: 'version', typed: typed.slice(1) };
  return word === undefined ? undefined : { word, typed: typed.toSpliced(at, 1) };
};

/** Runs one command and returns its exit status, which is 0 only after success. */
export const runCommand = async ({ word, typed }: TypedCommand): Promise<number> => {
  const output = createOutput(chooseLogLevel(word, findLogLevel(typed)));
  const windows = createCommandWindows(output, typed);
  let parsed: ReturnType<typeof parseArguments> | undefined;
  try {
    const command = await loadCommand(word);
    parsed = parseArguments(typed, { ...commonOptions, ...command.options });
    const [extra] = parsed.words;
    if (extra !== undefined && !command.words) throw new Error(`"${extra}" has no meaning for ${word}`);

    await Promise.race([command.run({ ...parsed, output, openWindow: windows.open }), windows.strayFailure]);
    await Promise.race([windows.close(), windows.strayFailure]);
    await output.flush();
    return 0;
  } catch (error) {
    await output.fail(error, parsed && { words: [word, ...parsed.words], options: parsed.options });
    await Promise.allSettled([windows.close(), output.flush()]);
    return 1;
  } finally {
    if (parsed?.options['performance']) {
      const { measureTime } = await import('../log/performanceLog.ts');
      measureTime(word, Math.round(performance.timeOrigin))();
    }
  }
};

/** For scripts that rely on it: a level of 0 silences one command, and means the usual level to all others. */
const chooseLogLevel = (word: string, typed: number | undefined): number =>
  typed === 0 && word === 'revengdiagram' ? 1 : Math.max(typed ?? 0, 0) || 4;

const createCommandWindows = (output: Output, typed: readonly string[]) => {
  const opened: CommandWindow[] = [];
  const stray = Promise.withResolvers<never>();
  return {
    /** Failures in a window that no operation waits for: a person would see an error box. */
    strayFailure: stray.promise,
    open: async (target?: string): Promise<CommandWindow> => {
      process.on('uncaughtException', stray.reject);
      process.once('beforeExit', () => stray.reject(new Error(errors.WAITS_FOR_NOTHING)));
      // Workers and unfinished files are only removed when the process exits, which these signals don't do by
      // themselves. One may come twice, and would end the process in the middle of that without a listener.
      for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
        process.on(signal, () => process.exit(128 + constants.signals[signal]));
      }
      output.showProgress('');
      // Loaded only here, so that commands without a window start at once.
      const { openCommandWindow } = await import('./commandWindow.ts');
      const namedPaths = [process.cwd(), ...typed.flatMap((word) => word.split(/^--\w+=|[,;]/))];
      const window = await openCommandWindow({ output, target, namedPaths });
      opened.push(window);
      return window;
    },
    close: async () => {
      await Promise.all(opened.splice(0).map((window) => window.close()));
      // A failure that nothing waits for is only reported when the present turn is over.
      await nextTurn();
    },
  };
};
