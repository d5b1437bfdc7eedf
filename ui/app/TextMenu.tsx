import { useEffect, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { getText } from '../../config/texts/getText.ts';
import type { Rectangle } from '../../model/layout.ts';
import { isTextCommand, isTextInput, runTextCommand } from '../frame/commands/textCommands.tsx';
import { Menu } from '../frame/menus/Menu.tsx';
import { useDismissal } from '../frame/menus/useDismissal.tsx';

interface OpenTextMenu {
  readonly anchor: Rectangle;
  /** The element with the text. */
  readonly origin: HTMLElement;
  readonly hasSelection: boolean;
  readonly isEditable: boolean;
}

/** Cut, copy and paste for a text that was clicked with the other button. The browser's own menu never shows. */
export const TextMenu = () => {
  const [open, setOpen] = useState<OpenTextMenu>();
  useEffect(() => {
    const show = (event: MouseEvent) => {
      if (!event.defaultPrevented) setOpen(findText(event));
      event.preventDefault();
    };
    addEventListener('contextmenu', show);
    return () => removeEventListener('contextmenu', show);
  }, []);

  // Nothing outside of an open dialog can be pressed.
  const place = open?.origin.closest('dialog') ?? document.body;
  return open && createPortal(<ShownTextMenu open={open} onClose={() => setOpen(undefined)} />, place);
};

const findText = ({ target, clientX: x, clientY: y }: MouseEvent): OpenTextMenu | undefined => {
  if (!(target instanceof HTMLElement)) return undefined;
  const focused = document.activeElement as HTMLInputElement;
  // An editor of code has its input beside what it shows.
  const isInput = isTextInput(focused) && (focused.closest('.ace_editor') ?? focused).contains(target);
  const hasSelection = isInput
    ? focused.selectionStart !== focused.selectionEnd || focused.selectionStart == null
    : String(getSelection()) !== '';
  if (!isInput && !hasSelection) return undefined;

  const anchor = { x, y, width: 0, height: 0 };
  return { anchor, origin: isInput ? focused : target, hasSelection, isEditable: isInput && !focused.readOnly };
};

const ShownTextMenu = ({ open, onClose }: { readonly open: OpenTextMenu; readonly onClose: () => void }) => {
  const { anchor, origin, hasSelection, isEditable } = open;
  const close = () => {
    origin.focus({ preventScroll: true });
    onClose();
  };
  useDismissal(true, close);
  const entries = [
    {
      id: 'cut',
      text: getText('MAIN_MENU___CUT'),
      shortcut: 'Ctrl+X',
      isEnabled: isEditable && hasSelection,
    },
    { id: 'copy', text: getText('MAIN_MENU___COPY'), shortcut: 'Ctrl+C', isEnabled: hasSelection },
    { id: 'paste', text: getText('MAIN_MENU___PASTE'), shortcut: 'Ctrl+V', isEnabled: isEditable },
    {
      id: 'selectAll',
      text: getText('MAIN_MENU___SELECT_ALL'),
      shortcut: 'Ctrl+A',
      isEnabled: isTextInput(origin) && !origin.matches(':disabled'),
    },
  ];

  return (
    <>
      <UnnoticedLeaving origin={origin} />
      <Menu
        label={getText('MAIN_MENU___EDIT')}
        groups={[entries]}
        anchor={anchor}
        onRun={({ id }) => {
          close();
          if (isTextCommand(id)) void runTextCommand(id);
        }}
        onClose={close}
      />
    </>
  );
};

/**
 * Hides from an input that it loses the focus. It would hand over its text and might vanish, while the menu only
 * borrows the focus.
 */
const UnnoticedLeaving = ({ origin }: { readonly origin: HTMLElement }) => {
  useLayoutEffect(() => {
    const hide = (event: FocusEvent) => {
      if (event.relatedTarget instanceof Element && event.relatedTarget.closest('[role=menu]')) event.stopPropagation();
    };
    origin.addEventListener('focusout', hide);
    return () => origin.removeEventListener('focusout', hide);
  }, [origin]);
  return null;
};
