import { appendFileSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { debuglog } from 'node:util';

export const generalLog = 'Quorvelan.log';

/** Where a person finds the logs, and sends them from when something went wrong. */
export const logPath = (fileName: string): string =>
  join(homedir(), process.platform === 'win32' ? 'AppData/Roaming/QuorvelanLogs' : 'Documents/QuorvelanLogs', fileName);

/** Adds one record. Several processes write to the same file, so it goes in whole, in one call. */
export const appendToLog = (fileName: string, record: string): void => {
  mirrorToConsole(fileName, record);
  withoutFail(() => appendFileSync(prepared(fileName), record));
};

export const emptyLog = (fileName: string): void => withoutFail(() => writeFileSync(prepared(fileName), ''));

/** `NODE_DEBUG=log:*` shows what is logged while the application runs. */
export const mirrorToConsole = (fileName: string, record: string): void =>
  debuglog(`log:${fileName}`)('%s', record.trim());

const prepared = (fileName: string): string => {
  const path = logPath(fileName);
  if (!existsSync(path)) mkdirSync(dirname(path), { recursive: true });
  return path;
};

/** A full disk or a folder that may not be written to costs the record, never the work that it tells about. */
const withoutFail = (write: () => void) => {
  try {
    write();
  } catch (error) {
    debuglog('log')('%s', error);
  }
};
