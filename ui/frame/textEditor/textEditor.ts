import { applyEdits, format, parse, type ParseError } from 'jsonc-parser';
import { defineDialog } from '../dialogs/dialogs.ts';

export type CodeMode = 'json' | 'yaml' | 'javascript' | 'sql';

export interface TextEditorRequest {
  readonly title: string;
  readonly text: string;
  /** The text as it is typed so far, where the editor opens while a person types. */
  readonly draft?: string;
  /** The language of the text, which gets an editor for it. Plain words when left out. */
  readonly mode?: CodeMode | undefined;
  /** Shows beside the text how it will look. */
  readonly isMarkdown?: boolean | undefined;
  readonly isReadOnly?: boolean | undefined;
  /** Whether only JSON can be taken over. */
  readonly shouldBeJson?: boolean | undefined;
  /** Offers to begin with the present date and time, as people sign their comments. */
  readonly hasTimestamp?: boolean | undefined;
}

/** Edits a text that is too long for a line. Nothing comes back when it is left as it was. */
export const textEditor = defineDialog<TextEditorRequest, string>('propertyText');

/** The text with the moment in front of it, and where to go on writing. */
export const addTimestamp = (text: string, now: Date): { readonly text: string; readonly caret: number } => {
  const stamp = `${now.toString()}: `;
  return { text: text ? `${stamp}\r\n${text}` : stamp, caret: stamp.length };
};

/** The line at which a text stops being JSON. None when it is JSON, or empty. */
export const findJsonError = (text: string): number | undefined => {
  const errors: ParseError[] = [];
  if (text.trim() !== '') parse(text, errors, { disallowComments: true });
  const [first] = errors;
  return first && text.slice(0, first.offset).split('\n').length;
};

export const indentJson = (text: string): string =>
  applyEdits(text, format(text, undefined, { tabSize: 2, insertSpaces: true }));
