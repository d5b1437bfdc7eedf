import { useEffect } from 'react';
import { useWindowDispatch } from '../hooks.tsx';
import { reportError } from './reportError.ts';

/** Every error that nobody caught reaches the person and the log, whether it was thrown or awaited in vain. */
export const useErrorReports = (): void => {
  const dispatch = useWindowDispatch();
  useEffect(() => {
    const stop = new AbortController();
    const { signal } = stop;
    addEventListener(
      'error',
      (event) => {
        // The browser's word for a size that settled one frame late: nothing is wrong, and there is no error with it.
        if (!event.defaultPrevented && event.error) void dispatch(reportError(event.error));
      },
      { signal },
    );
    addEventListener('unhandledrejection', ({ reason }) => void dispatch(reportError(reason)), { signal });
    return () => stop.abort();
  }, [dispatch]);
};
