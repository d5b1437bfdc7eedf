import { writeLog } from '../log/writeLog.ts';

/** Logs the steps of an installation, so that the last one shows where it failed. */
export const logStep = (work: 'Installing' | 'Updating' | 'Removing', step: string): void =>
  writeLog({ kind: 'info', title: `${work} plugin`, data: step });
