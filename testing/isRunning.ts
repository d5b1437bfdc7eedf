import { readFileSync } from 'node:fs';

/** In a container, a process that has ended may stay in the list, since nobody there asks how it ended. */
export const isRunning = (processId: number): boolean => {
  try {
    process.kill(processId, 0);
    return process.platform !== 'linux' || !readFileSync(`/proc/${processId}/stat`, 'utf8').includes(') Z ');
  } catch {
    return false;
  }
};
