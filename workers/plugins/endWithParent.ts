import { Worker } from 'node:worker_threads';

/**
 * A plugin in an endless loop keeps its process from hearing that the application was killed. A thread of its own hears
 * it, and ends the process with all that the plugin has started.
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
