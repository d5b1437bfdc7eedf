import { useId, useState, type KeyboardEvent } from 'react';
import { findTypedType, type TypeChoices } from '../chooseType.ts';

interface TypingEnd {
  readonly keepsFocus: boolean;
  /** What was typed, if no type has that name. */
  readonly refused?: string | undefined;
}

interface TypeNameInputProps {
  readonly inputId: string;
  /** What was typed on the list of types. */
  readonly beginning: string;
  readonly choices: TypeChoices;
  /** Gets the chosen type, or undefined when the type stays. */
  readonly onEnd: (value: string | undefined, end: TypingEnd) => void;
}

/** Takes the name of a type. A list would change the type at each letter, and lose what the types on the way lack. */
export const TypeNameInput = ({ inputId, beginning, choices, onEnd }: TypeNameInputProps) => {
  const [text, setText] = useState(beginning);
  const listId = useId();
  const found = findTypedType(choices, text);
  const refused = found ? undefined : text.trim();
  const pressKey = (event: KeyboardEvent) => {
    // The browser goes on to the next input by itself.
    if (event.key === 'Tab') return onEnd(found, { keepsFocus: true, refused });
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Escape' || found) onEnd(event.key === 'Enter' ? found : undefined, { keepsFocus: true });
  };
  return (
    <>
      <input
        id={inputId}
        ref={focus}
        className="input"
        list={listId}
        autoComplete="off"
        value={text}
        aria-invalid={!found}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={pressKey}
        onBlur={() => onEnd(found, { keepsFocus: false, refused })}
      />
      <datalist id={listId}>
        {[...choices.types.filter(({ isDisabled }) => !isDisabled), ...choices.definitions].map(({ name, value }) => (
          <option key={value}>{name}</option>
        ))}
      </datalist>
    </>
  );
};

const focus = (input: HTMLInputElement | null): void => input?.focus();
