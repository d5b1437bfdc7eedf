/**
 * Draws one labelled checkbox, or a radio button if it has a group, and leaves its state to the
 * caller.
 */
interface OptionProps {
  readonly text: string | undefined;
  readonly isChecked: boolean;
  readonly isDisabled?: boolean;
  /** Of those that share it, one is chosen. A checkbox without it. */
  readonly group?: string;
  readonly isFocused?: boolean;
  readonly onChange: (isChecked: boolean) => void;
}

/**
 * `isFocused` falls back to undefined because React would write false as the text "false", and the
 * attribute would then be present.
 */
export const Option = ({ text, isChecked, isDisabled, group, isFocused, onChange }: OptionProps) => (
  <label className="option">
    <input
      type={group ? 'radio' : 'checkbox'}
      className="check"
      name={group}
      checked={isChecked}
      disabled={isDisabled}
      data-autofocus={isFocused || undefined}
      onChange={({ target }) => onChange(target.checked)}
    />
    {text}
  </label>
);
