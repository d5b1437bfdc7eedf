/*
 * Remembers the last focused element outside all menus, so that an entry can work on it although
 * the menu has had the focus since.
 */
import { useRef } from 'react';
import type { ShownItem } from '../commands/commands.ts';
import { isTextCommand, isTextInput, runTextCommand } from '../commands/textCommands.tsx';
import { useWindowDispatch } from '../hooks.tsx';

/** Gives the focus back to where it was before a menu took it, and runs the chosen entry there. */
export const useMenuRunner = () => {
  const dispatch = useWindowDispatch();
  const origin = useRef(findFocusOutside());
  const rememberFocus = () => {
    // With the focus already in a menu, the earlier origin is kept.
    origin.current = findFocusOutside() ?? origin.current;
  };
  const restoreFocus = () => {
    origin.current?.focus({ preventScroll: true });
  };
  const run = ({ id, run: operation }: ShownItem) => {
    // This has to come first: the next line asks which element is active, and text commands are
    // only for a text input.
    restoreFocus();
    if (isTextCommand(id) && isTextInput(document.activeElement)) void runTextCommand(id);
    else if (operation) dispatch(operation);
  };
  return { rememberFocus, restoreFocus, run };
};

const findFocusOutside = (): HTMLElement | undefined => {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && !focused.closest('[role=menu], [role=menubar]') ? focused : undefined;
};
