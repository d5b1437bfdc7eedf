import { existsSync } from 'node:fs';
import type { StartOptions } from '../common/channels/windows.ts';
import { toPlainError } from '../common/messages/plainError.ts';
import { commonOptions } from './cli/defineCommand.ts';
import { createOutput } from './cli/output.ts';
import { parseArguments } from './cli/parseArguments.ts';
import { measureTime } from './log/performanceLog.ts';
import { restoreModels } from './git/restoreModels.ts';
import { logClosed, logOpened, writeLog } from './log/writeLog.ts';
import { getApplicationFacts } from './applicationFacts.ts';
import { endProcess } from './processes/endProcess.ts';
import { closeWithBackup, mainWindowId, openApplication } from './window/openApplication.ts';

/** Runs the application with a window, until the person closes it. */
export const startWindow = async (typed: readonly string[]): Promise<void> => {
  try {
    // For a mistyped command, the command itself is reported, and not its options.
    const isWord = typed[0]?.startsWith('-') === false;
    const words = isWord ? typed : parseArguments(typed, { performance: commonOptions.performance }).words;
    const [word] = words;
    if (word !== undefined) {
      const advice = existsSync(word)
        ? `To open it as a model: open --model="${word}"`
        : '"help" shows all that there are.';
      throw new Error(`There is no command "${word}". ${advice}`);
    }
    await openMainWindow();
  } catch (error) {
    const output = createOutput(4);
    await output.fail(error);
    await output.flush();
    process.exit(1);
  }
};

/** Opens the window that a person works in, for as long as this process runs. */
export const openMainWindow = async (startOptions: StartOptions = {}): Promise<void> => {
  logOpened(getApplicationFacts());
  process.once('exit', logClosed);
  // The terminal may close, or the reader of the output may stop. Reporting that would fail in the same way, without
  // end.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
  // An error in one place, such as a broken connection, must not end the process and lose the person's work.
  process.on('uncaughtException', (error) => {
    console.error(error);
    writeLog({ kind: 'error', data: error });
  });

  await restoreModels().catch((error: unknown) => writeLog({ kind: 'error', data: error }));
  const onStarted = measureTime('Total', Math.round(performance.timeOrigin));
  const logOpening = measureTime('Opening the window');
  const application = await openApplication({ ...startOptions, onStarted });
  logOpening();
  if (application.browser) {
    void import('./desktop/linkHandler.ts').then(({ registerLinkHandler }) => registerLinkHandler());
  }
  process.on('uncaughtException', (error) => {
    // Other properties of an error may not be JSON, and a failure here would end the process.
    const { message, stack = message } = toPlainError(error);
    application.windows.find(mainWindowId)?.peer.push('window:failed', { message, stack });
  });
  let warnedAt = Infinity;
  const end = async () => {
    // Closing a terminal also ends npm, so the signal arrives twice.
    const isAskedAgain = performance.now() - warnedAt > 1000;
    const isClosed = await closeWithBackup(application).catch(() => true);
    if (!isClosed && !isAskedAgain) {
      const advice = 'Answer there, or end the application once more.';
      if (warnedAt === Infinity) console.error(`The window asks about unsaved work. ${advice}`);
      warnedAt = Math.min(warnedAt, performance.now());
      return;
    }
    if (!isClosed) await application.close().catch(() => {});
    endProcess(0);
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void end());
};
