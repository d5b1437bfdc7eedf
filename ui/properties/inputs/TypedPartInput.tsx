/*
 * A text input for a key part, labelled and hinted with the target's text for a custom value.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import { switchOff } from '../../look/switchedOff.ts';
import { usePane } from '../paneContext.tsx';
import { useDraft } from '../useDraft.tsx';

interface TypedPartInputProps {
  readonly place: string;
  readonly stored: string;
  readonly isDisabled: boolean;
  readonly onCommit: (text: string) => void;
}

/** A part of a key that no field stands for, such as an expression. */
export const TypedPartInput = ({ place, stored, isDisabled, onCommit }: TypedPartInputProps) => {
  const text = getTargetText(usePane().selection.target, 'MODAL_WINDOW___CUSTOM_VALUE');
  // The text is trimmed before it is passed on, so one of blanks only arrives empty, which
  // KeyPartRow takes as removing the part.
  const { inputProps } = useDraft({ place, stored, onCommit: (typed) => onCommit(typed.trim()) });
  return <input className="input" aria-label={text} placeholder={text} {...switchOff(isDisabled)} {...inputProps} />;
};
