import type { StageHandle } from '../stage/createStage.tsx';
import { Stage } from '../stage/Stage.tsx';
import { erdKind, type ErdExtras, type ErdProps } from './erdKind.tsx';

export type DiagramHandle = StageHandle & ErdExtras;

interface DiagramProps extends ErdProps {
  readonly groundColor?: string | undefined;
  readonly onReady?: (handle: DiagramHandle) => void;
}

/** A diagram of entities. It shows whatever it is given, and tells through `actions` what a person does. */
export const Diagram = ({ groundColor, onReady, ...shown }: DiagramProps) => (
  <Stage
    kind={erdKind}
    shown={shown}
    texts={shown.texts}
    groundColor={groundColor}
    onView={shown.actions.onView}
    onReady={onReady}
  />
);
