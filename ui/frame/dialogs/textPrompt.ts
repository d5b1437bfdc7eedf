import type { Thunk } from '../../store/store.ts';
import { defineDialog, openDialog } from './dialogs.ts';

export interface TextPromptRequest {
  readonly title: string;
  /** Why the text is asked for, in lines. */
  readonly reason?: string | undefined;
  readonly label: string;
  /** The text on the button: "Create". */
  readonly action: string;
  readonly value?: string;
  readonly isSecret?: boolean;
  /** Enter begins another line; together with Control, it is done. */
  readonly hasLines?: boolean;
  /** What is wrong with the text, while it can't be taken. */
  readonly check?: (text: string) => string | undefined;
}

export const textPrompt = defineDialog<TextPromptRequest, string>('textPrompt');

/** Asks for a text, which is never empty; nothing comes back when the person cancels. */
export const askForText = (request: TextPromptRequest): Thunk<Promise<string | undefined>> =>
  function askForTextAction(dispatch) {
    return dispatch(openDialog(textPrompt, request));
  };
