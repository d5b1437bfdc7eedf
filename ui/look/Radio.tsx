import { useId, type ReactNode } from 'react';

interface RadioProps {
  readonly label: ReactNode;
  /** Buttons of one group are one question: the arrow keys go from one to the next. */
  readonly group: string;
  readonly isChosen: boolean;
  readonly onChoose: () => void;
  readonly isFocused?: boolean;
  readonly isDisabled?: boolean | undefined;
}

/** One answer to a question of which all are in sight. */
export const Radio = ({ label, group, isChosen, onChoose, isFocused, isDisabled }: RadioProps) => (
  <label className="option" aria-disabled={isDisabled}>
    <input
      type="radio"
      className="check"
      name={group}
      checked={isChosen}
      disabled={isDisabled}
      data-autofocus={isFocused || undefined}
      onChange={onChoose}
    />
    {label}
  </label>
);

interface RadioGroupProps<Value extends string> extends Pick<RadioProps, 'isDisabled'> {
  readonly value: Value | undefined;
  /** Values with their texts, and whether one can't be chosen. */
  readonly choices: readonly (readonly [value: Value, label: ReactNode, isDisabled?: boolean])[];
  readonly onChange: (value: Value) => void;
  /** The dialog opens with the chosen one in focus. */
  readonly isFocused?: boolean;
}

export const RadioGroup = <Value extends string>({
  value,
  choices,
  onChange,
  isFocused = false,
  isDisabled,
}: RadioGroupProps<Value>) => {
  const group = useId();
  return choices.map(([each, label, isOneDisabled]) => (
    <Radio
      key={each}
      label={label}
      group={group}
      isChosen={each === value}
      isFocused={isFocused && each === value}
      isDisabled={isDisabled || isOneDisabled}
      onChoose={() => onChange(each)}
    />
  ));
};
