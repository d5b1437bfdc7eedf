import { appendFileSync, chmodSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { debuglog } from 'node:util';

export const generalLog = 'Quorvelan.log';

/** The path of a log. People find the logs there to send them when something went wrong. */
export const logPath = (fileName: string): string =>
  join(homedir(), process.platform === 'win32' ? 'AppData/Roaming/QuorvelanLogs' : 'Documents/QuorvelanLogs', fileName);

/** Appends one record in a single call, since several processes write to the same file. */
export const appendToLog = (fileName: string, record: string): void => {
  mirrorToConsole(fileName, record);
  withoutFail(() => appendFileSync(prepared(fileName), record, ownersOnly));
};

export const emptyLog = (fileName: string): void =>
  withoutFail(() => writeFileSync(prepared(fileName), '', ownersOnly));

/** Prints log records while the application runs with `NODE_DEBUG=log:*`. */
export const mirrorToConsole = (fileName: string, record: string): void =>
  debuglog(`log:${fileName}`)('%s', record.trim());

const ownersOnly = { mode: 0o600 };

const prepared = (fileName: string): string => {
  const path = logPath(fileName);
  const present = statSync(path, { throwIfNoEntry: false });
  if (!present) mkdirSync(dirname(path), { recursive: true });
  // Earlier versions let everybody read it.
  else if (present.isFile() && present.mode & 0o077) chmodSync(path, ownersOnly.mode);
  return path;
};

/** A record that can't be written, for example because the disk is full, must not fail the work that it describes. */
const withoutFail = (write: () => void) => {
  try {
    write();
  } catch (error) {
    debuglog('log')('%s', error);
  }
};
