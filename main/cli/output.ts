import { toPlainError } from '../../common/messages/plainError.ts';
import { generateCommandString, type ParsedCommand } from './notations.ts';

/** Prints a command's messages on the console and into the log. The log level decides which ones the console shows. */
export interface Output {
  /** Prints the result that the person asked for, such as the version or the help. */
  answer(text: string): void;
  /**
   * Says that the work is done, and what it came to.
   * @param lost the lines of that which a quiet job needs, too: what is gone or left out
   */
  report(text: string, lost?: readonly string[]): void;
  /** Says that a step of the work is done, for people who want to see the progress, too. */
  reportStep(text: string): void;
  /**
   * Prints that something differs from what the person may expect, while the work continues. Repeated warnings are
   * printed once.
   */
  warn(text: string): void;
  /**
   * What is being done now, beside a spinner. It disappears when anything else is printed. Without a terminal, it is only
   * printed if it takes long, so that the log of a job tells what that waits for.
   */
  showProgress(text: string): void;
  /** Prints the error at any level, and logs it with the command that failed. */
  fail(error: unknown, command?: ParsedCommand): Promise<void>;
  /** Resolves when all output has been written, and rejects if that failed. */
  flush(): Promise<void>;
}

/** In milliseconds. */
const longStep = 60_000;

export const createOutput = (logLevel: number): Output => {
  const streams = [process.stdout, process.stderr];
  let failure: Error | undefined;
  // The reader of the output may stop, as `head` does: the command still finishes its work.
  const rememberFailure = (error: NodeJS.ErrnoException) => {
    if (error.code !== 'EPIPE') failure ??= error;
  };
  for (const stream of streams) stream.on('error', rememberFailure);

  const spinner = createSpinner(process.stderr);
  let waiting: NodeJS.Timeout | undefined;
  const print = (stream: NodeJS.WriteStream, text: string) => {
    spinner.stop();
    clearTimeout(waiting);
    stream.write(`${showControlCharacters(text)}\n`);
  };

  const warnings = new Set<string>();

  return {
    answer: (text) => {
      if (logLevel > 1) print(process.stdout, text);
    },
    report: (text, lost = []) => {
      if (logLevel > 2) print(process.stdout, text);
      else if (logLevel === 2 && lost.length > 0) print(process.stdout, lost.join('\n'));
    },
    reportStep: (text) => {
      if (logLevel > 3) print(process.stdout, text);
    },
    warn: (text) => {
      if (logLevel < 2 || warnings.has(text)) return;
      warnings.add(text);
      print(process.stderr, /^(Warning: |\[warning\] )/.test(text) ? text : `Warning: ${text}`);
    },
    showProgress: (text) => {
      if (logLevel <= 3) return;
      if (process.stderr.isTTY) return spinner.show(text);
      clearTimeout(waiting);
      if (text) waiting = setTimeout(() => print(process.stderr, text), longStep).unref();
    },
    fail: async (error, command) => {
      const { title = '', message } = toPlainError(error) as { readonly title?: string; readonly message: string };
      // Loaded only here, so that commands that succeed start faster.
      const { explainSystemErrors } = await import('../../common/systemErrors.ts');
      if (logLevel > 1 && message) {
        print(process.stderr, `${title.replace(/\S$/, '$&: ')}${explainSystemErrors(message)}`);
      }
      const { writeLog } = await import('../log/writeLog.ts');
      writeLog({
        kind: 'error',
        title: 'CLI Error',
        data: { message, error, command: command && generateCommandString(command) },
      });
    },
    flush: async () => {
      spinner.stop();
      await Promise.all(streams.map((stream) => new Promise((written) => stream.write('', written))));
      if (failure) throw failure;
    },
  };
};

/**
 * Escapes control characters. Names may come from foreign files, and a terminal would follow their instructions: erase
 * lines, or print others instead.
 */
const showControlCharacters = (text: string): string =>
  text.replace(/(?![\n\t]|\r\n)\p{Cc}/gu, (character) => `\\x${character.charCodeAt(0).toString(16).padStart(2, '0')}`);

const createSpinner = (terminal: NodeJS.WriteStream) => {
  const clearLine = '\r\u001b[K';
  let timer: NodeJS.Timeout | undefined;
  let title = '';
  const draw = () => {
    const line = `${'|/-\\'[Math.floor(performance.now() / 100) % 4]} ${title}`;
    terminal.write(`${clearLine}${line.slice(0, (terminal.columns || 80) - 1)}`);
  };
  return {
    show: (text: string) => {
      title = showControlCharacters(text.replace(/\s+/g, ' '));
      timer ??= setInterval(draw, 100).unref();
      draw();
    },
    stop: () => {
      if (timer) terminal.write(clearLine);
      clearInterval(timer);
      timer = undefined;
    },
  };
};
