import { useEffect } from 'react';
import { isSelectionMeant } from '../frame/commands/selectionInSight.ts';
import { insertText, isTextInput } from '../frame/commands/textCommands.tsx';
import { keepHistoryInInput } from '../frame/commands/typedHistory.tsx';

/**
 * What a browser does with a page, and an application must not: zoom it away, show a dropped file in its place, go back
 * to the page before, count a number up and down while a person only scrolls past it, make 125 of a pasted "12,5", take
 * a click for another one, press a button by a key that wasn't meant for it, or undo what was typed elsewhere.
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
    addEventListener('pointerdown', holdTarget, { signal, capture: true });
    keepPlaceOfCommands(signal);
    addEventListener('click', leaveButton, { signal });
    keepHistoryInInput(signal);
    addEventListener('dragover', prevent, { signal });
    addEventListener('drop', prevent, { signal });
    addEventListener('mouseup', (event) => historyButtons.includes(event.button) && event.preventDefault(), { signal });
    return () => stop.abort();
  }, []);

/** Only an input that has the focus counts. What was typed there is taken. */
const leaveNumber = ({ target }: Event): void => {
  if (target instanceof HTMLInputElement && target.type === 'number') target.blur();
};

/** A press takes the text that was being typed, and that may move what lies below. The click is still for what was hit. */
const holdTarget = ({ target, pointerId, button }: PointerEvent): void => {
  const { activeElement: input } = document;
  if (button === 0 && isTextInput(input) && target instanceof Element && target !== input)
    target.setPointerCapture(pointerId);
};

/**
 * A button of the toolbar or on the diagram does what a menu would do, and like a menu it leaves the person where they
 * were: after "Zoom In", the keys mean what is selected still.
 */
const keepPlaceOfCommands = (signal: AbortSignal): void => {
  let place: Element | null = null;
  const notePlace = (): void => {
    place = isSelectionMeant() ? document.activeElement : null;
  };
  const goBack = ({ detail, target }: MouseEvent): void => {
    const button = target instanceof Element && target.closest('[role=toolbar] button, .diagram-page button');
    if (detail > 0 && button && place instanceof HTMLElement) place.focus({ preventScroll: true });
  };
  addEventListener('pointerdown', notePlace, { signal, capture: true });
  // Before the command runs: what it does to the selection takes the focus along.
  addEventListener('click', goBack, { signal, capture: true });
};

/**
 * Whoever presses a button with the mouse doesn't mean it with the keys that follow: the space bar would press it again.
 * What it belongs to, such as a row, may have them. Tabs and menus are walked through from where they were pressed.
 */
const leaveButton = ({ detail }: MouseEvent): void => {
  const { activeElement: button } = document;
  if (detail === 0 || !(button instanceof HTMLButtonElement) || button.closest('dialog, [role^=menu], [role=tablist]'))
    return;
  button.parentElement?.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true });
  button.blur();
};

const pasteNumber = (event: ClipboardEvent): void => {
  const { target, clipboardData } = event;
  if (event.defaultPrevented || !(target instanceof HTMLInputElement && target.type === 'number')) return;
  event.preventDefault();
  insertText(clipboardData?.getData('text') ?? '');
};

const historyButtons = [3, 4];
