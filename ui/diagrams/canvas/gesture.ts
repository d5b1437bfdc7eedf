import type { Point } from '../layout/record.ts';
import type { Hit } from '../scene/hitTest.ts';
import type { DiagramContent, Scene } from '../scene/scene.ts';
import type { DiagramSelection } from '../scene/highlights.ts';
import type { SceneItem } from '../scene/sceneItems.ts';
import type { DiagramActions } from './actions.ts';
import type { View } from './view.ts';

/** Where the pointer is and which keys are held. */
export interface Pointer {
  /** In pixels, from the pane's upper left corner. */
  readonly place: Point;
  /** In canvas units. */
  readonly point: Point;
  /** Ctrl, or the command key. */
  readonly isAdditive: boolean;
  readonly isShift: boolean;
}

/** What goes on between pressing and letting go. It begins with the first move: a press that never moves is a click. */
export interface Gesture {
  readonly cursor?: string;
  readonly move: (pointer: Pointer) => void;
  readonly end: (pointer: Pointer) => void;
  /** Puts everything back as it was. */
  readonly cancel: () => void;
}

/** What gestures may see and do. */
export interface GestureStage<Overlay> {
  readonly getScene: () => Scene;
  readonly getContent: () => DiagramContent;
  readonly getSelection: () => DiagramSelection;
  readonly getView: () => View;
  readonly setView: (view: View) => void;
  readonly getHit: (point: Point) => Hit;
  readonly setOverlay: (overlay: Overlay | undefined) => void;
  readonly setHidden: (items: ReadonlySet<SceneItem>) => void;
  readonly scrollRows: (boxId: string, scroll: number) => void;
  readonly getActions: () => DiagramActions;
}
