import { useEffect, useLayoutEffect, useRef, useState, type CSSProperties } from 'react';
import { createPortal } from 'react-dom';
import { createStage, type LiveStage, type StageHandle, type Surroundings } from './createStage.tsx';
import type { DiagramKind } from './kind.tsx';
import { NameEditor, type NameEdit } from './NameEditor.tsx';

interface StageProps<Props, Item, Extras> extends Surroundings {
  readonly kind: DiagramKind<Props, Item, Extras>;
  /** What the kind is given to show. Without it, the diagram stays as it is. */
  readonly shown: Props | undefined;
  /** What assistive tools call the diagram, and the input in which a name is typed. */
  readonly texts: { readonly diagram: string; readonly name: string };
  /** Called when the diagram can be asked for things. */
  readonly onReady?: ((handle: StageHandle & Extras) => void) | undefined;
}

/** A diagram of any kind. React owns the element that holds it and the editor of names; all else is painted. */
export const Stage = <Props, Item, Extras>({
  kind,
  shown,
  texts,
  onReady,
  ...surroundings
}: StageProps<Props, Item, Extras>) => {
  const host = useRef<HTMLDivElement>(null);
  const [stage, setStage] = useState<LiveStage<Props, Extras>>();
  const [near] = useState(createNearLayer);
  const [edit, setEdit] = useState<NameEdit>();
  const label = texts.diagram;

  useEffect(() => {
    if (!host.current) return undefined;
    const created = createStage(kind, { host: host.current, near, label, onEditName: setEdit });
    setStage(created);

    return created.dispose;
  }, [kind, near, label]);
  // Before the next picture: what was dragged would jump back for a moment otherwise.
  useLayoutEffect(() => {
    if (shown) stage?.show(shown, surroundings);
    else stage?.waitForNext();
  });
  useEffect(() => {
    if (stage) onReady?.(stage.handle);
  }, [stage, onReady]);

  const finish = (name: string | undefined): void => {
    setEdit(undefined);
    if (name !== undefined) edit?.onRename(name);
  };

  return (
    <div ref={host} tabIndex={-1} style={hostStyle}>
      {edit && createPortal(<NameEditor key={edit.key} edit={edit} label={texts.name} onFinish={finish} />, near)}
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
