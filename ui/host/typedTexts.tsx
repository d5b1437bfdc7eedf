import { hidePassword } from '../../common/log/hidePassword.ts';
import type { TypedText } from './host.ts';

type TextInput = HTMLInputElement | HTMLTextAreaElement;

/** The inputs that a person has typed into, and whose texts nothing else may have yet. */
const typedIn = new Set<TextInput>();

/** An editor for code shows itself in many elements. What is typed arrives in a hidden one, which doesn't hold the text. */
type CodePlace = Element & { readonly env?: { readonly editor: CodeEditor } };

interface CodeEditor {
  getValue(): string;
  on(event: 'change', listener: () => void): void;
}

/** What browsers must not remember, such as passwords, is no text to keep; and nobody misses a search. */
const passing =
  '[type=password], [type=search], [type=checkbox], [type=radio], [autocomplete=off], [autocomplete^=new]';

const codeInput = '.ace_text-input';

const isTextInput = (target: unknown): target is TextInput =>
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) &&
  // The hidden element of an editor for code turns off what browsers would offer there. That isn't a secret.
  (target.matches(codeInput) || !target.matches(passing));

/** From then on, `readTypedTexts` knows what is being typed. */
export const watchTyping = (): void => {
  const remember = ({ target }: Event): void => {
    if (isTextInput(target) && !target.closest('.ace_editor')) typedIn.add(target);
  };
  addEventListener('input', remember, { capture: true });
  // What is pasted into code, cut from it or chosen from its list of words never arrives in its input.
  const watched = new WeakSet<TextInput>();
  const watchCode = ({ target }: Event): void => {
    // Code beside the model reports each letter to its feature.
    if (!isTextInput(target) || !target.matches(`dialog ${codeInput}`) || watched.has(target)) return;
    const { env } = target.closest('.ace_editor') as CodePlace;
    env?.editor.on('change', () => typedIn.add(target));
    watched.add(target);
  };
  addEventListener('focusin', watchCode, { capture: true });
  // A text is applied when the person leaves its input, or presses Enter. A dialog waits for its button.
  const forget = ({ target }: Event): void => {
    if (isTextInput(target) && !target.closest('dialog')) typedIn.delete(target);
  };
  addEventListener('blur', forget, { capture: true });
  addEventListener(
    'keydown',
    (event) => event.key === 'Enter' && event.target instanceof HTMLInputElement && forget(event),
    { capture: true },
  );
};

/** What a person has typed into a dialog that is still open, or into the input that has the focus. */
export const readTypedTexts = (): readonly TypedText[] => {
  for (const input of typedIn) if (!input.isConnected) typedIn.delete(input);
  return [...typedIn].flatMap((input) => {
    const { env } = (input.closest('.ace_editor') ?? input) as CodePlace;
    const text = env ? env.editor.getValue() : input.value;
    const isKept = text.trim() !== '' && !(input instanceof HTMLInputElement && holdsSecret(text));
    return isKept ? [{ place: describePlace(input), text }] : [];
  });
};

/** People put logins into addresses, too: "https://token@host/shop.git". */
const holdsSecret = (line: string): boolean => hidePassword(line) !== line || /:\/\/[^\s/]+@/.test(line);

/** As a person sees it: "orders, Technical name". */
const describePlace = (input: TextInput): string => {
  const heading = input.closest('dialog, aside')?.querySelector('h2')?.textContent;
  // That of an editor for code tells where its cursor is.
  const label = input.matches(codeInput) ? undefined : (input.ariaLabel ?? input.labels?.[0]?.textContent);
  return [...new Set([heading, label])].filter(Boolean).join(', ');
};
