/*
 * Strokes one of a fixed set of icons at a given place, size and colour. The outlines are SVG path
 * data on a common grid, so a single scale fits them all.
 */
import type { Pen } from './pen.ts';

/** The icons in diagrams, on a grid of 24 units. */
const shapes = {
  collection: 'M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2zM3 9h18M9 3v18',
  view:
    'M2.062 12.348a1 1 0 0 1 0-.696 10.75 10.75 0 0 1 19.876 0 1 1 0 0 1 0 .696 10.75 10.75 0 0 1-19.876 0' +
    'M15 12a3 3 0 1 1-6 0 3 3 0 0 1 6 0z',
  graphConnection: 'M21 5a2 2 0 1 1-4 0 2 2 0 0 1 4 0zM7 19a2 2 0 1 1-4 0 2 2 0 0 1 4 0zM5 17A12 12 0 0 1 17 5',
  container: 'M3 5a9 3 0 1 0 18 0 9 3 0 1 0-18 0M3 5V19A9 3 0 0 0 21 19V5M3 12A9 3 0 0 0 21 12',
  definitions:
    'M8 3H7a2 2 0 0 0-2 2v5a2 2 0 0 1-2 2 2 2 0 0 1 2 2v5c0 1.1.9 2 2 2h1' +
    'M16 21h1a2 2 0 0 0 2-2v-5c0-1.1.9-2 2-2a2 2 0 0 1-2-2V5a2 2 0 0 0-2-2h-1',
  addField: 'M5 12h14M12 5v14',
  color:
    'm12 9-8.414 8.414A2 2 0 0 0 3 18.828v1.344a2 2 0 0 1-.586 1.414A2 2 0 0 1 3.828 21h1.344' +
    'a2 2 0 0 0 1.414-.586L15 12m3-3 .4.4a1 1 0 1 1-3 3l-3.8-3.8a1 1 0 1 1 3-3l.4.4 3.4-3.4a1 1 0 1 1 3 3zM2 22l.414-.414',
  pin: 'M12 17v5M9 10.76a2 2 0 0 1-1.11 1.79l-1.78.9A2 2 0 0 0 5 15.24V17h14v-1.76a2 2 0 0 0-1.11-1.79l-1.78-.9A2 2 0 0 1 15 10.76V7a2.5 2.5 0 0 0 1-5H8a2.5 2.5 0 0 0 1 5z',
  open: 'M21 13v6a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2h6M21 3l-9 9M15 3h6v6',
} as const;

/**
 * Derived from the keys of `shapes`, so a new outline there is at once a valid name, and a removed
 * one fails to compile where it is used.
 */
export type IconName = keyof typeof shapes;

interface IconPlace {
  readonly x: number;
  readonly y: number;
  readonly size: number;
  readonly color: string;
}

/**
 * The place is moved before scaling, so `x` and `y` are the upper left corner in the caller's
 * units. The line width is scaled too: at a size of 14 it is 1.75 × 14 / 24, about 1. Saving and
 * restoring keeps the scale and the line settings from affecting what the caller paints next.
 */
export const paintIcon = (pen: Pen, name: IconName, { x, y, size, color }: IconPlace): void => {
  pen.save();
  pen.translate(x, y);
  pen.scale(size / 24, size / 24);
  pen.strokeStyle = color;
  pen.lineWidth = 1.75;
  pen.lineCap = 'round';
  pen.lineJoin = 'round';
  pen.strokeOutline(shapes[name]);
  pen.restore();
};
