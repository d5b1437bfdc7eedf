import { useEffect } from 'react';

/**
 * What a browser does with a page, and an application must not: zoom it away, show a dropped file in its place, or go
 * back to the page before.
 */
export const useWindowGuards = (): void =>
  useEffect(() => {
    const stop = new AbortController();
    const { signal } = stop;
    const prevent = (event: Event) => event.preventDefault();
    addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { signal, passive: false });
    addEventListener('dragover', prevent, { signal });
    addEventListener('drop', prevent, { signal });
    addEventListener('mouseup', (event) => historyButtons.includes(event.button) && event.preventDefault(), { signal });
    return () => stop.abort();
  }, []);

const historyButtons = [3, 4];
