import type { Point, Rectangle } from '../../../model/layout.ts';
import type { Path } from '../../../diagrams/geometry/line.ts';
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

/** What goes on between pressing and letting go, unless that ends where it began. */
export interface Gesture {
  readonly cursor?: string;
  /** It changes only what is in sight, so it follows the pointer at once, and is never taken back. */
  readonly isScroll?: boolean;
  /** It only selects, so that it may end beyond the pane. */
  readonly isFrame?: boolean;
  readonly move: (pointer: Pointer) => void;
  readonly end: (pointer: Pointer) => void;
  /** Puts everything back as it was. It may go on from there. */
  readonly cancel: () => void;
}

/** What gestures and keys show above the picture. */
export interface Marks {
  readonly focus?: Rectangle;
  /** Where something would be dropped: an area, or a line between two rows. */
  readonly dropArea?: Rectangle;
  readonly dropLine?: Path;
  readonly newLine?: Path;
  readonly frame?: Rectangle;
  /** What the ends of the new line are. */
  readonly endNames?: readonly (Point & { readonly text: string })[];
  /** What is being dragged, beside the pointer. */
  readonly dragged?: Point & { readonly text: string };
}

/** Follows the pointer with the view. */
export const startPan = (
  stage: { readonly getView: () => View; readonly setView: (view: View) => void },
  start: Pointer,
): Gesture => {
  const view = stage.getView();

  return {
    cursor: 'grabbing',
    isScroll: true,
    move: ({ place }) =>
      stage.setView({ ...view, x: view.x - place.x + start.place.x, y: view.y - place.y + start.place.y }),
    end: () => {},
    cancel: () => stage.setView(view),
  };
};

/** In whole canvas units. */
export const getOffset = (start: Pointer, now: Pointer): Point => ({
  x: Math.round(now.point.x - start.point.x),
  y: Math.round(now.point.y - start.point.y),
});

/** The frame that the pointer has drawn. */
export const getFrame = (start: Pointer, { point }: Pointer): Rectangle => ({
  x: Math.min(start.point.x, point.x),
  y: Math.min(start.point.y, point.y),
  width: Math.abs(point.x - start.point.x),
  height: Math.abs(point.y - start.point.y),
});
