import type { Id, IdPath } from '../../../model/ids.ts';
import type { ArrangeInLayers } from '../arrange/arrange.ts';
import type { View } from '../canvas/view.ts';
import type { Point } from '../layout/record.ts';

/** What commands need of the diagram that is painted now. */
export interface Canvas {
  readonly getView: () => View;
  readonly setView: (view: View) => void;
  /** The place in the pane that a person looks at: what is selected, or else the middle. */
  readonly getAttention: () => Point;
  readonly fit: () => void;
  readonly reveal: (itemId: Id) => void;
  /** Whoever renames something on the diagram types its name there. Answers whether the diagram shows it. */
  readonly editNameAt: (path: IdPath) => boolean;
  readonly arrangeInLayers: ArrangeInLayers;
}

let inFront: Canvas | undefined;

/** A diagram's page says it when it appears; what comes back takes it off again. */
export const bringToFront = (canvas: Canvas): (() => void) => {
  inFront = canvas;
  return () => {
    if (inFront === canvas) inFront = undefined;
  };
};

/** Nothing while another page is in front, or in a command that draws nothing. */
export const getCanvasInFront = (): Canvas | undefined => inFront;
