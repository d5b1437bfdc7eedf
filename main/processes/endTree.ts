import { spawn } from 'node:child_process';

/**
 * Whether a process can lead a group with all processes that it starts. Windows instead knows the parent of each
 * process.
 */
export const hasGroups = process.platform !== 'win32';

/** Ends a process that leads its group, and all that it has started. */
export const endTree = (processId: number | undefined, signal: 'SIGTERM' | 'SIGKILL'): void => {
  if (!processId) return;
  if (!hasGroups) {
    spawn('taskkill', ['/pid', String(processId), '/t', '/f'], { windowsHide: true }).on('error', () => {});
    return;
  }
  try {
    process.kill(-processId, signal);
  } catch {
    // All processes of the group have ended.
  }
};
