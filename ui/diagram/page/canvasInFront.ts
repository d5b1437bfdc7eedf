import type { IdPath } from '../../../model/ids.ts';
import type { View } from '../../../diagrams/view.ts';

/** What commands need of the diagram that is painted now. */
export interface Canvas {
  readonly getView: () => View;
  readonly zoomTo: (zoom: number) => void;
  readonly fit: () => void;
  /** Lets the person type the name there. Returns false when the diagram doesn't show it. */
  readonly editNameAt: (path: IdPath) => boolean;
}

let inFront: Canvas | undefined;

/** Called by a diagram's page when it appears. Returns a function that takes the diagram off again. */
export const bringToFront = (canvas: Canvas): (() => void) => {
  inFront = canvas;
  return () => {
    if (inFront === canvas) inFront = undefined;
  };
};

/** Nothing while another page is in front, or in a command that draws nothing. */
export const getCanvasInFront = (): Canvas | undefined => inFront;
