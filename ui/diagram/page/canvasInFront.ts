import type { IdPath } from '../../../model/ids.ts';
import type { View } from '../../../diagrams/view.ts';

/** What commands need of the diagram that is painted now. */
export interface Canvas {
  readonly getView: () => View;
  readonly zoomTo: (zoom: number) => void;
  readonly fit: () => void;
  /** Whoever renames something on the diagram types its name there. Answers whether the diagram shows it. */
  readonly editNameAt: (path: IdPath) => boolean;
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
