import { assertNever } from '../../common/assertNever.ts';
import type { LogRecord } from '../../common/channels/log.ts';
import { hidePassword } from '../../common/log/hidePassword.ts';
import { stringifyObject } from '../../common/log/stringifyObject.ts';
import { writeEngineeringLog } from './engineeringLog.ts';
import { appendToLog, generalLog, mirrorToConsole } from './logFile.ts';
import { describeSystem, type ApplicationFacts } from './systemInfo.ts';

/** Writes a record into the log that it names. Secrets are masked, and no failure reaches the caller. */
export const writeLog = (record: LogRecord): void => {
  if (record.log) return writeEngineeringLog(record.log, record);
  if (record.kind === 'debug') return mirrorToConsole(generalLog, describe(record));
  appendToLog(generalLog, `${describe(record)}\n\n`);
};

/** Logs the start of a run with a window. The records of earlier runs are kept, since they may explain a crash. */
export const logOpened = (facts: ApplicationFacts): void => {
  const windowing =
    process.platform === 'linux'
      ? `Extended system info:\n Windowing system: ${process.env['XDG_SESSION_TYPE'] || 'undetermined'}`
      : '';
  appendToLog(generalLog, `${new Date()}\nApplication: opened.\n\n${describeSystem(facts)}${windowing}\n\n`);
};

export const logClosed = (): void => appendToLog(generalLog, `${new Date()}\nApplication: closed.\n\n`);

const describe = ({ kind, title, data, hiddenKeys }: LogRecord): string => {
  const text = stringifyObject(hidePassword(data, hiddenKeys), kind === 'error' ? 2 : 0);
  switch (kind) {
    case 'error':
      return `${new Date()}\n\n${title ?? 'Application: error.'}:\n${text}`;
    case 'simpleError':
      return `${new Date()}, ${title ?? 'ERROR'}, ${text}`;
    case 'debug':
    case 'info':
    case 'warn':
      return `${new Date()}, ${kind.toUpperCase()}, ${[title, text].filter(Boolean).join(': ')}`;
    default:
      return assertNever(kind);
  }
};
