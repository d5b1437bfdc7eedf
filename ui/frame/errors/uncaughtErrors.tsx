/** Hears of every error of this page that nobody caught, whether it was thrown or awaited in vain. */
export const onUncaughtError = (listener: (error: unknown) => void): void => {
  addEventListener('error', (event) => {
    // The browser's word for a size that settled one frame late: nothing is wrong, and there is no error with it.
    if (!event.defaultPrevented && event.error) listener(event.error);
  });
  addEventListener('unhandledrejection', ({ reason }) => listener(reason));
};
