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

/** The text that the input with the focus had before a person typed, and the kind of the last change. */
let start = '';
let lastChange: string | undefined;

/**
 * Whether undo or redo means the text in an input. Where nothing typed is left to undo, it means the model. The browser
 * has one history for all inputs: it would go on in those that were left, and write old texts into what they show by now.
 */
export const isMeantForText = (step: 'undo' | 'redo', input: TypedIn): boolean =>
  // An editor for code has a history of its own, and takes the key as long as anything is left there.
  !input.matches('.ace_text-input') &&
  lastChange !== undefined &&
  (step === 'redo' ? lastChange.startsWith('history') : !(lastChange === 'historyUndo' && input.value === start));

/** What was typed has become part of the model, which takes it back from then on. */
export const endTypedHistory = (): void => {
  lastChange = undefined;
};

export const watchTypedHistory = (signal: AbortSignal): void => {
  const enter = ({ target, relatedTarget }: FocusEvent): void => {
    // A menu only borrows the focus.
    if (relatedTarget instanceof Element && relatedTarget.closest('[role=menu]')) return;
    if (isTypedIn(target)) endTypedHistory();
  };
  const rememberStart = ({ target }: Event): void => {
    if (lastChange === undefined && isTypedIn(target)) start = target.value;
  };
  const rememberChange = (event: Event): void => {
    lastChange = event instanceof InputEvent ? event.inputType : 'chosen';
  };
  addEventListener('focusin', enter, { signal });
  addEventListener('beforeinput', rememberStart, { signal, capture: true });
  addEventListener('input', rememberChange, { signal, capture: true });
};
