import { useEffect } from 'react';
import { afterTyping } from '../../host/typing.tsx';
import { isDialogOpen } from '../dialogs/dialogs.ts';
import { useWindowStore } from '../hooks.tsx';
import { isMac } from '../isMac.tsx';
import { getCommands, isCommandVisible, runCommand } from './commands.ts';
import type { CommandId } from './commandId.ts';
import { matchesShortcut } from './shortcuts.ts';
import { isTextCommand, isTextInput } from './textCommands.tsx';

/** Keys at which the browser would show through. Some would leave the page, and lose what is open. */
const browserShortcuts = [
  ...'F1 F3 F5 F7 F12 Ctrl+F5 Ctrl+Shift+F5 Ctrl++ Ctrl+- Shift+F5 Shift+F3 Shift+Escape Ctrl+Shift+Delete'.split(' '),
  ...[...'DFGHJNOPRSTU'].map((letter) => `Ctrl+${letter}`),
  ...[...'ABCDGIJMNOPRT'].map((letter) => `Ctrl+Shift+${letter}`),
  // On a Mac these move the caret.
  ...(isMac ? [] : ['Alt+ArrowLeft', 'Alt+ArrowRight', 'Alt+Home']),
];

/** Runs commands by their keys. Whoever handles a key nearer to the focus comes first. */
export const useShortcuts = (): void => {
  const store = useWindowStore();
  useEffect(() => {
    const pressKey = (event: KeyboardEvent) => {
      if (event.defaultPrevented) return;
      const matches = (shortcut: string) => matchesShortcut(event, shortcut, isMac);
      // Some keyboards have keys of their own for it: "BrowserRefresh", "BrowserHome".
      if (browserShortcuts.some(matches) || event.key?.startsWith('Browser')) event.preventDefault();
      if (document.activeElement?.closest('[role=menu], [role=menubar]')) return;
      const state = store.getState();
      const [id] =
        [...getCommands()].find(
          ([name, { shortcut = '', otherShortcut = '' }]) =>
            (matches(shortcut) || matches(otherShortcut)) && isCommandVisible(state, name),
        ) ?? [];
      if (!id || belongsToInput(event, id)) return;

      event.preventDefault();
      if (!isDialogOpen(state)) afterTyping(() => runCommand(store, id));
    };
    addEventListener('keydown', pressKey);
    return () => removeEventListener('keydown', pressKey);
  }, [store]);
};

/** "Delete" pressed in an input is about its value, never about the selected object. */
const belongsToInput = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent, id: CommandId): boolean => {
  const focused = document.activeElement;
  if (isTextInput(focused) && isTextCommand(id)) return true;
  // No list and no checkbox has a use for it.
  if (key === 'Insert' && !isTextInput(focused)) return false;
  return (
    focused?.closest('input, select, textarea, [contenteditable]') != null &&
    !(ctrlKey || metaKey || altKey || /^F\d+$/.test(key))
  );
};
