import type { Path } from '../../../diagrams/geometry/line.ts';
import type { Point, Rectangle, Size } from '../../../model/layout.ts';
import type { Hit } from '../../../diagrams/scene/hitTest.ts';
import type { DiagramContent, Scene } from '../../../diagrams/scene/scene.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import type { SceneBox, SceneItem } from '../../../diagrams/scene/sceneItems.ts';
import type { DiagramActions } from '../../../diagrams/actions.ts';
import type { View } from '../../../diagrams/view.ts';

/** Where the pointer is and which keys are held. */
export interface Pointer {
  /** In pixels, from the pane's upper left corner. */
  readonly place: Point;
  /** In canvas units. */
  readonly point: Point;
  /** Ctrl, or the command key. */
  readonly isAdditive: boolean;
  readonly isShiftHeld: boolean;
}

/** What goes on between pressing and letting go. It begins with the first move: a press that never moves is a click. */
export interface Gesture {
  readonly cursor?: string;
  /** It moves the view by itself. */
  readonly isPan?: boolean;
  readonly move: (pointer: Pointer) => void;
  readonly end: (pointer: Pointer) => void;
  /** Puts everything back as it was. */
  readonly cancel: () => void;
}

/** What a gesture shows above the picture. */
export interface OverlayContent {
  /** The box under the pointer, with its row, shows what can be done there. */
  readonly hover?: { readonly box: SceneBox; readonly row: number | undefined; readonly hasDots?: boolean } | undefined;
  readonly focus?: Rectangle;
  /** Where something would be dropped: an area, or a line between two rows. */
  readonly dropArea?: Rectangle;
  readonly dropLine?: Path;
  readonly newLine?: Path;
  readonly frame?: Rectangle;
  /** What is being dragged, beside the pointer. */
  readonly dragged?: Point & { readonly text: string };
}

/** What gestures may see and do. */
export interface GestureStage {
  readonly getScene: () => Scene;
  readonly getContent: () => DiagramContent;
  readonly getSelection: () => DiagramSelection;
  readonly getView: () => View;
  readonly setView: (view: View) => void;
  readonly getSize: () => Size;
  readonly getHit: (point: Point) => Hit;
  readonly setOverlay: (overlay: OverlayContent | undefined) => void;
  /** Shows items as a gesture has them now, in place of how they were. */
  readonly setMoved: (
    moved: { readonly before: ReadonlySet<SceneItem>; readonly now: readonly SceneItem[] } | undefined,
  ) => void;
  readonly scrollRows: (boxId: string, scroll: number) => void;
  readonly getActions: () => DiagramActions;
}
