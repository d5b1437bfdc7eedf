/*
 * Wraps a select whose remaining props, value among them, pass straight through, while onChange
 * hands over just the chosen value.
 */
import type { ComponentProps } from 'react';

interface DropdownProps<Value extends string> extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  readonly value: Value | undefined;
  /** Values with their texts. */
  readonly choices: readonly (readonly [Value, string | undefined])[];
  /**
   * The cast to Value holds because the options are made from choices alone.
   */
  readonly onChange: (value: Value) => void;
}

/** One of several, in a line. */
export const Dropdown = <Value extends string>({ choices, onChange, ...others }: DropdownProps<Value>) => (
  <select className="input" {...others} onChange={({ target }) => onChange(target.value as Value)}>
    {choices.map(([each, text]) => (
      <option key={each} value={each}>
        {text}
      </option>
    ))}
  </select>
);
