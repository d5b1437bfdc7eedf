import ace, { type Ace } from 'ace-builds';
import 'ace-builds/src-noconflict/ext-searchbox.js';
import 'ace-builds/src-noconflict/mode-javascript.js';
import 'ace-builds/src-noconflict/mode-json.js';
import 'ace-builds/src-noconflict/mode-yaml.js';
import { useEffect, useRef } from 'react';
import './code.css';
import { sqlMode } from './sqlMode.tsx';

export interface CodeViewProps {
  /** What is shown. Each is scrolled to where it was left. */
  readonly id: string;
  readonly text: string;
  /** A language, or the extension of its files. An unknown one is plain text. */
  readonly mode: string;
  readonly label: string;
}

const modes = new Map<string, string | Ace.SyntaxMode>([
  ...['json', 'avsc'].map((name) => [name, 'ace/mode/json'] as const),
  ...['yaml', 'yml'].map((name) => [name, 'ace/mode/yaml'] as const),
  ...['javascript', 'js', 'ts'].map((name) => [name, 'ace/mode/javascript'] as const),
  ...['pgsql', 'sql', 'n1ql', 'cql', 'hql'].map((name) => [name, sqlMode] as const),
]);

const scrollPositions = new Map<string, number>();

/** Code to read, of any length. It is large, so whoever needs it loads it then: `lazy(() => import('./CodeView.tsx'))`. */
const CodeView = ({ id, text, mode, label }: CodeViewProps) => {
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<Ace.Editor>(undefined);

  useEffect(() => {
    if (!place.current) return undefined;
    const created = ace.edit(place.current, {
      readOnly: true,
      showPrintMargin: false,
      highlightActiveLine: false,
      highlightGutterLine: false,
      displayIndentGuides: false,
      useWorker: false,
    });
    // Nothing can be indented here: Tab leads on, as everywhere.
    created.commands.removeCommands({ indent: 'indent', outdent: 'outdent' } as never);
    // The last lines come out from under the tabs of the pages.
    created.renderer.setScrollMargin(8, 56, 0, 0);
    editor.current = created;
    return () => created.destroy();
  }, []);

  useEffect(() => editor.current?.textInput.getElement().setAttribute('aria-label', label), [label]);
  useEffect(() => editor.current?.session.setMode(modes.get(mode) ?? 'ace/mode/text'), [mode]);
  useEffect(() => {
    const session = editor.current?.session;
    const remember = (top: number) => scrollPositions.set(id, top);
    session?.setValue(text);
    session?.setScrollTop(scrollPositions.get(id) ?? -8);
    session?.on('changeScrollTop', remember);
    return () => session?.off('changeScrollTop', remember);
  }, [id, text]);

  return <div ref={place} className="code-view" />;
};

export default CodeView;
