import type { Point, Rectangle, Size } from '../../../model/layout.ts';

interface Placement {
  /** What was pressed: a point, a title of the menu bar, or the entry that a submenu belongs to. */
  readonly anchor: Rectangle;
  readonly size: Size;
  readonly window: Size;
  readonly side: 'below' | 'beside';
}

/** Where a menu opens so that all of it can be seen: on the other side of its anchor when there is no room. */
export const placeMenu = ({ anchor, size, window, side }: Placement): Point => {
  const right = anchor.x + anchor.width;
  const bottom = anchor.y + anchor.height;
  if (side === 'beside') {
    const x = right + size.width <= window.width ? right : anchor.x - size.width;
    return keepInside({ x, y: anchor.y }, size, window);
  }
  const y = bottom + size.height <= window.height || anchor.y < size.height ? bottom : anchor.y - size.height;
  const x = anchor.x + size.width <= window.width ? anchor.x : right - size.width;
  return keepInside({ x, y }, size, window);
};

const keepInside = ({ x, y }: Point, size: Size, window: Size): Point => ({
  x: Math.max(0, Math.min(x, window.width - size.width)),
  y: Math.max(0, Math.min(y, window.height - size.height)),
});
