import { writeLog } from '../log/writeLog.ts';

/** Where a plugin doesn't arrive, the last of these lines tells how far it came. */
export const logStep = (work: 'Installing' | 'Updating' | 'Removing', step: string): void =>
  writeLog({ kind: 'info', title: `${work} plugin`, data: step });
