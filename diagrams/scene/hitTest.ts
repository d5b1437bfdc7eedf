import { getNearestSection, projectPointOnSegment } from '../geometry/dragLine.ts';
import { getPointsDistance, getSections } from '../geometry/line.ts';
import { contains, enlarge } from '../geometry/rectangles.ts';
import type { Point, Rectangle, Side } from '../../model/layout.ts';
import { boxBorder, getKeyColumn, getRowAt, getScrollRange, rowIndent, rowsTop, toggleWidth } from './boxGeometry.ts';
import type { Grid } from './grid.ts';
import type { SceneAnnotation, SceneBox, SceneContainer, SceneItem, SceneLine } from './sceneItems.ts';
import type { TextRuler } from './textRuler.ts';
import { assertNever } from '../../common/assertNever.ts';

/** The item under the pointer, for tooltips, menus, gestures and drops. */
export type Hit =
  | { readonly kind: 'canvas' }
  | { readonly kind: 'container'; readonly item: SceneContainer }
  | LineHit
  | { readonly kind: 'annotation'; readonly item: SceneAnnotation; readonly edges?: readonly Side[] }
  | { readonly kind: 'box'; readonly item: SceneBox; readonly part: BoxPart };

interface LineHit {
  readonly kind: 'line';
  readonly item: SceneLine;
  readonly section: number;
}

type BoxPart =
  | { readonly name: 'header' | 'body' | 'scrollBar' }
  | { readonly name: 'edge'; readonly edges: readonly Side[] }
  | { readonly name: 'button'; readonly button: BoxButton }
  | { readonly name: 'row' | 'toggle'; readonly row: number }
  /** The dot beside a row, where a new relationship begins. It may cover the end of a line. */
  | { readonly name: 'anchor'; readonly row: number; readonly side: 'left' | 'right'; readonly line?: LineHit };

export type BoxButton = 'addField' | 'color' | 'open';

interface HitRequest {
  readonly grid: Pick<Grid, 'find'>;
  readonly point: Point;
  readonly zoom: number;
  readonly ruler: TextRuler;
  /** What is selected is in front of the others of its kind, and boxes show their buttons. */
  readonly selected?: ReadonlySet<string>;
  /** The box that was under the pointer before. It also shows its buttons, and the dots beside its rows. */
  readonly hoveredId?: string | undefined;
  /** Whether relationships can be drawn from dots beside rows. */
  readonly hasDots?: boolean;
}

const none: ReadonlySet<string> = new Set();

/** The zoom from which rows can be distinguished. Below it, a box is a single item. */
export const readableZoom = 0.39;

const edgeTolerance = 4;
const lineTolerance = 5;
const anchorDistance = 9;
const anchorReach = 8;

/**
 * Returns the distance between a box and the dots beside its rows. At small zooms, it stays the same on the screen, so
 * that dots can still be hit.
 */
export const getAnchorDistance = (zoom: number): number => anchorDistance / Math.min(1, zoom);

export const hitTest = (request: HitRequest): Hit => {
  const { grid, point, zoom, ruler, selected = none, hoveredId, hasDots = true } = request;
  const reach = Math.max(lineTolerance / zoom, (anchorDistance + anchorReach) / Math.min(1, zoom));
  const found = grid.find(enlarge({ ...point, width: 0, height: 0 }, reach)).toReversed();
  const items = found.toSorted((one, other) => getDepth(one, selected) - getDepth(other, selected));

  const hovered = items.find((item) => item.kind === 'box' && item.id === hoveredId);
  if (hasDots && hovered?.kind === 'box' && canBeJoined(hovered) && zoom >= readableZoom) {
    const anchor = findAnchor(hovered, point, Math.min(1, zoom));
    if (anchor) {
      const beneath = hitTest({ ...request, hasDots: false });
      return { kind: 'box', item: hovered, part: { ...anchor, ...(beneath.kind === 'line' && { line: beneath }) } };
    }
  }

  for (const item of items) {
    switch (item.kind) {
      case 'box': {
        const part = findPart(item, { point, zoom, ruler, isActive: item.id === hoveredId || selected.has(item.id) });
        if (part) return { kind: 'box', item, part };
        break;
      }
      case 'annotation': {
        const edges = findEdges(item, point, edgeTolerance / zoom);
        if (edges.length > 0) return { kind: 'annotation', item, edges };
        if (contains(item, point)) return { kind: 'annotation', item };
        break;
      }
      case 'line': {
        const section = findSection(item, point, lineTolerance / zoom);
        if (section !== undefined) return { kind: 'line', item, section };
        break;
      }
      case 'container':
        if (contains(item, point)) return { kind: 'container', item };
    }
  }

  return { kind: 'canvas' };
};

