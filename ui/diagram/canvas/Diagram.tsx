/*
 * Shows entities on a stage once `useDrawnAhead` has content for it, with a thin progress bar
 * while that drawing goes on.
 */
import type { StageHandle } from '../stage/createStage.tsx';
import { Stage } from '../stage/Stage.tsx';
import { erdKind, type ErdExtras, type ErdProps } from './erdKind.tsx';
import { useDrawnAhead } from './useDrawnAhead.tsx';

export type DiagramHandle = StageHandle & ErdExtras;

/**
 * Callers can't pass `drawnAhead`: it comes from the hook.
 */
interface DiagramProps extends Omit<ErdProps, 'drawnAhead'> {
  readonly groundColor?: string | undefined;
  readonly onReady?: (handle: DiagramHandle) => void;
}

/** A diagram of entities. It shows whatever it is given, and tells through `actions` what a person does. */
export const Diagram = ({ groundColor, onReady, content, ...others }: DiagramProps) => {
  // While drawing, the stage gets undefined for `shown` but stays mounted if there is content.
  // Afterwards the hook's values are spread last and win over the caller's.
  const { isDrawing, ...drawn } = useDrawnAhead({ content, ...others });

  return (
    <>
      {isDrawing && <progress className="thin" aria-label={others.texts.diagram} />}
      {drawn.content && (
        <Stage
          kind={erdKind}
          shown={isDrawing ? undefined : { ...others, ...drawn, content: drawn.content }}
          texts={others.texts}
          groundColor={groundColor}
          onView={others.actions.onView}
          onReady={onReady}
        />
      )}
    </>
  );
};
