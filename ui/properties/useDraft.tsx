import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { redo, undo } from '../store/history.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';

interface DraftOptions {
  /** Which property of which item it is: the same input goes on to the next item that is selected. */
  readonly place: string;
  /** The text of the value that the model has. */
  readonly stored: string;
  readonly onCommit: (text: string) => void;
  readonly onType?: (text: string | undefined) => void;
  /** Where Enter begins a new line. */
  readonly isMultiline?: boolean;
}

/**
 * What a person is typing, until it becomes the value: with Enter, or by leaving the input. So a name is one step of
 * the history, not one for each letter. Escape gives the old text back.
 */
export const useDraft = ({ place, stored, onCommit, onType, isMultiline = false }: DraftOptions) => {
  const dispatch = useWindowDispatch();
  const [typed, setTyped] = useState<{ readonly place: string; readonly text: string }>();
  const draft = typed?.place === place ? typed.text : undefined;
  const finish = useRef<() => void>(undefined);
  // When another item is selected by a key, the input never loses the focus. What was typed belongs to the old one.
  useEffect(() => () => finish.current?.(), [place]);

  const type = (text: string) => {
    setTyped({ place, text });
    onType?.(text);
    finish.current = () => {
      finish.current = undefined;
      if (text !== stored) onCommit(text);
    };
  };
  const end = () => {
    finish.current = undefined;
    setTyped(undefined);
    onType?.(undefined);
  };
  const commit = () => {
    if (draft === undefined) return;
    finish.current?.();
    end();
  };

  const pressKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    const isCommand = (ctrlKey || metaKey) && !altKey;
    const letter = key.toLowerCase();
    if (key === 'Enter' && !isMultiline) commit();
    else if (key === 'Escape' && draft !== undefined) end();
    else if (isCommand && draft === undefined && (letter === 'z' || letter === 'y')) {
      dispatch(letter === 'y' || shiftKey ? redo : undo);
    } else {
      // "Save" means this text, too.
      if (isCommand && letter.length === 1 && !editingLetters.has(letter)) commit();
      return;
    }
    event.preventDefault();
  };

  return {
    draft,
    commit,
    inputProps: {
      value: draft ?? stored,
      onChange: ({ target }: { readonly target: { readonly value: string } }) => type(target.value),
      onBlur: commit,
      onKeyDown: pressKey,
    },
  };
};

/** With Ctrl, these work on the text itself. */
const editingLetters: ReadonlySet<string> = new Set(['a', 'c', 'v', 'x', 'y', 'z']);