/** Returns a number for how far in the back an item is painted. */
const getDepth = (item: SceneItem, selected: ReadonlySet<string>): number => {
  switch (item.kind) {
    case 'annotation':
      if (item.symbol.type !== 'rectangle') return 0;
      return item.look.layer === 'behind' ? 6 : 4;
    case 'box':
      return selected.has(item.id) ? 1 : 2;
    case 'line':
      return selected.has(item.id) ? 2.5 : 3;
    case 'container':
      return 5;
    default:
      return assertNever(item);
  }
};

/** Whether relationships begin and end at a box. Views and the edges of a graph have none. */
export const canBeJoined = ({ category }: SceneBox): boolean => category === 'collection';

const findSection = ({ path }: SceneLine, point: Point, tolerance: number): number | undefined => {
  const section = getNearestSection(path, point);
  const ends = getSections(path)[section];

  return ends && getPointsDistance(point, projectPointOnSegment(point, ...ends)) <= tolerance ? section : undefined;
};

/** Returns the edges near the point. Two of them form a corner. */
const findEdges = (item: Rectangle, point: Point, tolerance: number): readonly Side[] => {
  if (!contains(enlarge(item, tolerance), point)) return [];
  const { x, y, width, height } = item;
  const distances = { top: point.y - y, right: x + width - point.x, bottom: y + height - point.y, left: point.x - x };

  return (Object.keys(distances) as Side[]).filter((side) => distances[side] <= tolerance);
};

interface PartRequest {
  readonly point: Point;
  readonly zoom: number;
  readonly ruler: TextRuler;
  readonly isActive: boolean;
}

const findPart = (box: SceneBox, { point, zoom, ruler, isActive }: PartRequest): BoxPart | undefined => {
  const edges = findEdges(box, point, zoom < readableZoom ? 0 : edgeTolerance / zoom);
  if (edges.length > 0 && zoom >= readableZoom) return { name: 'edge', edges };
  if (!contains(box, point)) return undefined;
  if (zoom < readableZoom || point.y < box.y + rowsTop) {
    const button = isActive ? findButton(box, point, zoom) : undefined;
    return button ? { name: 'button', button } : { name: 'header' };
  }
  if (getScrollRange(box) > 0 && point.x > box.x + box.width - scrollBarWidth) return { name: 'scrollBar' };

  const row = getRowAt(box.list, point.y - box.y - rowsTop + box.scroll);
  if (row === undefined) return { name: 'body' };

  return { name: isOnToggle(box, row, { point, ruler }) ? 'toggle' : 'row', row };
};

export const scrollBarWidth = 8;

/** Whether the point is on the toggle before the name. It includes the left part of the row. */
const isOnToggle = (box: SceneBox, index: number, { point, ruler }: Pick<PartRequest, 'point' | 'ruler'>): boolean => {
  const row = box.list.rows[index];
  if (row?.isExpanded === undefined) return false;
  const nameStart = box.x + boxBorder + getKeyColumn(box.list, ruler) + row.depth * rowIndent;

  return point.x < nameStart && point.x >= nameStart - toggleWidth - 2;
};

export const buttonSize = 28;
const boxButtons: readonly BoxButton[] = ['addField', 'color', 'open'];
/** The zoom from which the icons of buttons can be distinguished. */
const buttonsZoom = 0.6;

/**
 * Returns the buttons at the right end of the header. At least half of the header stays free for selecting, dragging
 * and opening the box.
 */
export const getShownButtons = ({ width }: Rectangle, zoom: number): readonly BoxButton[] =>
  zoom < buttonsZoom ? [] : boxButtons.slice(0, Math.floor((width / 2 - 4) / buttonSize));

const findButton = (box: SceneBox, point: Point, zoom: number): BoxButton | undefined => {
  const fromRight = Math.floor((box.x + box.width - 4 - point.x) / buttonSize);
  return fromRight >= 0 ? getShownButtons(box, zoom).toReversed()[fromRight] : undefined;
};

const findAnchor = (box: SceneBox, point: Point, scale: number): Extract<BoxPart, { name: 'anchor' }> | undefined => {
  const side = point.x < box.x ? 'left' : 'right';
  const distance = side === 'left' ? box.x - point.x : point.x - box.x - box.width;
  if (distance <= edgeTolerance / scale || distance > (anchorDistance + anchorReach) / scale) return undefined;
  const row = getRowBeside(box, point);

  return row === undefined ? undefined : { name: 'anchor', row, side };
};

/** Returns the row at the height of a point. */
export const getRowBeside = (box: SceneBox, { y }: Point): number | undefined =>
  y >= box.y + rowsTop && y <= box.y + box.height ? getRowAt(box.list, y - box.y - rowsTop + box.scroll) : undefined;
