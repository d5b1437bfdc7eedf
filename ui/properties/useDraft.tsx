import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { endTypedHistory } from '../frame/commands/typedHistory.tsx';

interface DraftOptions {
  /** Which property of which item it is: the same input goes on to the next item that is selected. */
  readonly place: string;
  /** The text of the value that the model has. */
  readonly stored: string;
  readonly onCommit: (text: string) => void;
  /** A text that can't be the value stays in the input, where the person is told why. */
  readonly canTake?: (text: string) => boolean;
  readonly onType?: (text: string | undefined) => void;
}

/**
 * What a person is typing, until it becomes the value: with Enter, or by leaving the input. So a name is one step of
 * the history, not one for each letter. Escape gives the old text back.
 */
export const useDraft = ({ place, stored, onCommit, canTake = () => true, onType }: DraftOptions) => {
  const [typed, setTyped] = useState<{ readonly place: string; readonly text: string }>();
  const draft = typed?.place === place ? typed.text : undefined;
  const finish = useRef<() => void>(undefined);
  // When another item is selected by a key, the input never loses the focus. What was typed belongs to the old one.
  useEffect(
    () => () => {
      finish.current?.();
      endTypedHistory();
    },
    [place],
  );

  const type = ({ value: text, validity }: TypedIn) => {
    setTyped({ place, text });
    onType?.(text);
    // Of "1e400" or "--5", an input for numbers tells only that it is no number: an empty text, which nobody typed.
    if (validity.badInput || !canTake(text)) {
      finish.current = undefined;
      return;
    }
    finish.current = () => {
      finish.current = undefined;
      if (text !== stored) onCommit(text);
    };
  };
  const end = () => {
    finish.current = undefined;
    setTyped(undefined);
    endTypedHistory();
    onType?.(undefined);
  };
  const commit = () => {
    if (draft === undefined || !canTake(draft)) return;
    finish.current?.();
    end();
  };

  const pressKey = (event: KeyboardEvent<TypedIn>) => {
    const { key, currentTarget } = event;
    // Where a text has lines, Enter begins the next one.
    if (key === 'Enter' && currentTarget instanceof HTMLTextAreaElement) return;
    if (key === 'Enter' || (key === 'Escape' && draft !== undefined)) {
      (key === 'Enter' ? commit : end)();
      clearBadInput(currentTarget);
    } else {
      // The value is taken before the browser looks for the next input, since it may bring other inputs.
      if (key === 'Tab') commit();
      return;
    }
    event.preventDefault();
  };

  return {
    draft,
    commit,
    inputProps: {
      dir: 'auto',
      value: draft ?? stored,
      onChange: ({ target }: { readonly target: TypedIn }) => type(target),
      onBlur: ({ target }: { readonly target: TypedIn }) => {
        commit();
        clearBadInput(target);
      },
      onKeyDown: pressKey,
    },
  };
};

type TypedIn = HTMLInputElement | HTMLTextAreaElement;

/**
 * Empties an input with a text that is no number. React can't do that, since the browser takes such an input's value
 * for empty already.
 */
const clearBadInput = (input: TypedIn): void => {
  if (input.validity.badInput) input.value = '';
};
