/*
 * Draws a button that shows just an icon, so its text serves as both tooltip and accessible name;
 * onPress is called without the click event.
 */
import { Icon, type IconName } from '../look/Icon.tsx';

interface ToolButtonProps {
  readonly icon: IconName;
  readonly text: string;
  readonly isDisabled?: boolean;
  readonly className?: string;
  readonly onPress: () => void;
}

export const ToolButton = ({ icon, text, isDisabled = false, className = 'tool', onPress }: ToolButtonProps) => (
  <button
    type="button"
    className={className}
    title={text}
    aria-label={text}
    disabled={isDisabled}
    onClick={() => onPress()}
  >
    <Icon name={icon} />
  </button>
);
