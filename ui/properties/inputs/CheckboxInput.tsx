import type { InputProps } from '../paneContext.tsx';

export const CheckboxInput = ({ descriptor, value, inputId, isDisabled, tooltip, problem, onChange }: InputProps) => (
  <input
    id={inputId}
    className="check"
    type="checkbox"
    title={tooltip}
    checked={Boolean(value)}
    disabled={isDisabled || descriptor.readonly}
    aria-invalid={Boolean(problem)}
    aria-describedby={problem?.id}
    onChange={({ target }) => onChange(target.checked)}
  />
);
