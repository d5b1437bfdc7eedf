import { createContext, useContext, useState, type KeyboardEvent } from 'react';

/** What puts a dialog off until the next pause in typing; set around those that have opened by themselves. */
export const Unasked = createContext<(() => void) | undefined>(undefined);

/** In milliseconds. Whoever hasn't seen the dialog yet may have gone on with what they were doing. */
const timeToNotice = 1500;

const textInput = 'textarea, [contenteditable], input:not([type=checkbox], [type=radio], [type=button])';

/**
 * Keys that were meant for the window behind a dialog which has opened by itself. A letter goes on to the text that the
 * person is writing, for which the dialog steps aside. Other keys are lost until the person can have seen it.
 */
export const useUnaskedKeys = (): UnaskedKeys => {
  const putOff = useContext(Unasked);
  const [keys] = useState(() => createUnaskedKeys(putOff));
  return keys;
};

interface UnaskedKeys {
  /** The dialog is about to take the focus. */
  readonly begin: () => void;
  /** The person has turned to the dialog. */
  readonly notice: () => void;
  readonly mayHaveKey: (event: KeyboardEvent) => boolean;
}

const createUnaskedKeys = (putOff: (() => void) | undefined): UnaskedKeys => {
  let isNoticed = putOff === undefined;
  let unnoticedUntil = 0;
  let before: Element | null = null;
  return {
    begin: () => {
      before = document.activeElement;
      unnoticedUntil = performance.now() + timeToNotice;
    },
    notice: () => {
      isNoticed = true;
    },
    mayHaveKey: (event) => {
      if (isNoticed || harmless.has(event.key)) return true;
      const isEarly = performance.now() < unnoticedUntil;
      const isForText = isLetter(event) && before?.isConnected === true && before.matches(textInput);
      if (isForText && (isEarly || !(event.target as Element).matches(textInput))) {
        // The text has the focus again before the letter arrives.
        putOff?.();
        return false;
      }
      isNoticed = !isEarly;
      if (isNoticed) return true;
      unnoticedUntil = performance.now() + timeToNotice;
      event.preventDefault();
      return false;
    },
  };
};

/** On many keyboards, "@" is written with Ctrl and Alt. */
const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  (key.length === 1 || key === 'Backspace') && (!ctrlKey || altKey) && !metaKey;

/** Escape decides nothing, and most that is put off with it comes again. */
const harmless: ReadonlySet<string> = new Set(['Escape', 'Shift', 'Control', 'Alt', 'Meta', 'AltGraph']);
