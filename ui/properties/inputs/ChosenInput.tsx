import type { KeyboardEvent, MouseEvent } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { switchOff } from '../../look/switchedOff.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { usePane, type InputProps } from '../paneContext.tsx';

interface ChosenInputProps extends Pick<InputProps, 'descriptor' | 'inputId' | 'isDisabled' | 'tooltip'> {
  readonly text: string;
  /** The text with more about it. */
  readonly title?: string;
  readonly isChosen?: boolean;
  readonly canChoose?: boolean;
  readonly onChoose: () => unknown;
  readonly onRemove: () => unknown;
}

/** What is chosen in a window of its own. That opens wherever a person clicks, since nothing can be typed. */
export const ChosenInput = ({
  descriptor: { fieldName = '' },
  inputId,
  isDisabled,
  tooltip,
  text,
  title = text,
  isChosen = text !== '',
  canChoose = true,
  onChoose,
  onRemove,
}: ChosenInputProps) => {
  const { target } = usePane().selection;
  const canOpen = canChoose && !isDisabled;
  // A person who has marked the text wants to copy it. A click on the label is none on the input.
  const release = ({ button, currentTarget: { selectionStart, selectionEnd } }: MouseEvent<HTMLInputElement>) => {
    if (canOpen && button === 0 && selectionStart === selectionEnd) onChoose();
  };
  const pressKey = (event: KeyboardEvent) => {
    if (!canOpen || event.key !== 'Enter') return;
    event.preventDefault();
    onChoose();
  };

  return (
    <span className="values">
      <input
        id={inputId}
        className="input"
        title={title || tooltip}
        value={text}
        {...switchOff(isDisabled)}
        readOnly
        onMouseUp={release}
        onKeyDown={pressKey}
      />
      {isChosen && (
        <ToolButton
          icon="x"
          text={`${getTargetText(target, 'TOOLTIPS___DELETE')} ${fieldName.toLowerCase()}`}
          isDisabled={isDisabled}
          onPress={() => void onRemove()}
        />
      )}
      <ToolButton
        icon="ellipsis"
        text={`${getTargetText(target, 'MODAL_WINDOW___CHOOSE')} ${fieldName.toLowerCase()}`}
        isDisabled={!canOpen}
        onPress={() => void onChoose()}
      />
    </span>
  );
};
