/*
 * Draws a text field whose value the parent holds, while whether it is readable is the component's
 * own state.
 */
import { useState, type ComponentProps } from 'react';
import { getText } from '../../config/texts/getText.ts';

/**
 * Callers get the new text and not the event. What else they pass is spread first, so the
 * attributes set here win.
 */
interface PasswordInputProps extends Omit<ComponentProps<'input'>, 'className' | 'onChange' | 'type'> {
  readonly value: string;
  readonly onChange: (value: string) => void;
}

/** Hides what is typed, until the person asks to see it. */
export const PasswordInput = ({ value, onChange, ...input }: PasswordInputProps) => {
  // Emptying the field removes the button but keeps this.
  const [isShown, setShown] = useState(false);
  return (
    <span className="values">
      <input
        {...input}
        className="input"
        type={isShown ? 'text' : 'password'}
        autoComplete="new-password"
        spellCheck={false}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {value !== '' && (
        <button type="button" className="button" onClick={() => setShown(!isShown)}>
          {getText(isShown ? 'TOOLTIPS___HIDE' : 'TOOLTIPS___SHOW')}
        </button>
      )}
    </span>
  );
};
