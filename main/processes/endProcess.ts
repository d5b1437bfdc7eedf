/** Ends this process at once. Node.js itself would wait for every disk that it has asked, though one may never answer. */
export const endProcess = (status: number): never => {
  process.once('exit', () => {
    const isWaiting = process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'));
    if (isWaiting) process.kill(process.pid, 'SIGKILL');
  });
  return process.exit(status);
};
