/*
 * Runs the log functions against real files in a temporary home folder, which is deleted after
 * each test so that no records carry over. Dates are replaced by a marker before texts are
 * compared. The last cases make writing fail on purpose, to show that logging never disturbs its
 * caller.
 */
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LogRecord } from '../../common/channels/log.ts';
import { startEngineeringLog } from './engineeringLog.ts';
import { logPath } from './logFile.ts';
import { logClosed, logOpened, writeLog } from './writeLog.ts';

const home = mkdtempSync(join(tmpdir(), 'logs-'));
// `homedir()` follows `HOME` on Unix-like systems and `USERPROFILE` on Windows. Without both, the
// tests would write to the real logs of whoever runs them.
beforeEach(() => void vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

/**
 * The `g` flag is required, as `replaceAll` throws for an expression without it.
 */
const date = /\w{3} \w{3} \d\d \d{4} \d\d:\d\d:\d\d GMT[+-]\d{4} \([^)]+\)/g;
const readLog = (fileName = 'Quorvelan.log') => readFileSync(logPath(fileName), 'utf8').replaceAll(date, '<date>');

test.each<[LogRecord, string]>([
  [{ kind: 'info', title: 'Applying adapter x', data: '' }, '<date>, INFO, Applying adapter x\n\n'],
  [{ kind: 'warn', title: 'Slow', data: { ms: 900 } }, '<date>, WARN, Slow: {"ms":900}\n\n'],
  [{ kind: 'simpleError', data: ['a', 'b'] }, '<date>, ERROR, {"0":"a","1":"b","length":2}\n\n'],
  [
    { kind: 'error', title: 'Saving', data: { message: 'C:\\new is full', stack: 'Error\n  at save', password: 'pw' } },
    `<date>\n\nSaving:\n{\n  "message": "C:\\\\new is full",\n  "stack": "Error\n  at save",\n  "password": "*****"\n}\n\n`,
  ],
])('the record %j', (record, text) => {
  // The comparison below covers the whole file, so it fails if this record gets into it.
  writeLog({ kind: 'debug', data: 'for the console only' });
  writeLog(record);
  expect(readLog()).toBe(text);
});

test('a run begins with what is known of the machine, and ends', () => {
  logOpened({ appVersion: '1.2.3' });
  logClosed();
  expect(readLog()).toMatch(
    /^<date>\nApplication: opened\.\n\nDate: <date>\nApplication version: 1\.2\.3 \(desktop\)\n/,
  );
  expect(readLog()).toMatch(/\n\n<date>\nApplication: closed\.\n\n$/);
});

test('the log of an engineering run holds that run only', () => {
  // Leaves something behind that the start must remove. The `^Date` below would not match if it
  // were still there.
  writeLog({ log: 'reverseEngineering', kind: 'info', data: 'an earlier run' });
  startEngineeringLog('reverseEngineering', { appVersion: '1.2.3', appTarget: 'MongoDB' });
  writeLog({ log: 'reverseEngineering', kind: 'info', title: 'Connecting', data: { host: 'db', password: 'pw' } });
  const log = readLog('QuorvelanRE.log');
  expect(log).toMatch(
    /^Date: <date>\nApplication version: 1\.2\.3\nApplication target: MongoDB\nPlugin version: \[not specified\]\n/,
  );
  expect(log).toContain('Connecting\n{\n  "host": "db",\n  "password": "*****"\n}\n\n');
});

test('the log lies where each system keeps such files', () => {
  expect(logPath('Quorvelan.log')).toBe(join(home, 'Documents/QuorvelanLogs/Quorvelan.log'));
  // Inherits everything but the platform from the real `process`. `logPath` reads the platform at
  // each call, so the change takes effect after the import.
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }));
  expect(logPath('Quorvelan.log')).toBe(join(home, 'AppData/Roaming/QuorvelanLogs/Quorvelan.log'));
  // Needed here because `afterEach` restores only the environment variables.
  vi.unstubAllGlobals();
});

test.runIf(process.platform !== 'win32')('only their owner can read the logs, also those of earlier versions', () => {
  mkdirSync(logPath(''), { recursive: true });
  // The mode given when appending counts only for a new file, so this one needs its rights
  // changed. The other log doesn't exist yet and covers the creation.
  writeFileSync(logPath('Quorvelan.log'), 'earlier\n', { mode: 0o644 });
  writeLog({ kind: 'info', data: 'now' });
  writeLog({ log: 'reverseEngineering', kind: 'info', data: 'now' });
  expect(readLog()).toMatch(/^earlier\n/);
  for (const name of ['Quorvelan.log', 'QuorvelanRE.log']) expect(statSync(logPath(name)).mode & 0o777).toBe(0o600);
});

test.runIf(process.platform === 'linux')('a full disk disturbs nobody', () => {
  const path = logPath('Quorvelan.log');
  mkdirSync(dirname(path), { recursive: true });
  // Linux refuses each write to this device as if the disk were full.
  symlinkSync('/dev/full', path);
  // Proves that writing really fails here. Otherwise the next line would pass without testing
  // anything.
  expect(() => appendFileSync(logPath('Quorvelan.log'), 'x')).toThrow();
  expect(() => writeLog({ kind: 'info', data: 'lost' })).not.toThrow();
});

test('a folder that may not be written to disturbs nobody', () => {
  // The cleanup after the earlier tests removed the home folder itself, and the file below needs
  // it.
  mkdirSync(home);
  // Even the system's administrator, whom no permission stops, can't make a folder under a file.
  writeFileSync(join(home, 'Documents'), '');
  expect(() => appendFileSync(logPath('Quorvelan.log'), 'x')).toThrow();
  expect(() => writeLog({ kind: 'info', data: 'lost' })).not.toThrow();
});
