// The languages and extensions of the library look for it among the globals, so this module must run before them. Where
// several modules import them themselves, the bundler doesn't keep that order.
import library, { type Ace } from 'ace-builds';
import 'ace-builds/src-noconflict/ext-searchbox.js';
import 'ace-builds/src-noconflict/mode-javascript.js';
import 'ace-builds/src-noconflict/mode-json.js';
import 'ace-builds/src-noconflict/mode-yaml.js';
import { getText } from '../../../config/texts/getText.ts';

interface Mode {
  $quotes: Readonly<Record<string, string>>;
}

// Quotes aren't completed to pairs: a quote that is typed before another one would only move the cursor past that.
for (const name of ['text', 'javascript']) {
  const { Mode } = library.require(`ace/mode/${name}`) as { readonly Mode: { readonly prototype: Mode } };
  Mode.prototype.$quotes = {};
}

/**
 * The editor takes the focus at a click, and a moment later once more unless it has it. In a busy window a person is
 * typing into its search by then, and would go on in the text.
 */
library.Editor.prototype.isFocused = function isFocused(this: Ace.Editor) {
  return this.container.contains(document.activeElement);
};

/** Says what an editor is for, and how the keyboard leaves it where Tab indents. */
export const describeEditor = (editor: Ace.Editor, label: string, isEditable: boolean): void => {
  // With each move of the cursor, the editor names its input anew.
  editor.setOption('textInputAriaLabel', label);
  const input = editor.textInput.getElement();
  input.setAttribute('aria-label', label);
  if (isEditable) input.setAttribute('aria-description', getText('MODAL_WINDOW___CODE_KEYS'));
  else input.removeAttribute('aria-description');
};

export const ace = library;
