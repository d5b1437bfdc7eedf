/** While the last run still waits, for a slow disk or for an answer, another one would only repeat it. */
export const onceAtATime = (task: () => Promise<void>): (() => void) => {
  let isRunning = false;
  return () => {
    if (isRunning) return;
    isRunning = true;
    void task().finally(() => {
      isRunning = false;
    });
  };
};
