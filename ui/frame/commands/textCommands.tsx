import type { CommandId } from './commandId.ts';
import type { ShownMenu } from './commands.ts';
import { readPastedNumber } from './pastedNumber.ts';

/** Commands that belong to the text a person is typing, while they type. The browser knows how. */
const commandsOfText: Readonly<Partial<Record<CommandId, string>>> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  delete: 'delete',
  selectAll: 'selectAll',
};

export const isTextCommand = (id: string): id is CommandId => Object.hasOwn(commandsOfText, id);

const typedIn = new Set(['text', 'search', 'password', 'email', 'number', 'url', 'tel']);

export const isTextInput = (element: Element | null): boolean =>
  (element instanceof HTMLInputElement && typedIn.has(element.type)) ||
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLElement && element.isContentEditable);

/** Works on the input that has the focus. What it pastes comes from the clipboard, as if it were typed. */
export const runTextCommand = async (id: CommandId): Promise<void> => {
  if (id !== 'paste') return void document.execCommand(commandsOfText[id] ?? '');
  insertText(await navigator.clipboard.readText());
};

/** Of what isn't a number, the browser would leave out letters and commas without a word: "12,5" became 125. */
export const insertText = (text: string): void => {
  const { activeElement } = document;
  const isNumber = activeElement instanceof HTMLInputElement && activeElement.type === 'number';
  const inserted = isNumber ? readPastedNumber(text) : text;
  if (inserted) document.execCommand('insertText', false, inserted);
};

/** A menu opened while the person types: what works on text can always run. */
export const enableTextCommands = (menu: ShownMenu): ShownMenu =>
  menu.map((group) => group.map((item) => (isTextCommand(item.id) ? { ...item, isEnabled: true } : item)));
