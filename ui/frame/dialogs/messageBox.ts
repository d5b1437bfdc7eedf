import { getText } from '../../../config/texts/getText.ts';
import type { Unattended } from '../../host/host.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { defineDialog, openDialog } from './dialogs.ts';

export interface MessageBoxRequest<Button extends string = string> {
  readonly type?: MessageType;
  readonly title: string;
  /** Line ends are kept. */
  readonly message?: string;
  /** A message with links or emphasis, in place of the plain one. Values in it go through `escapeHtml` first. */
  readonly html?: string;
  /** What the person can do about it, in a quieter voice. */
  readonly advice?: string;
  /** The buttons by name, the one that most people will want first: it stands out, and Enter presses it. */
  readonly buttons: Readonly<Record<Button, string | MessageButton>>;
  /** What the first button does can't be undone, so Enter presses the last one. */
  readonly isDestructive?: boolean;
  /** The text of a checkbox. The first button is disabled until it is ticked. */
  readonly consent?: string;
  /** The button that a command takes, since it can ask nobody. A question without one fails there. */
  readonly unattendedAnswer?: NoInfer<Button>;
  /** Details for a developer who is sent them: shown folded, and easy to copy. */
  readonly details?: string;
  /** Whether the question will be asked anew if it isn't answered. */
  readonly comesAgain?: boolean;
}

export type MessageType = 'info' | 'success' | 'warning' | 'error';

export interface MessageButton {
  readonly text: string;
  readonly isDisabled?: boolean;
  readonly tooltip?: string;
  /** Runs when the button is pressed, and leaves the box open. */
  readonly run?: Thunk<unknown>;
}

/** A notice becomes a line. An error ends the command, and so does a question that only a person can answer. */
const answerUnattended = (request: MessageBoxRequest, { warn }: Unattended): string | undefined => {
  const { type, title, message, html, buttons, unattendedAnswer } = request;
  const text = [title.replace(/:$/, ''), message ?? (html && toPlainText(html))].filter(Boolean).join(': ');
  const choices = Object.entries(buttons).filter(([, button]) => typeof button === 'string' || !button.run);
  if (unattendedAnswer === undefined && (type === 'error' || choices.length > 1)) throw new Error(text);

  const answer = unattendedAnswer ?? choices[0]?.[0];
  const button = answer === undefined || choices.length < 2 ? undefined : buttons[answer];
  // A question is printed with its answer: otherwise the reader would take it for one that waits.
  if (type !== 'success') warn(button ? `${text} (${typeof button === 'string' ? button : button.text})` : text);
  return answer;
};

const toPlainText = (html: string): string =>
  html
    .replace(/<br\s*\/?>|<\/(p|li|pre)>/g, '\n')
    .replace(/<[^<>]*>/g, '')
    .replace(/&#(\d+);/g, (_, code: string) => String.fromCharCode(Number(code)))
    .trim();

export const messageBox = defineDialog<MessageBoxRequest, string>('messageBox', { answerUnattended });

/**
 * Shows a message and waits for the name of the pressed button; for nothing when the box was closed without one.
 * A message that only tells something needs no buttons: it gets an "OK".
 *
 *     const choice = await dispatch(showMessageBox({ title, buttons: { save: 'Save', discard: 'Discard changes' } }));
 */
export const showMessageBox = <Button extends string = 'ok'>(
  request: Omit<MessageBoxRequest<Button>, 'buttons'> & Partial<Pick<MessageBoxRequest<Button>, 'buttons'>>,
): Thunk<Promise<Button | undefined>> =>
  function showMessageBoxAction(dispatch) {
    const buttons = { ok: getText('MODAL_WINDOW___OK') };
    return dispatch(openDialog(messageBox, { buttons, ...request }, request)) as Promise<Button | undefined>;
  };

/** Whether the person has this message in front of them already: what fails again needn't tell it again. */
export const isMessageShown = ({ dialogs }: WindowState, message: string): boolean =>
  dialogs.some(({ name, request }) => name === messageBox.name && (request as MessageBoxRequest).message === message);

/** The button of a message about a failure, where "OK" would be wrong. */
export const closeButton = { close: getText('MODAL_WINDOW___CLOSE') };

/** Tells what has gone wrong, and waits until that is read. */
export const showProblem = (title: string, message: string): Thunk<Promise<unknown>> =>
  showMessageBox({ type: 'error', title, message, buttons: closeButton });
