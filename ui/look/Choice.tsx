import { Dropdown } from './Dropdown.tsx';

export interface ChoiceProps<Value extends string> {
  readonly label: string;
  readonly value: Value | undefined;
  /** Values with their texts. */
  readonly choices: readonly (readonly [Value, string])[];
  readonly onChange: (value: Value) => void;
}

/** One of several. Where there is nothing to choose, there is nothing to see. */
export const Choice = <Value extends string>({ label, value, choices, onChange }: ChoiceProps<Value>) =>
  choices.length > 1 && (
    <Dropdown aria-label={label} title={label} value={value} choices={choices} onChange={onChange} />
  );
