import { useEffect } from 'react';

/** What a browser does with a page, and an application must not: zoom it away, or show a dropped file in its place. */
export const useWindowGuards = (): void =>
  useEffect(() => {
    const stop = new AbortController();
    const prevent = (event: Event) => event.preventDefault();
    addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), {
      signal: stop.signal,
      passive: false,
    });
    addEventListener('dragover', prevent, { signal: stop.signal });
    addEventListener('drop', prevent, { signal: stop.signal });
    addEventListener('contextmenu', (event) => !allowsBrowserMenu(event.target) && event.preventDefault(), {
      signal: stop.signal,
    });
    return () => stop.abort();
  }, []);

/** Texts that can be edited or copied keep the browser's own menu for them. */
const allowsBrowserMenu = (target: EventTarget | null): boolean =>
  target instanceof Element &&
  (target.closest('input, textarea, [contenteditable]') !== null || getComputedStyle(target).userSelect === 'text');
