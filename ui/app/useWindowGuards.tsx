import { useEffect } from 'react';
import { isSelectionNear } from '../frame/commands/selectionInSight.ts';
import { insertText, isTextInput } from '../frame/commands/textCommands.tsx';
import { watchTypedHistory } from '../frame/commands/typedHistory.tsx';
import { ignoreSecondClicks, takeSlipsForClicks } from '../frame/clicks.tsx';

/**
 * Prevents what a browser does with a page, and an application must not: show a dropped file in its place, go back to the
 * page before, count a number up and down while a person only scrolls past it, make 125 of a pasted "12,5", take a click
 * for another one, or press a button by a key that wasn't meant for it.
 */
export const useWindowGuards = (): void =>
  useEffect(() => {
    const stop = new AbortController();
    const { signal } = stop;
    watchTypedHistory(signal);
    // While an input method offers words, Enter and Escape are its own.
    addEventListener('keydown', (event) => event.isComposing && event.stopPropagation(), { signal, capture: true });
    const prevent = (event: Event) => event.preventDefault();
    addEventListener('wheel', blurNumber, { signal });
    addEventListener('paste', pasteNumber, { signal });
    keepNumberFromLetters(signal);
    addEventListener('pointerdown', clickWhatWasPressed, { signal, capture: true });
    takeSlipsForClicks(signal);
    ignoreSecondClicks(signal);
    restoreFocusAfterCommands(signal);
    addEventListener('click', blurButton, { signal });
    addEventListener('dragover', prevent, { signal });
    addEventListener('drop', prevent, { signal });
    addEventListener('mouseup', (event) => historyButtons.includes(event.button) && event.preventDefault(), { signal });
    return () => stop.abort();
  }, []);

/** Scrolling changes a number only while its input has the focus. On losing that, the input applies what was typed. */
const blurNumber = ({ target }: Event): void => {
  if (target instanceof HTMLInputElement && target.type === 'number') target.blur();
};

/**
 * A press elsewhere applies the text that was being typed, and that may move what lies below. The click still goes to
 * what was pressed.
 */
const clickWhatWasPressed = ({ target, pointerId, button }: PointerEvent): void => {
  const { activeElement: input } = document;
  if (button === 0 && isTextInput(input) && target instanceof Element && target !== input)
    target.setPointerCapture(pointerId);
};

/**
 * After a press on a button of the toolbar or the diagram, the focus goes back to where it was, as after a menu: after
 * "Zoom In", the keys still mean what is selected.
 */
const restoreFocusAfterCommands = (signal: AbortSignal): void => {
  let place: Element | null = null;
  const rememberPlace = (): void => {
    place = isSelectionNear() ? document.activeElement : null;
  };
  const goBack = ({ detail, target }: MouseEvent): void => {
    const button = target instanceof Element && target.closest('[role=toolbar] button, .diagram-page button');
    if (detail > 0 && button && place instanceof HTMLElement) place.focus({ preventScroll: true });
  };
  addEventListener('pointerdown', rememberPlace, { signal, capture: true });
  // Before the command runs: what it does to the selection takes the focus along.
  addEventListener('click', goBack, { signal, capture: true });
};

/**
 * After a press with the mouse, the next keys aren't meant for the button: the space bar would press it again. The
 * focus goes to what the button belongs to, such as a row. Buttons of tabs and menus keep it, since the arrows go on
 * from there.
 */
const blurButton = ({ detail }: MouseEvent): void => {
  const { activeElement: button } = document;
  if (detail === 0 || !(button instanceof HTMLButtonElement) || button.closest('dialog, [role^=menu], [role=tablist]'))
    return;
  button.parentElement?.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true });
  button.blur();
};

/** Letters typed over a marked number would leave nothing of it: the browser takes the mark away, and then the letters. */
const keepNumberFromLetters = (signal: AbortSignal): void => {
  let before = '';
  const isNumber = (target: unknown): target is HTMLInputElement =>
    target instanceof HTMLInputElement && target.type === 'number';
  const remember = ({ target }: Event): void => {
    if (isNumber(target)) before = target.value;
  };
  const restore = (event: Event): void => {
    const { target } = event;
    const isTyped = event instanceof InputEvent && event.inputType === 'insertText';
    if (!isTyped || !isNumber(target) || target.value !== '' || target.validity.badInput) return;
    event.stopImmediatePropagation();
    target.value = before;
    target.select();
  };
  addEventListener('beforeinput', remember, { signal, capture: true });
  addEventListener('input', restore, { signal, capture: true });
};

const pasteNumber = (event: ClipboardEvent): void => {
  const { target, clipboardData } = event;
  if (event.defaultPrevented || !(target instanceof HTMLInputElement && target.type === 'number')) return;
  event.preventDefault();
  insertText(clipboardData?.getData('text') ?? '');
};

const historyButtons = [3, 4];
