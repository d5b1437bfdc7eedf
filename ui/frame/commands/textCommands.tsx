import { isMac } from '../isMac.tsx';
import type { CommandId } from './commandId.ts';
import type { ShownMenu } from './commands.ts';
import { readPastedNumber } from './pastedNumber.ts';

interface TextCommand {
  /** What the browser calls it. */
  readonly name: string;
  readonly key: string;
}

/** Commands that belong to the text a person is typing, while they type. */
const commandsOfText: Readonly<Partial<Record<CommandId, TextCommand>>> = {
  undo: { name: 'undo', key: 'z' },
  redo: { name: 'redo', key: 'y' },
  cut: { name: 'cut', key: 'x' },
  copy: { name: 'copy', key: 'c' },
  paste: { name: 'paste', key: 'v' },
  delete: { name: 'forwardDelete', key: 'Delete' },
  selectAll: { name: 'selectAll', key: 'a' },
};

export const isTextCommand = (id: string): id is CommandId => Object.hasOwn(commandsOfText, id);

const typedIn = new Set(['text', 'search', 'password', 'email', 'number', 'url', 'tel']);

export const isTextInput = (element: Element | null): boolean =>
  (element instanceof HTMLInputElement && typedIn.has(element.type)) ||
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLElement && element.isContentEditable);

export type TypedIn = HTMLInputElement | HTMLTextAreaElement;

/** A text that can be changed. That of a chosen value or a script can only be marked and copied. */
export const isTypedIn = (element: EventTarget | null): element is TypedIn =>
  element instanceof Element && isTextInput(element) && 'readOnly' in element && !element.readOnly;

/**
 * Does to the input that has the focus what the command's key does: some know the key themselves, the browser does the
 * rest. What it pastes comes from the clipboard, as if it were typed.
 */
export const runTextCommand = async (id: CommandId): Promise<void> => {
  const { name, key } = commandsOfText[id] ?? { name: '', key: '' };
  if (!pressKey(key)) return;
  if (id === 'paste') insertText(await navigator.clipboard.readText());
  else document.execCommand(name);
};

/** Returns whether the key is left to the browser, which does nothing by itself for a key that nobody pressed. */
const pressKey = (key: string): boolean => {
  const isLetter = key.length === 1;
  const press = new KeyboardEvent('keydown', {
    key,
    // Editors of code still look at this one.
    keyCode: isLetter ? key.toUpperCase().charCodeAt(0) : 46,
    ctrlKey: isLetter && !isMac,
    metaKey: isLetter && isMac,
    bubbles: true,
    cancelable: true,
  });
  return document.activeElement?.dispatchEvent(press) ?? false;
};

/** From a text that is no number, the browser would leave out letters and commas without a word: "12,5" became 125. */
export const insertText = (text: string): void => {
  const { activeElement } = document;
  const isNumber = activeElement instanceof HTMLInputElement && activeElement.type === 'number';
  const inserted = isNumber ? readPastedNumber(text) : text;
  if (inserted) document.execCommand('insertText', false, inserted);
};

/** A menu opened while the person types: what works on text can always run. */
export const enableTextCommands = (menu: ShownMenu): ShownMenu =>
  menu.map((group) => group.map((item) => (isTextCommand(item.id) ? { ...item, isEnabled: true } : item)));
