import { useEffect } from 'react';
import { insertText } from '../frame/commands/textCommands.tsx';

/**
 * What a browser does with a page, and an application must not: zoom it away, show a dropped file in its place, go back
 * to the page before, count a number up and down while a person only scrolls past it, or make 125 of a pasted "12,5".
 */
export const useWindowGuards = (): void =>
  useEffect(() => {
    const stop = new AbortController();
    const { signal } = stop;
    // While an input method offers words, Enter and Escape are its own.
    addEventListener('keydown', (event) => event.isComposing && event.stopPropagation(), { signal, capture: true });
    const prevent = (event: Event) => event.preventDefault();
    addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { signal, passive: false });
    addEventListener('wheel', leaveNumber, { signal });
    addEventListener('paste', pasteNumber, { signal });
    addEventListener('dragover', prevent, { signal });
    addEventListener('drop', prevent, { signal });
    addEventListener('mouseup', (event) => historyButtons.includes(event.button) && event.preventDefault(), { signal });
    return () => stop.abort();
  }, []);

/** Only an input that has the focus counts. What was typed there is taken. */
const leaveNumber = ({ target }: Event): void => {
  if (target instanceof HTMLInputElement && target.type === 'number') target.blur();
};

const pasteNumber = (event: ClipboardEvent): void => {
  const { target, clipboardData } = event;
  if (event.defaultPrevented || !(target instanceof HTMLInputElement && target.type === 'number')) return;
  event.preventDefault();
  insertText(clipboardData?.getData('text') ?? '');
};

const historyButtons = [3, 4];
