import { useEffect } from 'react';
import { isDialogOpen } from '../dialogs/dialogs.ts';
import { useWindowStore } from '../hooks.tsx';
import { isMac } from '../isMac.tsx';
import { getCommands, isCommandVisible, runCommand } from './commands.ts';
import type { CommandId } from './commandId.ts';
import { matchesShortcut } from './shortcuts.ts';
import { isTextCommand, isTextInput } from './textCommands.tsx';

/** The browser would save the page, print it, show a file in its place, or load it anew and lose what is open. */
const browserShortcuts = ['Ctrl+S', 'Ctrl+P', 'Ctrl+O', 'F5', 'Ctrl+F5', 'Shift+F5', 'Ctrl+R', 'Ctrl+Shift+R'];

/** Runs commands by their keys. Whoever handles a key nearer to the focus comes first. */
export const useShortcuts = (): void => {
  const store = useWindowStore();
  useEffect(() => {
    const pressKey = (event: KeyboardEvent) => {
      if (event.defaultPrevented || document.activeElement?.closest('[role=menu], [role=menubar]')) return;
      const matches = (shortcut: string) => matchesShortcut(event, shortcut, isMac);
      const state = store.getState();
      const [id] =
        [...getCommands()].find(
          ([name, { shortcut = '', otherShortcut = '' }]) =>
            (matches(shortcut) || matches(otherShortcut)) && isCommandVisible(state, name),
        ) ?? [];
      if (!id && !browserShortcuts.some(matches)) return;
      if (id && belongsToInput(event, id)) return;

      event.preventDefault();
      if (id && !isDialogOpen(state)) runCommand(store, id);
    };
    addEventListener('keydown', pressKey);
    return () => removeEventListener('keydown', pressKey);
  }, [store]);
};

/** "Delete" pressed in an input is about its value, never about the selected object. */
const belongsToInput = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent, id: CommandId): boolean => {
  const focused = document.activeElement;
  if (isTextInput(focused) && isTextCommand(id)) return true;
  return (
    focused?.closest('input, select, textarea, [contenteditable]') != null &&
    !(ctrlKey || metaKey || altKey || /^F\d+$/.test(key))
  );
};
