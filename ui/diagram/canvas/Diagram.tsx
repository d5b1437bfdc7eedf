import { useEffect, useLayoutEffect, useRef, useState, type CSSProperties } from 'react';
import { createPortal } from 'react-dom';
import { NameEditor } from './NameEditor.tsx';
import type { NameEdit } from './nameEdit.ts';
import { createStage, type Stage, type StageProps } from './stage.tsx';
import type { DiagramTexts } from './texts.ts';

/** What buttons and menus around a diagram ask of it. */
export type DiagramHandle = Omit<Stage, 'show' | 'dispose'>;

interface DiagramProps extends StageProps {
  readonly texts: DiagramTexts;
  /** Called when the diagram can be asked for things. */
  readonly onReady?: (handle: DiagramHandle) => void;
}

/**
 * A diagram of a model. React owns the element that holds it and the editor of names; boxes and lines are painted
 * (`layers.tsx`). It shows whatever it is given, and tells through `actions` what a person does.
 */
export const Diagram = ({ texts, onReady, ...props }: DiagramProps) => {
  const host = useRef<HTMLDivElement>(null);
  const [stage, setStage] = useState<Stage>();
  const [near] = useState(createNearLayer);
  const [edit, setEdit] = useState<NameEdit>();

  useEffect(() => {
    if (!host.current) return undefined;
    const created = createStage({ host: host.current, near, texts, onEditName: setEdit });
    setStage(created);

    return created.dispose;
  }, [near, texts]);
  // Before the next picture: what was dragged would jump back for a moment otherwise.
  useLayoutEffect(() => stage?.show(props));
  useEffect(() => {
    if (stage) onReady?.(stage);
  }, [stage, onReady]);

  const finish = (name: string | undefined): void => {
    setEdit(undefined);
    if (edit && name !== undefined) props.actions.onRename(edit.target, name);
  };

  return (
    <div ref={host} tabIndex={-1} style={hostStyle}>
      {edit &&
        createPortal(
          <NameEditor key={edit.target.path.join()} edit={edit} label={texts.name} onFinish={finish} />,
          near,
        )}
    </div>
  );
};

/** `clip`, since with `hidden` the browser still scrolls to what gets the focus, and picture and pointer part. */
const hostStyle: CSSProperties = {
  position: 'relative',
  width: '100%',
  height: '100%',
  overflow: 'clip',
  outline: 0,
  contain: 'strict',
  touchAction: 'none',
  background: 'var(--canvas-background-color)',
};

/** Holds what one types into, above the canvases. It lets the pointer through, and has canvas units. */
const createNearLayer = (): HTMLElement => {
  const layer = document.createElement('div');
  layer.style.cssText = 'position: absolute; top: 0; left: 0; transform-origin: 0 0; pointer-events: none';

  return layer;
};
