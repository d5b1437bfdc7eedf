import type { Rectangle } from '../../model/layout.ts';
import { getBoundaries } from './rectangles.ts';

/** The widths to try, relative to the width that the areas would need without any gaps. */
const widthsToTry = [0.8, 0.9, 1, 1.1, 1.2, 1.3, 1.45, 1.6, 1.8];

interface Packing {
  readonly gap: number;
  /** The ratio of width to height of the place where all areas are shown together. */
  readonly shape: number;
}

/**
 * Places areas beside and below each other, the highest first, so that all of them are shown as large as possible.
 */
export const pack = <Area extends Rectangle>(areas: readonly Area[], { gap, shape }: Packing): readonly Area[] => {
  const sorted = areas.toSorted((one, other) => other.height - one.height);
  const total = areas.reduce((sum, { width, height }) => sum + (width + gap) * (height + gap), 0);
  const widest = areas.reduce((most, { width }) => Math.max(most, width), 0);

  return widthsToTry
    .map((share) => packInWidth(sorted, Math.max(widest, share * Math.sqrt(total * shape)), gap))
    .reduce((best, packed) => (getShownWidth(packed, shape) < getShownWidth(best, shape) ? packed : best));
};

/** Returns the width of the smallest place of a shape that shows all areas. */
export const getShownWidth = (areas: readonly Rectangle[], shape: number): number => {
  const { width = 0, height = 0 } = getBoundaries(areas) ?? {};
  return Math.max(width, height * shape);
};

/** The lower end of the used room, from this coordinate to the next step. */
interface Step {
  readonly x: number;
  readonly y: number;
}

/** Places each area as high as possible below the existing ones, and then as far left as possible. */
const packInWidth = <Area extends Rectangle>(areas: readonly Area[], room: number, gap: number): readonly Area[] => {
  let steps: readonly Step[] = [{ x: 0, y: 0 }];

  return areas.map((area) => {
    const width = area.width + gap;
    const getTop = (left: number): number =>
      steps.reduce((top, { x, y }) => (x >= left && x < left + width ? Math.max(top, y) : top), 0);
    const { x, y } = steps
      .filter((step) => step.x + area.width <= room)
      .map((step) => ({ x: step.x, y: getTop(step.x) }))
      .reduce((best, place) => (place.y < best.y ? place : best));
    steps = [
      ...steps.filter((step) => step.x < x),
      { x, y: y + area.height + gap },
      { x: x + width, y: steps.findLast((step) => step.x <= x + width)?.y ?? 0 },
      ...steps.filter((step) => step.x > x + width),
    ];
    return { ...area, x, y };
  });
};
