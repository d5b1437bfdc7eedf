import { toPlainError } from '../../common/messages/plainError.ts';

/** What a command says, on the console and in the log. The level of the run decides what the console shows. */
export interface Output {
  /** What the person asked for: the version, the help. */
  answer(text: string): void;
  /** That the work is done, and what it came to. */
  report(text: string): void;
  /** What is being done now. It gives way to whatever is printed next. */
  showProgress(text: string): void;
  fail(error: unknown): Promise<void>;
  /** Settles when everything has left this process; rejects when it couldn't be written. */
  flush(): Promise<void>;
}

export const createOutput = (logLevel: number): Output => {
  const streams = [process.stdout, process.stderr];
  let failure: Error | undefined;
  // Whoever read along may stop reading, as `head` does: the command still finishes its work.
  const noteFailure = (error: NodeJS.ErrnoException) => {
    if (error.code !== 'EPIPE') failure ??= error;
  };
  for (const stream of streams) stream.on('error', noteFailure);

  let isProgressShown = false;
  const clearProgress = () => {
    if (isProgressShown) process.stderr.write('\r\u001b[K');
    isProgressShown = false;
  };
  const print = (stream: NodeJS.WriteStream, text: string) => {
    clearProgress();
    stream.write(`${text}\n`);
  };

  return {
    answer: (text) => {
      if (logLevel > 1) print(process.stdout, text);
    },
    report: (text) => {
      if (logLevel > 2) print(process.stdout, text);
    },
    showProgress: (text) => {
      if (logLevel <= 3 || !process.stderr.isTTY) return;
      clearProgress();
      process.stderr.write(text.slice(0, process.stderr.columns - 1));
      isProgressShown = true;
    },
    fail: async (error) => {
      const { title = '', message } = toPlainError(error) as { readonly title?: string; readonly message: string };
      if (logLevel > 1 && message) print(process.stderr, `${title}${message}`);
      // Loaded only here: a command that succeeds starts faster without it.
      const { writeLog } = await import('../log/writeLog.ts');
      writeLog({ kind: 'error', title: 'CLI Error', data: { message, error } });
    },
    flush: async () => {
      clearProgress();
      await Promise.all(streams.map((stream) => new Promise((written) => stream.write('', written))));
      if (failure) throw failure;
    },
  };
};
