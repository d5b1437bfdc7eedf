/*
 * Edits a value as a checkbox. Any truthy value shows as ticked, while a change hands on a real
 * boolean.
 */
import type { InputProps } from '../paneContext.tsx';

export const CheckboxInput = ({ value, inputId, isDisabled, tooltip, problem, onChange }: InputProps) => (
  <input
    id={inputId}
    className="check"
    type="checkbox"
    title={tooltip}
    checked={Boolean(value)}
    disabled={isDisabled}
    aria-invalid={Boolean(problem)}
    aria-describedby={problem?.id}
    onChange={({ target }) => onChange(target.checked)}
  />
);
