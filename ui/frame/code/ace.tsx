// Its languages and extensions look for it among the globals, so it must run before them. Where several modules import
// it themselves, the bundler doesn't keep that order.
import library, { type Ace } from 'ace-builds';
import 'ace-builds/src-noconflict/ext-searchbox.js';
import 'ace-builds/src-noconflict/mode-javascript.js';
import 'ace-builds/src-noconflict/mode-json.js';
import 'ace-builds/src-noconflict/mode-yaml.js';

interface Mode {
  $quotes: Readonly<Record<string, string>>;
}

// What is typed is what stands there. In pairs, a quote before another one would only step over that.
for (const name of ['text', 'javascript']) {
  const { Mode } = library.require(`ace/mode/${name}`) as { readonly Mode: { readonly prototype: Mode } };
  Mode.prototype.$quotes = {};
}

/**
 * A click gives a text the focus, and once more a moment later unless it has it. In a busy window a person is typing
 * into its search by then, and would go on in the text.
 */
library.Editor.prototype.isFocused = function isFocused(this: Ace.Editor) {
  return this.container.contains(document.activeElement);
};

export const ace = library;
