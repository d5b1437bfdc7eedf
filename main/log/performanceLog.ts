import { appendToLog, emptyLog } from './logFile.ts';

const fileName = 'QuorvelanPerformance.log';
let isStarted = false;

/**
 * Logs when something begins, and returns a function that logs its end. Costs nothing unless `--performance` was given.
 */
export const measureTime = (label: string, start = Date.now()): (() => void) => {
  if (!process.argv.includes('--performance')) return () => {};
  if (!isStarted) emptyLog(fileName);
  isStarted = true;

  return () => {
    const end = Date.now();
    const times = { start: timeOfDay(start), end: timeOfDay(end), duration: timeOfDay(end - start) };
    appendToLog(fileName, `${new Date()}\n"${label}": ${JSON.stringify(times)}\n\n\n`);
  };
};

const timeOfDay = (milliseconds: number): string => new Date(milliseconds).toISOString().slice(11, 23);
