import type { Change } from '../../../diagrams/scene/grid.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { View } from '../../../diagrams/view.ts';
import type { Point, Rectangle, Size } from '../../../model/layout.ts';
import type { Gesture, Pointer } from './gesture.ts';
import type { Painting } from './layer.tsx';
import type { Layers } from './layers.tsx';
import type { NameEdit } from './NameEditor.tsx';
import type { NameList } from './nameList.tsx';

/** A kind of diagram. It is called once for each diagram on the page, and keeps its scene from then on. */
export type DiagramKind<Props, Item, Extras = object> = (stage: StageTools<Item>) => StagedDiagram<Props, Extras>;

/** What the stage does for every kind. */
export interface StageTools<Item> extends Pick<
  Layers<Item>,
  'getView' | 'setView' | 'getSize' | 'setMoved' | 'setOverlay'
> {
  /** Takes the cursor, the tooltip, and the focus when no name has it. */
  readonly host: HTMLElement;
  /** Holds what one types into: presses there are none of the diagram's. */
  readonly near: HTMLElement;
  /** Ends when the diagram leaves the page. */
  readonly signal: AbortSignal;
  readonly names: Pick<NameList, 'show' | 'focus' | 'getFocused' | 'say'>;
  /** The second argument says where it looks different from the one before. */
  readonly setPainting: (painting: Painting<Item>, changed: Change) => void;
  /** The view that shows a whole area, and nothing of it behind the open list of containers. */
  readonly findFittingView: (area: Rectangle | undefined) => View;
  readonly isKeyboardUsed: () => boolean;
  readonly editName: (edit: Omit<NameEdit, 'scale'>) => void;
}

/** What a kind hands in. Nothing of it is called before `show`. */
interface StagedDiagram<Props, Extras> {
  /** Called at each render of the page, also when nothing has changed. */
  readonly show: (props: Props) => void;
  readonly pointing: Pointing;
  readonly pressKey: (event: KeyboardEvent) => void;
  /** The focus has moved, come or gone. */
  readonly showFocus: () => void;
  readonly getArea: (itemId: Id) => Rectangle | undefined;
  readonly getSelectedArea: () => Rectangle | undefined;
  readonly showsSelected: () => boolean;
  /** Answers whether the diagram shows that name. */
  readonly editNameAt: (path: IdPath) => boolean;
  /** Finds the part that a person should see first if a pane can't show everything in a size that can be read. */
  readonly findCentre?: (room: Size) => Rectangle | undefined;
  /** The view has been set to show everything. */
  readonly onFit?: () => void;
  readonly onReveal?: (itemId: Id) => void;
  /** Called at each step of the view, not only when it rests. */
  readonly showView?: () => void;
  /** What its page may ask it beside what every diagram answers. */
  readonly extras: Extras;
}

/** The stage itself moves and zooms the view, tells clicks from gestures, and cancels a gesture at Escape. */
export interface Pointing {
  /** Selects and focuses what is there. */
  readonly press: (start: Pointer) => Pressed;
  /** Called without a pointer when it has left, or when a gesture begins. */
  readonly hover: (pointer: Pointer | undefined) => void;
  /** Answers whether it used the wheel; otherwise the view moves. */
  readonly turnWheel?: (pointer: Pointer, distance: number) => boolean;
  /** The point is on the canvas, the place in the window. The menu key means what has the focus. */
  readonly openMenu: (request: { readonly point: Point; readonly place: Point; readonly isByKey: boolean }) => void;
  /** Something from another pane is over the diagram, or was let go there. Answers nothing when it may not be dropped. */
  readonly dragFromOutside?: (drag: Pointer & { readonly kind: 'over' | 'drop' }) => 'copy' | 'move' | undefined;
  readonly dragAway?: () => void;
}

export interface Pressed {
  /** Two presses with one key are a double click. */
  readonly key: string;
  /** The pointer has begun to move. */
  readonly startGesture: () => Gesture | undefined;
  /** What only a click selects, with or without Ctrl. All else is selected by the press. */
  readonly select?: () => void;
  /** A button was hit. A double click means what it stands on, so that it waits until no second press comes. */
  readonly isButton?: boolean;
  /**
   * Called for a click without Ctrl. What it returns is done a moment later, unless a second press or a key comes
   * first.
   */
  readonly click?: (click: { readonly isSecond: boolean; readonly place: Point }) => (() => void) | undefined;
}
