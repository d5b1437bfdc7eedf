import type { Rectangle } from '../../../model/layout.ts';
import { NameInput } from '../../look/NameInput.tsx';

/** A name that is being edited: its text, and its place on the canvas. */
export interface NameEdit {
  /** Tells it from the one before. */
  readonly key: string;
  readonly name: string;
  /** Where the name is one of a list. */
  readonly choices: readonly string[] | undefined;
  readonly area: Rectangle;
  readonly isTitle: boolean;
  /** Makes the text as large as usual where the diagram is zoomed out. */
  readonly scale: number;
  readonly onRename: (name: string) => void;
  /** Called when a key has ended the editing: the person goes on where it began. */
  readonly restoreFocus: () => void;
}

interface NameEditorProps {
  readonly edit: NameEdit;
  readonly label: string;
  readonly onFinish: (name: string | undefined) => void;
}

/** A real input over a painted name. It lies in a layer of canvas units, so that it scales and moves with the view. */
export const NameEditor = ({ edit, label, onFinish }: NameEditorProps) => {
  const { area, isTitle, name, choices, scale } = edit;

  return (
    <NameInput
      // The window's shortcuts for undo and redo leave what is typed here alone.
      className="editable-entity-name__input undo-redo-skip skip-focus-blur"
      label={label}
      name={name}
      choices={choices}
      onFinish={onFinish}
      onLeave={edit.restoreFocus}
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
