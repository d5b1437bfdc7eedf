import { isTypedIn, type TypedIn } from './textCommands.tsx';

type HistoryKey = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

export const readHistoryKey = ({
  key,
  ctrlKey,
  metaKey,
  altKey,
  shiftKey,
}: HistoryKey): 'undo' | 'redo' | undefined => {
  const letter = (ctrlKey || metaKey) && !altKey ? key.toLowerCase() : '';
  if (letter === 'y' || (letter === 'z' && shiftKey)) return 'redo';
  return letter === 'z' ? 'undo' : undefined;
};

/** The text that the input with the focus had when it was entered, and the kind of the last change. */
let start = '';
let lastChange: string | undefined;

/** Whether the browser's undo has brought back all that was there before a person typed. */
export const isTypingUndone = ({ value }: TypedIn, before = start): boolean =>
  lastChange === undefined || (lastChange === 'historyUndo' && value === before);

/**
 * Limits undo and redo to the input with the focus. The browser has one history for all inputs: it would go on in those
 * that were left, and write old texts into what they show by now.
 */
export const limitHistoryToInput = (signal: AbortSignal): void => {
  const enter = ({ target, relatedTarget }: FocusEvent): void => {
    // A menu only borrows the focus.
    if (!isTypedIn(target) || (relatedTarget instanceof Element && relatedTarget.closest('[role=menu]'))) return;
    start = target.value;
    lastChange = undefined;
  };
  const rememberChange = (event: Event): void => {
    lastChange = event instanceof InputEvent ? event.inputType : 'chosen';
  };
  const pressKey = (event: KeyboardEvent): void => {
    const step = readHistoryKey(event);
    if (!step || !isTypedIn(event.target)) return;
    if (step === 'undo' ? isTypingUndone(event.target) : !lastChange?.startsWith('history')) event.preventDefault();
  };
  addEventListener('focusin', enter, { signal });
  addEventListener('input', rememberChange, { signal, capture: true });
  addEventListener('keydown', pressKey, { signal });
};
