/*
 * Offers a descriptor's choices in a select and reports the value of the chosen one.
 */
import type { InputProps } from '../paneContext.tsx';
import { getChoices } from '../typedValues.ts';

export const SelectInput = ({ descriptor, value, inputId, isDisabled, tooltip, problem, onChange }: InputProps) => {
  // Options carry their index, since a select returns only text: picking the number 20 at index 1
  // gives "1", which leads back to 20 as a number.
  const choices = getChoices(descriptor, value);
  return (
    <select
      id={inputId}
      className="input"
      title={tooltip}
      disabled={isDisabled || descriptor.disabledOption}
      aria-invalid={Boolean(problem)}
      aria-describedby={problem?.id}
      value={choices.findIndex((choice) => choice.value === (value ?? ''))}
      onChange={({ target }) => onChange(choices[Number(target.value)]?.value)}
    >
      {choices.map(({ name }, index) => (
        <option key={index} value={index}>
          {name}
        </option>
      ))}
    </select>
  );
};
