import { readFileSync } from 'node:fs';

/**
 * Whether a process is running. In a container, ended processes may stay in the list, since no process there reads
 * their status.
 */
export const isRunning = (processId: number): boolean => {
  try {
    process.kill(processId, 0);
    return process.platform !== 'linux' || !readFileSync(`/proc/${processId}/stat`, 'utf8').includes(') Z ');
  } catch {
    return false;
  }
};
