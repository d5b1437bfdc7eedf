import { getTargetText } from '../../config/texts/getText.ts';
import { ToolButton } from '../look/ToolButton.tsx';
import type { Direction } from './editProperty.ts';
import { usePane } from './paneContext.tsx';

interface MoveButtonsProps {
  readonly index: number;
  readonly count: number;
  readonly isDisabled?: boolean;
  readonly onMove: (direction: Direction) => void;
}

/** Move an entry of a list by one place. Another entry is under the pointer then, so a double click isn't two steps. */
export const MoveButtons = ({ index, count, isDisabled = false, onMove }: MoveButtonsProps) => {
  const { target } = usePane().selection;
  return (
    <>
      <ToolButton
        icon="chevronUp"
        text={getTargetText(target, 'PROPERTIES_PANE___MOVE_UP_TOOLTIP')}
        isDisabled={isDisabled || index === 0}
        onPress={() => onMove('up')}
      />
      <ToolButton
        icon="chevronDown"
        text={getTargetText(target, 'PROPERTIES_PANE___MOVE_DOWN_TOOLTIP')}
        isDisabled={isDisabled || index === count - 1}
        onPress={() => onMove('down')}
      />
    </>
  );
};
