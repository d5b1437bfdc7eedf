/** Reports every error of this page that nobody caught, be it thrown or the reason of a rejected promise. */
export const onUncaughtError = (listener: (error: unknown) => void): void => {
  addEventListener('error', (event) => {
    // Without an error, this is only the browser's notice that a size was settled one frame late.
    if (!event.defaultPrevented && event.error) listener(event.error);
  });
  addEventListener('unhandledrejection', ({ reason }) => listener(reason));
};
