import type { ScriptLevel } from '../../config/registry/scriptKind.ts';
import type { TextKey } from '../../config/texts/getText.ts';

export const levelTexts = {
  model: 'FE_LEVEL_SELECTOR_MODEL',
  container: 'FE_LEVEL_SELECTOR_CONTAINER',
  entity: 'FE_LEVEL_SELECTOR_ENTITY',
} as const satisfies Record<ScriptLevel, TextKey>;

interface ChoiceProps<Value extends string> {
  readonly label: string;
  readonly value: Value | undefined;
  /** Values with their texts. */
  readonly choices: readonly (readonly [Value, string])[];
  readonly onChange: (value: Value) => void;
}

/** One of several. Where there is nothing to choose, there is nothing to see. */
export const Choice = <Value extends string>({ label, value, choices, onChange }: ChoiceProps<Value>) =>
  choices.length > 1 && (
    <select
      className="input"
      aria-label={label}
      title={label}
      value={value}
      onChange={({ target }) => onChange(target.value as Value)}
    >
      {choices.map(([each, text]) => (
        <option key={each} value={each}>
          {text}
        </option>
      ))}
    </select>
  );

export const LabelledChoice = <Value extends string>(props: ChoiceProps<Value>) =>
  props.choices.length > 1 && (
    <label className="script-option">
      <span>{props.label}</span>
      <Choice {...props} />
    </label>
  );

interface SwitchProps {
  readonly label: string;
  readonly isOn: boolean;
  readonly onChange: (isOn: boolean) => void;
}

export const Switch = ({ label, isOn, onChange }: SwitchProps) => (
  <label className="option">
    <input type="checkbox" className="check" checked={isOn} onChange={({ target }) => onChange(target.checked)} />
    {label}
  </label>
);
