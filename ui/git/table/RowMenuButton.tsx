/*
 * Draws the button that opens the menu of a table row, and leaves it to the owner whether that
 * menu is open.
 */
import { getText } from '../../../config/texts/getText.ts';
import type { Rectangle } from '../../../model/layout.ts';
import { toRectangle } from '../../frame/menus/Menu.tsx';
import { Icon } from '../../look/Icon.tsx';

interface RowMenuButtonProps {
  readonly isOpen: boolean;
  /**
   * Gets the place of the button as measured at the press; scrolling afterwards doesn't change it.
   */
  readonly onPress: (anchor: Rectangle) => void;
}

/** For the pointer. The keyboard has a key of its own for the menu. */
export const RowMenuButton = ({ isOpen, onPress }: RowMenuButtonProps) => (
  <button
    type="button"
    className="tool"
    tabIndex={-1}
    aria-label={getText('GIT_CONTEXT_TABLE___ROW_MENU')}
    title={getText('GIT_CONTEXT_TABLE___ROW_MENU')}
    aria-haspopup="menu"
    aria-expanded={isOpen}
    onClick={({ currentTarget }) => onPress(toRectangle(currentTarget.getBoundingClientRect()))}
  >
    <Icon name="ellipsis" />
  </button>
);
