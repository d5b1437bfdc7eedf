import { useEffect } from 'react';
import { afterTyping } from '../../host/typing.tsx';
import { isDialogOpen } from '../dialogs/dialogs.ts';
import { useWindowStore } from '../hooks.tsx';
import { isMac } from '../isMac.tsx';
import { enterDiagramFromTab } from '../panes/paneFocus.tsx';
import { findCommand, getCommands, isCommandEnabled, isCommandVisible, runCommand } from './commands.ts';
import type { CommandId } from './commandId.ts';
import { isSelectionNear } from './selectionInSight.ts';
import { matchesShortcut } from './shortcuts.ts';
import { isTextCommand, isTextInput, isTypedIn } from './textCommands.tsx';
import { isMeantForText, readHistoryKey } from './typedHistory.tsx';

/** Keys to which the browser itself would react. Some would leave the page, and lose what is open. */
const browserShortcuts = [
  ...'F1 F3 F5 F7 F12 Ctrl+F4 Ctrl+F5 Ctrl+Shift+F5 Shift+F5 Shift+F3 Shift+Escape Ctrl+Shift+Delete'.split(' '),
  ...[...'DFGHJNOPRSTUW'].map((letter) => `Ctrl+${letter}`),
  ...[...'ABCDGIJMNOPRTW'].map((letter) => `Ctrl+Shift+${letter}`),
  // On a Mac these move the caret.
  ...(isMac ? [] : ['Alt+ArrowLeft', 'Alt+ArrowRight', 'Alt+Home']),
];

/** Runs commands by their keys, unless something nearer to the focus has handled the key. */
export const useShortcuts = (): void => {
  const store = useWindowStore();
  useEffect(() => {
    const pressKey = (event: KeyboardEvent) => {
      if (event.defaultPrevented) return;
      const matches = (shortcut: string) => matchesShortcut(event, shortcut, isMac);
      // Some keyboards have keys of their own for it: "BrowserRefresh", "BrowserHome".
      if (browserShortcuts.some(matches) || event.key?.startsWith('Browser')) event.preventDefault();
      const step = readHistoryKey(event);
      const isOfText = step && isTypedIn(event.target) && isMeantForText(step, event.target);
      if (step && !isOfText) event.preventDefault();
      const state = store.getState();
      const [id] =
        [...getCommands()].find(
          ([name, { shortcut = '', otherShortcut = '' }]) =>
            (matches(shortcut) || matches(otherShortcut)) && isCommandVisible(state, name),
        ) ?? [];
      // With the focus on a diagram's tab, "Paste" means the diagram, and the focus goes there.
      if (id === 'paste') enterDiagramFromTab();
      if (!id || isOfText || !isMeant(event, id)) return;
      if (state.selection.isLeftEmpty && (id === 'delete' || id === 'cut')) return;
      if (findCommand(id)?.isOfPage && !(isPageNear(event) && isCommandEnabled(state, id))) return;

      event.preventDefault();
      // A key that is held presses any other once, however long: Delete would take the next ones too.
      if (event.repeat && !findCommand(id)?.isStep) return;
      if (!isDialogOpen(state)) afterTyping(() => runCommand(store, id));
    };
    addEventListener('keydown', pressKey);
    return () => removeEventListener('keydown', pressKey);
  }, [store]);
};

/** The object browser goes with the diagram. After a press where nothing takes the focus, a person looks at the page. */
const isPageNear = ({ target }: KeyboardEvent): boolean =>
  target === document.body || isSelectionNear() || (target instanceof Element && target.closest('.centre') !== null);

/** A key is first of all for what has the focus. */
const isMeant = ({ target, key, ctrlKey, metaKey, altKey }: KeyboardEvent, id: CommandId): boolean => {
  const focused = target instanceof Element ? target : null;
  const isTaken = focused?.closest('input, select, textarea, [contenteditable], [role^=menu]') != null;
  if (findCommand(id)?.isOfSelection) return !isTaken && isSelectionNear();
  if (id !== 'undo' && id !== 'redo' && isTextCommand(id) && isTextInput(focused)) return false;
  // Lists and checkboxes don't use this key.
  if (key === 'Insert' && !isTextInput(focused)) return true;
  return !isTaken || ctrlKey || metaKey || altKey || /^F\d+$/.test(key);
};
