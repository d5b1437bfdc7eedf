import { Icon, type IconName } from './Icon.tsx';

interface ToolButtonProps {
  readonly icon: IconName;
  readonly text: string;
  /** The text with what only its tooltip says: a shortcut. */
  readonly title?: string;
  /** Whether it is on, for a button that switches something. */
  readonly isPressed?: boolean | undefined;
  readonly isDisabled?: boolean;
  /** It goes on by one each time: a double click means two. */
  readonly isStep?: boolean | undefined;
  readonly className?: string;
  readonly onPress: () => void;
}

/** A small button with an icon alone: its text is in the tooltip, and for assistive tools. */
export const ToolButton = ({
  icon,
  text,
  title = text,
  isPressed,
  isDisabled = false,
  isStep,
  className = 'tool',
  onPress,
}: ToolButtonProps) => (
  <button
    type="button"
    className={className}
    title={title}
    aria-label={text}
    aria-pressed={isPressed}
    disabled={isDisabled}
    data-step={isStep}
    onClick={() => onPress()}
  >
    <Icon name={icon} />
  </button>
);
