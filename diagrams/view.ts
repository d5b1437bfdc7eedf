import type { Point, Rectangle, Size } from '../model/layout.ts';

/** The visible part of a diagram: the scroll position in pixels, and the zoom. */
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

/** Changes the zoom, while the point under the anchor keeps its place in the pane. */
export const zoomAt = (view: View, anchor: Point, zoom: number): View => {
  const next = clamp(zoom, smallestZoom, largestZoom);
  const ratio = next / view.zoom;

  return { x: (view.x + anchor.x) * ratio - anchor.x, y: (view.y + anchor.y) * ratio - anchor.y, zoom: next };
};

/** The levels of the buttons and keys for the zoom. 100 % is one of them. */
const zoomLevels = [
  0.01, 0.02, 0.03, 0.05, 0.07, 0.1, 0.15, 0.2, 0.25, 0.33, 0.4, 0.5, 0.67, 0.8, 1, 1.25, 1.5, 2, 3, 4,
] as const;

export const getNextZoom = (zoom: number, direction: 'in' | 'out'): number =>
  // A level that is nearly the same as the present one is ignored.
  (direction === 'in'
    ? zoomLevels.find((level) => level > zoom + 0.005)
    : zoomLevels.findLast((level) => level < zoom - 0.005)) ?? zoom;

/**
 * Returns the factor for a turn of the mouse wheel, which is an eighth for each step, however far it would scroll.
 * Touchpads send many small distances instead.
 */
export const getWheelZoom = (distance: number): number => Math.exp(-clamp(distance, -35, 35) / 300);

/** Returns the visible part of the diagram. */
export const getSight = ({ x, y, zoom }: View, { width, height }: Size): Rectangle => ({
  x: x / zoom,
  y: y / zoom,
  width: width / zoom,
  height: height / zoom,
});

const margin = 24;
/** The height of the bars above and below a diagram, which cover the pane. */
const marginOfBars = 56;

/** The pane between both side panes in a window of 1440 × 900. Nobody knows a better one where there is no window. */
export const usualPane: Size = { width: 782, height: 786 };

/** Returns the part of a pane in which a whole diagram is shown. */
export const getRoom = ({ width, height }: Size): Size => ({
  width: Math.max(1, width - 2 * margin),
  height: Math.max(1, height - 2 * marginOfBars),
});

/** Returns the zoom that shows a whole area, at most 100 %. */
export const getFittingZoom = (area: Size, pane: Size): number => {
  const room = getRoom(pane);
  return clamp(Math.min(room.width / area.width, room.height / area.height, 1), smallestZoom, largestZoom);
};

/** Returns the view that shows a whole area in the middle, at most at 100 %. */
export const fitView = (area: Rectangle | undefined, pane: Size): View =>
  area ? centreOn(area, pane, getFittingZoom(area, pane)) : { x: 0, y: 0, zoom: 1 };

/** The same beside or below a panel in the pane's upper left corner, where that would hide some of it. */
export const fitBesidePanel = (area: Rectangle | undefined, pane: Size, panel: Size): View => {
  const view = fitView(area, pane);
  if (!area) return view;
  const shown = toScreen(view, area);
  if (shown.x >= panel.width || shown.y >= panel.height) return view;

  // The room of a bar above a diagram is there already.
  const rooms = [
    { x: panel.width, y: 0 },
    { x: 0, y: panel.height - marginOfBars + margin },
  ];
  const views = rooms.map(({ x, y }) => {
    const fitted = fitView(area, { width: pane.width - x, height: pane.height - y });
    return { ...fitted, x: fitted.x - x, y: fitted.y - y };
  });
  return views.reduce((one, other) => (other.zoom > one.zoom ? other : one));
};

export const centreOn = ({ x, y, width, height }: Rectangle, pane: Size, zoom: number): View => ({
  x: Math.round((x + width / 2) * zoom - pane.width / 2),
  y: Math.round((y + height / 2) * zoom - pane.height / 2),
  zoom,
});

/** Returns the nearest view that shows an area. If it is visible already, the view stays the same. */
export const reveal = (view: View, area: Rectangle, pane: Size): View => {
  const { x, y } = toScreen(view, area);
  const width = area.width * view.zoom;
  const height = area.height * view.zoom;
  const shiftX = getShift(x, width, pane.width);
  const shiftY = getShift(y, height, pane.height);

  return shiftX === 0 && shiftY === 0 ? view : { ...view, x: view.x + shiftX, y: view.y + shiftY };
};

/** The same, but the area is not behind the bars that cover the pane. */
export const revealBetweenBars = (view: View, area: Rectangle, pane: Size): View => {
  const bar = marginOfBars - margin;
  const between = { ...view, y: view.y + bar };
  const revealed = reveal(between, area, { ...pane, height: pane.height - 2 * bar });

  return revealed === between ? view : { ...revealed, y: revealed.y - bar };
};

/** Returns how far an interval must move to be inside the pane. If it is too long, its beginning is shown. */
const getShift = (start: number, length: number, room: number): number => {
  if (start < margin || length > room - 2 * margin) return Math.min(start - margin, 0) || Math.max(0, start - margin);
  return Math.max(0, start + length + margin - room);
};

const edgeWidth = 16;

/** Returns how far the view moves in a frame while something is dragged near the edge of the pane. */
export const getPanAtEdge = ({ x, y }: Point, { width, height }: Size): Point => ({
  x: getSpeed(x, width),
  y: getSpeed(y, height),
});

const getSpeed = (place: number, room: number): number => {
  const beyond = Math.min(0, place - edgeWidth) + Math.max(0, place + edgeWidth - room);
  return Math.round(clamp(beyond, -edgeWidth, edgeWidth));
};
