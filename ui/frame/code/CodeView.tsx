import type { Ace } from 'ace-builds';
import { ace, describeEditor } from './ace.tsx';
import { useEffect, useImperativeHandle, useLayoutEffect, useRef, type Ref } from 'react';
import './code.css';
import { rewriteText } from './rewriteText.tsx';
import { sqlMode } from './sqlMode.tsx';
import { useTyping } from './useTyping.tsx';

export interface CodeViewProps {
  /** What is shown. Each is scrolled to where it was left. */
  readonly id: string;
  readonly text: string;
  /** A language, or the extension of its files. An unknown one is plain text. */
  readonly mode: string;
  readonly label: string;
  /** Makes it an editor. While a person types, their text stays, whatever `text` becomes. */
  readonly onEdit?: ((text: string) => void) | undefined;
  /** The person begins to type. Called as it was given with the text that they see: a newer one may have to wait. */
  readonly onBegin?: () => void;
  /** The person has typed, and turned to something else. */
  readonly onLeave?: () => void;
  /** The model has what was typed, and takes it back once the person has left. */
  readonly isOfModel?: boolean;
  /** Lines that are marked as wrong, counted from 1. */
  readonly wrongLines?: readonly number[];
  readonly ref?: Ref<CodeControl>;
}

export interface CodeControl {
  readonly goTo: (place: { readonly line: number; readonly column: number }) => void;
}

const modes = new Map<string, string | Ace.SyntaxMode>([
  ...['json', 'avsc'].map((name) => [name, 'ace/mode/json'] as const),
  ...['yaml', 'yml'].map((name) => [name, 'ace/mode/yaml'] as const),
  ...['javascript', 'js', 'ts'].map((name) => [name, 'ace/mode/javascript'] as const),
  ...['pgsql', 'sql', 'n1ql', 'cql', 'hql'].map((name) => [name, sqlMode] as const),
]);

const scrollPositions = new Map<string, number>();

/** Code of any length. It is large, so it is loaded when it is needed: `lazy(() => import('./CodeView.tsx'))`. */
const CodeView = ({ id, text, mode, label, isOfModel, onBegin, wrongLines, ref, ...listeners }: CodeViewProps) => {
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<Ace.Editor>(undefined);

  // It is created, and gets its text, before the window is drawn: a key between the two would meet another text than the
  // one that its edit is taken for.
  useLayoutEffect(() => {
    if (!place.current) return undefined;
    const created = ace.edit(place.current, {
      readOnly: true,
      showPrintMargin: false,
      highlightActiveLine: false,
      highlightGutterLine: false,
      displayIndentGuides: false,
      useWorker: false,
    });
    // Where nothing can be indented, Tab leads on as everywhere. Elsewhere it does after Escape.
    created.commands.addCommand({ name: 'leave', bindKey: 'Esc', exec: () => created.blur() });
    const { renderer } = created;
    renderer.setScrollMargin(8, 8, 0, 0);
    // A message about what is being typed takes room below it.
    renderer.on('resize', () => created.isFocused() && renderer.scrollCursorIntoView());
    editor.current = created;
    return () => created.destroy();
  }, []);

  const beginInShown = useRef(onBegin);
  const { isTyping, isPressed, silently } = useTyping(editor, {
    ...listeners,
    onBegin: () => beginInShown.current?.(),
  });
  useImperativeHandle(ref, () => ({
    goTo: ({ line, column }) => {
      editor.current?.gotoLine(line, column - 1, false);
      editor.current?.focus();
    },
  }));

  const isEditable = listeners.onEdit !== undefined;
  useEffect(() => {
    if (editor.current) describeEditor(editor.current, label, isEditable);
  }, [label, isEditable]);
  useEffect(() => editor.current?.session.setMode(modes.get(mode) ?? 'ace/mode/text'), [mode]);
  // A press in a text that changes under it would mark all in between.
  const isInUse = isTyping || isPressed;
  useLayoutEffect(() => {
    const shown = editor.current;
    if (!shown) return undefined;
    const { session } = shown;
    const remember = (top: number) => scrollPositions.set(id, top);
    if (!isInUse) {
      if (session.getValue() !== text) silently(() => rewriteText(shown, text));
      else if (isOfModel) session.getUndoManager().reset();
      session.setScrollTop(scrollPositions.get(id) ?? -8);
    }
    session.on('changeScrollTop', remember);
    return () => session.off('changeScrollTop', remember);
  }, [id, text, isInUse, isOfModel, silently]);
  useLayoutEffect(() => {
    if (!isInUse) beginInShown.current = onBegin;
  }, [onBegin, isInUse]);
  useEffect(() => {
    const session = editor.current?.session;
    for (const line of wrongLines ?? []) session?.addGutterDecoration(line - 1, 'wrong-line');
    return () => wrongLines?.forEach((line) => session?.removeGutterDecoration(line - 1, 'wrong-line'));
  }, [wrongLines]);

  return <div ref={place} className="code-view" />;
};

export default CodeView;
