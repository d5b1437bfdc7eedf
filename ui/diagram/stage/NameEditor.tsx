import { useEffect, useRef, type KeyboardEvent } from 'react';
import type { Rectangle } from '../../../model/layout.ts';

/** A name that is being edited: its text, and its place on the canvas. */
export interface NameEdit {
  /** Tells it from the one before. */
  readonly key: string;
  readonly name: string;
  readonly area: Rectangle;
  readonly isTitle: boolean;
  /** Seen from far, one types at the usual size all the same. */
  readonly scale: number;
  readonly onRename: (name: string) => void;
  /** Whoever ends it with a key goes on where it began. */
  readonly giveFocusBack: () => void;
}

interface NameEditorProps {
  readonly edit: NameEdit;
  readonly label: string;
  /** Called once, without a name when the person took it back or left nothing: names don't vanish by accident. */
  readonly onFinish: (name: string | undefined) => void;
}

/** A real input over a painted name. It lies in a layer of canvas units, so that it scales and moves with the view. */
export const NameEditor = ({ edit, label, onFinish }: NameEditorProps) => {
  const input = useRef<HTMLInputElement>(null);
  const { area, isTitle, name, scale } = edit;

  useEffect(() => {
    const { current } = input;
    current?.focus({ preventScroll: true });
    current?.select();
    // Pressing the canvas doesn't take the focus from an input by itself.
    const leave = (event: PointerEvent): void => {
      if (event.target !== current) current?.blur();
    };
    document.addEventListener('pointerdown', leave, { capture: true });

    return () => document.removeEventListener('pointerdown', leave, { capture: true });
  }, []);

  const pressKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    event.stopPropagation();
    if (event.key === 'Escape') event.currentTarget.value = name;
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    event.currentTarget.blur();
    edit.giveFocusBack();
  };

  return (
    <input
      ref={input}
      // The window's shortcuts for undo and redo leave what is typed here alone.
      className="editable-entity-name__input undo-redo-skip skip-focus-blur"
      aria-label={label}
      spellCheck={false}
      defaultValue={name}
      onKeyDown={pressKey}
      onBlur={({ currentTarget: { value } }) => onFinish(value.trim() === '' || value === name ? undefined : value)}
      style={{
        position: 'absolute',
        left: area.x,
        top: area.y,
        width: area.width,
        height: area.height,
        scale,
        transformOrigin: '0 50%',
        padding: '0 2px',
        border: 0,
        borderRadius: 'var(--radius-small)',
        outline: 'var(--focus-ring)',
        background: 'var(--box-background-color)',
        color: 'var(--font-color)',
        font: isTitle ? '600 13px var(--font-family)' : '12px var(--font-family)',
        pointerEvents: 'auto',
      }}
    />
  );
};
