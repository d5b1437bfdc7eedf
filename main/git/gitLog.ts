/*
 * Turns errors and other events into entries of one log file, separated by an empty line, and
 * shows commands to developers without storing them there. Passwords and addresses are masked
 * while an entry is described, so the text is already masked when it is handed to the log.
 */
import { maskAddress } from '../../common/git/remoteAddress.ts';
import { hidePassword } from '../../common/log/hidePassword.ts';
import { stringifyObject } from '../../common/log/stringifyObject.ts';
import { appendToLog, mirrorToConsole } from '../log/logFile.ts';

interface GitLogRecord {
  readonly type?: 'error' | 'info' | 'action' | undefined;
  readonly message: string;
  readonly errorStack?: string | undefined;
  readonly repositoryFolderPath?: string | undefined;
  /** More details, which are written as JSON. */
  readonly data?: object;
}

const fileName = 'QuorvelanGit.log';

export const writeGitLog = (record: GitLogRecord): void => appendToLog(fileName, `${describe(record)}\n\n`);

export const logGitError = (error: unknown, repositoryFolderPath?: string): void => {
  // A thrown value has no known type, so each field is treated as possibly absent. A command
  // "fetch" with the message "timeout" is logged as "fetch: timeout".
  const { message, stack, command } = error as { message?: string; stack?: string; command?: string };
  const said = command ? `${command}: ${message}` : String(message);
  writeGitLog({ type: 'error', message: said, errorStack: stack, repositoryFolderPath });
};

/**
 * Prints commands for developers with `NODE_DEBUG=log:*`. They aren't written to the log, since hundreds run in the
 * background each hour.
 */
export const showCommand = (command: string, folder?: string): void =>
  mirrorToConsole(fileName, folder ? `${folder}: ${command}` : command);

/**
 * Absent parts are dropped before joining, so a bare message gets no stray commas.
 */
const describe = ({ type, message, errorStack, repositoryFolderPath, data }: GitLogRecord): string => {
  const details = data && `\n${stringifyObject(hidePassword(data), 2)}`;
  const parts = [type?.toUpperCase(), repositoryFolderPath, `${message}${details ?? ''}`, errorStack].filter(Boolean);
  return `${new Date()}, ${hidePassword(maskAddress(parts.join(', ')))}`;
};
