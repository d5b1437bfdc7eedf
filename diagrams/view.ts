import type { Point, Rectangle, Size } from '../model/layout.ts';

/** Which part of a diagram is in sight: how far it is scrolled, in pixels, and how large it is shown. */
export interface View extends Point {
  readonly zoom: number;
}

export const isSameView = (one: View, other: View): boolean =>
  one.x === other.x && one.y === other.y && one.zoom === other.zoom;

const smallestZoom = 0.01;
const largestZoom = 4;

const clamp = (value: number, low: number, high: number): number => Math.min(high, Math.max(low, value));

export const toCanvas = ({ x, y, zoom }: View, point: Point): Point => ({
  x: (point.x + x) / zoom,
  y: (point.y + y) / zoom,
});

export const toScreen = ({ x, y, zoom }: View, point: Point): Point => ({
  x: point.x * zoom - x,
  y: point.y * zoom - y,
});

/** Changes the zoom. What is under the anchor, a place in the pane, stays there. */
export const zoomAt = (view: View, anchor: Point, zoom: number): View => {
  const next = clamp(zoom, smallestZoom, largestZoom);
  const ratio = next / view.zoom;

  return { x: (view.x + anchor.x) * ratio - anchor.x, y: (view.y + anchor.y) * ratio - anchor.y, zoom: next };
};

/** Where the buttons and keys for it stop: 100 % can be met again from anywhere. */
const zoomLevels = [
  0.01, 0.02, 0.03, 0.05, 0.07, 0.1, 0.15, 0.2, 0.25, 0.33, 0.4, 0.5, 0.67, 0.8, 1, 1.25, 1.5, 2, 3, 4,
] as const;

export const getNextZoom = (zoom: number, direction: 'in' | 'out'): number =>
  // A level that looks like the present one, rounded to whole percents, would be no step.
  (direction === 'in'
    ? zoomLevels.find((level) => level > zoom + 0.005)
    : zoomLevels.findLast((level) => level < zoom - 0.005)) ?? zoom;

/** A notch of a wheel is an eighth, however far it would scroll. Fingers on a pad send many small distances instead. */
export const getWheelZoom = (distance: number): number => Math.exp(-clamp(distance, -35, 35) / 300);

/** The part of the diagram that is in sight. */
export const getSight = ({ x, y, zoom }: View, { width, height }: Size): Rectangle => ({
  x: x / zoom,
  y: y / zoom,
  width: width / zoom,
  height: height / zoom,
});

const margin = 24;
/** Above and below a diagram, bars lie over the pane. */
const marginOfBars = 56;

/** Shows an area whole and in the middle, but never larger than at 100 %. */
export const fitView = (area: Rectangle | undefined, pane: Size): View => {
  if (!area) return { x: 0, y: 0, zoom: 1 };
  const zoom = clamp(
    Math.min((pane.width - 2 * margin) / area.width, (pane.height - 2 * marginOfBars) / area.height, 1),
    smallestZoom,
    largestZoom,
  );

  return centreOn(area, pane, zoom);
};

export const centreOn = ({ x, y, width, height }: Rectangle, pane: Size, zoom: number): View => ({
  x: Math.round((x + width / 2) * zoom - pane.width / 2),
  y: Math.round((y + height / 2) * zoom - pane.height / 2),
  zoom,
});

/** The nearest view that shows an area; the same one when it is in sight already. */
export const reveal = (view: View, area: Rectangle, pane: Size): View => {
  const { x, y } = toScreen(view, area);
  const width = area.width * view.zoom;
  const height = area.height * view.zoom;
  const shiftX = getShift(x, width, pane.width);
  const shiftY = getShift(y, height, pane.height);

  return shiftX === 0 && shiftY === 0 ? view : { ...view, x: view.x + shiftX, y: view.y + shiftY };
};

/** The same, but not behind the bars that lie over the pane. */
export const revealBetweenBars = (view: View, area: Rectangle, pane: Size): View => {
  const bar = marginOfBars - margin;
  const between = { ...view, y: view.y + bar };
  const revealed = reveal(between, area, { ...pane, height: pane.height - 2 * bar });

  return revealed === between ? view : { ...revealed, y: revealed.y - bar };
};

/** How far a stretch has to move to lie inside the pane; one that is too long shows its beginning. */
const getShift = (start: number, length: number, room: number): number => {
  if (start < margin || length > room - 2 * margin) return Math.min(start - margin, 0) || Math.max(0, start - margin);
  return Math.max(0, start + length + margin - room);
};

const edgeWidth = 16;

/** How far to move the view, in a frame, while something is held near the edge of the pane. */
export const getPanAtEdge = ({ x, y }: Point, { width, height }: Size): Point => ({
  x: getSpeed(x, width),
  y: getSpeed(y, height),
});

const getSpeed = (place: number, room: number): number => {
  const beyond = Math.min(0, place - edgeWidth) + Math.max(0, place + edgeWidth - room);
  return Math.round(clamp(beyond, -edgeWidth, edgeWidth));
};
