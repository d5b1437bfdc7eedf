/*
 * Draws a controlled checkbox inside its label, so a click on the words toggles it too. The caller
 * must pass the new value back.
 */
import type { ReactNode } from 'react';

interface CheckProps {
  readonly label: ReactNode;
  readonly value: boolean;
  readonly onChange: (value: boolean) => void;
  readonly title?: string;
  /**
   * With false the attribute is left out, as React would write a false data attribute as text.
   */
  readonly isFocused?: boolean;
  readonly isDisabled?: boolean;
}

/** Something that is on or off, with its words beside it. */
export const Check = ({ label, value, onChange, title, isFocused, isDisabled }: CheckProps) => (
  <label className="option" title={title} aria-disabled={isDisabled}>
    <input
      type="checkbox"
      className="check"
      checked={value}
      disabled={isDisabled}
      data-autofocus={isFocused || undefined}
      onChange={({ target }) => onChange(target.checked)}
    />
    {label}
  </label>
);
