import type { Marks } from '../stage/gesture.ts';
import type { Point, Size } from '../../../model/layout.ts';
import type { Hit } from '../../../diagrams/scene/hitTest.ts';
import type { DiagramContent, Scene } from '../../../diagrams/scene/scene.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import type { SceneBox, SceneItem } from '../../../diagrams/scene/sceneItems.ts';
import type { DiagramActions, NewConnection } from '../../../diagrams/actions.ts';
import type { View } from '../../../diagrams/view.ts';

/** What a gesture shows above the picture. */
export interface OverlayContent extends Marks {
  /** The box under the pointer, with its row, shows what can be done there. */
  readonly hover?: { readonly box: SceneBox; readonly row: number | undefined; readonly hasDots?: boolean } | undefined;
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
  readonly connect: (connection: NewConnection) => void;
  readonly getActions: () => DiagramActions;
}
