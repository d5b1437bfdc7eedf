import { Worker } from 'node:worker_threads';

/**
 * Ends this process when the application is killed. An endless loop of a plugin would keep the process from noticing
 * that, so a separate thread watches, and also ends everything that the plugin has started.
 */
export const endWithParent = (): void => {
  watch ??= new Worker(watching, { eval: true, workerData: process.ppid });
  watch.unref();
};

let watch: Worker | undefined;

const watching = `
  const { workerData: parent } = require('node:worker_threads');
  const isThere = () => {
    try {
      return process.ppid === parent && process.kill(parent, 0);
    } catch (error) {
      return error.code === 'EPERM';
    }
  };
  const end = () => {
    try {
      process.kill(-process.pid, 'SIGKILL');
    } catch {
      process.kill(process.pid, 'SIGKILL');
    }
  };
  setInterval(() => isThere() || end(), 500);
`;
