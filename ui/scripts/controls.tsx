/*
 * Small pieces shared by the script views: the text for each level, a labelled choice and a button
 * that opens the log of forward engineering.
 */
import type { ScriptLevel } from '../../config/registry/scriptKind.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { Choice, type ChoiceProps } from '../look/Choice.tsx';
import { openLog } from '../frame/errors/logFile.ts';

/**
 * `satisfies` makes the compiler demand a text for every `ScriptLevel`, so a new level can't be
 * forgotten here.
 */
export const levelTexts = {
  model: 'FE_LEVEL_SELECTOR_MODEL',
  container: 'FE_LEVEL_SELECTOR_CONTAINER',
  entity: 'FE_LEVEL_SELECTOR_ENTITY',
} as const satisfies Record<ScriptLevel, TextKey>;

/**
 * Renders nothing for an empty list or a single choice, so callers needn't check first.
 */
export const LabelledChoice = <Value extends string>(props: ChoiceProps<Value>) =>
  props.choices.length > 1 && (
    <label className="script-option">
      <span>{props.label}</span>
      <Choice {...props} />
    </label>
  );

export const OpenLogButton = () => {
  const dispatch = useWindowDispatch();

  return (
    <button type="button" className="button" onClick={() => dispatch(openLog('forwardEngineering'))}>
      {getText('MODAL_WINDOW___OPEN_LOG_FILE')}
    </button>
  );
};
