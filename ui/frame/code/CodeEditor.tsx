import type { Ace } from 'ace-builds';
import { ace, describeEditor } from './ace.tsx';
import 'ace-builds/src-noconflict/ext-language_tools.js';
import { useEffect, useLayoutEffect, useRef } from 'react';
import type { CodeMode } from '../textEditor/textEditor.ts';
import { sqlMode } from './sqlMode.tsx';
import './code.css';

const { Autocomplete } = ace.require('ace/autocomplete') as {
  readonly Autocomplete: {
    readonly for: (editor: Ace.Editor) => Completer;
    readonly startCommand: Ace.Command;
  };
};

interface Completer {
  autoSelect: boolean;
  parentNode: Element | null;
  readonly showPopup: (editor: Ace.Editor) => void;
}

interface CodeEditorProps {
  readonly mode: CodeMode;
  /** The text at the beginning. Afterwards the editor has its own, and reports every edit. */
  readonly text: string;
  readonly label: string;
  readonly isReadOnly: boolean;
  /** The words to offer, by their kind, in place of the language's own. */
  readonly words?: ReadonlyMap<string, readonly string[]> | undefined;
  readonly onChange: (text: string) => void;
}

/** An editor for code. It is large, so it is loaded when it is needed: `lazy(() => import('./CodeEditor.tsx'))`. */
const CodeEditor = ({ mode, text, label, isReadOnly, words, onChange }: CodeEditorProps) => {
  const place = useRef<HTMLDivElement>(null);
  const initialText = useRef(text);
  const report = useRef(onChange);
  const offered = useRef(words);
  useEffect(() => {
    report.current = onChange;
  });

  // Created before the window is drawn: the editor replaces an input in which somebody types, and a key between the two
  // would be lost.
  useLayoutEffect(() => {
    if (!place.current) return undefined;
    const editor = ace.edit(place.current, {
      mode: mode === 'sql' ? sqlMode : `ace/mode/${mode}`,
      value: initialText.current,
      readOnly: isReadOnly,
      showPrintMargin: false,
      useWorker: false,
      enableBasicAutocompletion: true,
      enableLiveAutocompletion: true,
    });
    offerWords(editor, offered.current);
    describeEditor(editor, label, !isReadOnly);
    // Tab indents, so the way to the buttons leads through Escape. The dialog around gets that key, too: it closes, or
    // asks.
    editor.commands.addCommand({ name: 'leave', bindKey: 'Esc', exec: () => editor.blur(), passEvent: true });
    editor.on('change', () => {
      initialText.current = editor.getValue();
      report.current(editor.getValue());
    });
    if (!isReadOnly) editor.navigateFileEnd();
    editor.focus();
    return () => editor.destroy();
  }, [mode, isReadOnly, label]);

  return <div ref={place} className="code-view code-editor" />;
};

/** Enter and Tab belong to the text until a person has gone into the list of words. */
const offerWords = (editor: Ace.Editor, words: CodeEditorProps['words']): void => {
  const completer = Autocomplete.for(editor);
  completer.autoSelect = false;
  // All that lies outside an open dialog is behind it.
  completer.parentNode = editor.container.closest('dialog');
  editor.commands.addCommand({ ...Autocomplete.startCommand, exec: () => completer.showPopup(editor) });
  if (!words) return;
  const offer: Ace.Completer = {
    getCompletions: (_editor, _session, _place, _prefix, answer) => answer(null, choices),
    insertMatch,
  };
  const choices = [...words].flatMap(([meta, names]) => names.map((value) => ({ value, meta, completer: offer })));
  editor.completers = [offer];
};

/** In place of what stands before the cursor now: the list may lag behind a fast typist. */
const insertMatch = (editor: Ace.Editor, { value = '' }: Ace.Completion): void => {
  const { row, column } = editor.getCursorPosition();
  const [begun = ''] = /[\w$]*$/.exec(editor.session.getLine(row).slice(0, column)) ?? [];
  editor.session.replace(new ace.Range(row, column - begun.length, row, column), value);
};

export default CodeEditor;
