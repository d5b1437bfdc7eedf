import type { ScriptLevel } from '../../config/registry/scriptKind.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import { Choice, type ChoiceProps } from '../look/Choice.tsx';

export const levelTexts = {
  model: 'FE_LEVEL_SELECTOR_MODEL',
  container: 'FE_LEVEL_SELECTOR_CONTAINER',
  entity: 'FE_LEVEL_SELECTOR_ENTITY',
} as const satisfies Record<ScriptLevel, TextKey>;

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
