import type { Ace } from 'ace-builds';
import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type RefObject } from 'react';

interface Listeners {
  readonly onBegin?: (() => void) | undefined;
  readonly onEdit?: ((text: string) => void) | undefined;
  readonly onLeave?: (() => void) | undefined;
}

/** In milliseconds. Half a word is no edit yet. */
const pause = 400;

/** Tells of what a person types into an editor: after each pause, and at once when they leave it. */
export const useTyping = (editor: RefObject<Ace.Editor | undefined>, { onBegin, onEdit, onLeave }: Listeners) => {
  const [isTyping, setTyping] = useState(false);
  const [isPressed, setPressed] = useState(false);
  const isSilent = useRef(false);
  const begin = useEffectEvent(() => {
    if (!isTyping) onBegin?.();
    setTyping(true);
  });
  const report = useEffectEvent((text: string) => onEdit?.(text));
  const reportLeaving = useEffectEvent(() => onLeave?.());
  const isEditable = onEdit !== undefined;

  // Documents are often pasted as one line. Its end would be all that is in view.
  useLayoutEffect(() => editor.current?.setOption('wrap', isEditable), [editor, isEditable]);
  useEffect(() => {
    const shown = editor.current;
    shown?.setOptions({ readOnly: !isEditable, highlightGutterLine: false });
    if (!shown || !isEditable) return undefined;

    let pending: { readonly text: string; readonly timer: number } | undefined;
    const flush = () => {
      window.clearTimeout(pending?.timer);
      if (pending) report(pending.text);
      pending = undefined;
    };
    const change = () => {
      if (isSilent.current) return;
      begin();
      window.clearTimeout(pending?.timer);
      pending = { text: shown.getValue(), timer: window.setTimeout(flush, pause) };
    };
    let leaving = 0;
    const leave = () => {
      flush();
      // A press on a command's key takes the focus away only for a moment.
      leaving = window.setTimeout(() => {
        if (shown.textInput.isFocused()) return;
        reportLeaving();
        setTyping(false);
      });
    };
    // With nothing left to undo in the text, the key means the model, and the text shows that again.
    const passOn = () => {
      flush();
      reportLeaving();
      setTyping(false);
      return false;
    };
    const getHistory = () => shown.session.getUndoManager();
    shown.commands.addCommands([
      {
        name: 'undo',
        bindKey: { win: 'Ctrl-Z', mac: 'Command-Z' },
        exec: () => (getHistory().canUndo() ? shown.undo() : passOn()),
      },
      {
        name: 'redo',
        bindKey: { win: 'Ctrl-Shift-Z|Ctrl-Y', mac: 'Command-Shift-Z|Command-Y' },
        exec: () => (getHistory().canRedo() ? shown.redo() : passOn()),
      },
    ]);
    shown.on('change', change);
    shown.on('blur', leave);
    return () => {
      shown.off('change', change);
      shown.off('blur', leave);
      window.clearTimeout(leaving);
      passOn();
    };
  }, [editor, isEditable]);

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    editor.current?.container.addEventListener('pointerdown', () => setPressed(true), { signal });
    const release = () => setPressed(false);
    for (const end of ['pointerup', 'dragend', 'blur']) window.addEventListener(end, release, { signal });
    // A mouse is cancelled when it begins to drag what is marked. It still holds that.
    const cancel = ({ pointerType }: PointerEvent) => pointerType !== 'mouse' && release();
    window.addEventListener('pointercancel', cancel, { signal });
    return () => listening.abort();
  }, [editor]);

  /** For changes of the text that are not the person's. */
  const silently = useCallback((change: () => void) => {
    isSilent.current = true;
    change();
    isSilent.current = false;
  }, []);
  return { isTyping, isPressed, silently };
};
