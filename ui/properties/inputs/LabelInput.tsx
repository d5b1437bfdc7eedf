/*
 * Shows a property's value as text that cannot be edited, or the target's text for an unset value
 * when the value's own text is empty.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { toText } from '../typedValues.ts';

/** A value that is only read here. */
export const LabelInput = ({ value, inputId, tooltip }: InputProps) => {
  const { target } = usePane().selection;
  const text = toText(value) || getTargetText(target, 'PROPERTIES_PANE___NOT_SET_ERROR');
  return (
    <output id={inputId} className="name" title={tooltip}>
      {text}
    </output>
  );
};
