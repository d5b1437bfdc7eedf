import { getNearestSection, projectPointOnSegment } from '../geometry/dragLine.ts';
import { getPointsDistance, getSections } from '../geometry/line.ts';
import { contains, enlarge } from '../geometry/rectangles.ts';
import type { Point, Rectangle, Side } from '../../model/layout.ts';
import { boxBorder, getKeyColumn, getRowAt, getScrollRange, rowIndent, rowsTop, toggleWidth } from './boxGeometry.ts';
import type { Grid } from './grid.ts';
import type { SceneAnnotation, SceneBox, SceneContainer, SceneItem, SceneLine } from './sceneItems.ts';
import type { TextRuler } from './textRuler.ts';
import { assertNever } from '../../common/assertNever.ts';

/** What is under the pointer. Tooltips, menus, gestures and drops all start from this answer. */
export type Hit =
  | { readonly kind: 'canvas' }
  | { readonly kind: 'container'; readonly item: SceneContainer }
  | { readonly kind: 'line'; readonly item: SceneLine; readonly section: number }
  | { readonly kind: 'annotation'; readonly item: SceneAnnotation; readonly edges?: readonly Side[] }
  | { readonly kind: 'box'; readonly item: SceneBox; readonly part: BoxPart };

type BoxPart =
  | { readonly name: 'header' | 'body' | 'scrollBar' }
  | { readonly name: 'edge'; readonly edges: readonly Side[] }
  | { readonly name: 'button'; readonly button: BoxButton }
  | { readonly name: 'row' | 'toggle'; readonly row: number }
  /** The dot beside a row, from which a relationship is drawn. */
  | { readonly name: 'anchor'; readonly row: number; readonly side: 'left' | 'right' };

export type BoxButton = 'addField' | 'color' | 'open';

interface HitRequest {
  readonly grid: Pick<Grid, 'find'>;
  readonly point: Point;
  readonly zoom: number;
  readonly ruler: TextRuler;
  /** Selected boxes lie above the others, and show their buttons. */
  readonly selected?: ReadonlySet<string>;
  /** The box that the pointer was on: it shows its buttons too, and the dots beside its rows. */
  readonly hoveredId?: string | undefined;
  /** Relationships can be drawn from the dots beside rows. */
  readonly hasDots?: boolean;
}

const none: ReadonlySet<string> = new Set();

/** Rows can be told apart from here on; before, a box is one thing. */
export const readableZoom = 0.39;

const edgeTolerance = 4;
const lineTolerance = 5;
const anchorDistance = 9;
const anchorReach = 8;

/** From a box to the dots beside its rows. Seen from far they stay as far away on the screen, to be within reach. */
export const getAnchorDistance = (zoom: number): number => anchorDistance / Math.min(1, zoom);

export const hitTest = ({ grid, point, zoom, ruler, selected = none, hoveredId, hasDots = true }: HitRequest): Hit => {
  const reach = Math.max(lineTolerance / zoom, (anchorDistance + anchorReach) / Math.min(1, zoom));
  const found = grid.find(enlarge({ ...point, width: 0, height: 0 }, reach)).toReversed();
  const items = found.toSorted((one, other) => getDepth(one, selected) - getDepth(other, selected));

  const hovered = items.find((item) => item.kind === 'box' && item.id === hoveredId);
  if (hasDots && hovered?.kind === 'box' && zoom >= readableZoom) {
    const anchor = findAnchor(hovered, point, Math.min(1, zoom));
    if (anchor) return { kind: 'box', item: hovered, part: anchor };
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

/** How far back an item is painted. */
const getDepth = (item: SceneItem, selected: ReadonlySet<string>): number => {
  switch (item.kind) {
    case 'annotation':
      if (item.symbol.type !== 'rectangle') return 0;
      return item.look.layer === 'behind' ? 6 : 4;
    case 'box':
      return selected.has(item.id) ? 1 : 2;
    case 'line':
      return 3;
    case 'container':
      return 5;
    default:
      return assertNever(item);
  }
};

const findSection = ({ path }: SceneLine, point: Point, tolerance: number): number | undefined => {
  const section = getNearestSection(path, point);
  const ends = getSections(path)[section];

  return ends && getPointsDistance(point, projectPointOnSegment(point, ...ends)) <= tolerance ? section : undefined;
};

/** The edges within reach; two of them make a corner. */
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

/** The toggle stands before the name; the left part of the row, up to there, counts as the toggle too. */
const isOnToggle = (box: SceneBox, index: number, { point, ruler }: Pick<PartRequest, 'point' | 'ruler'>): boolean => {
  const row = box.list.rows[index];
  if (row?.isExpanded === undefined) return false;
  const nameStart = box.x + boxBorder + getKeyColumn(box.list, ruler) + row.depth * rowIndent;

  return point.x < nameStart && point.x >= nameStart - toggleWidth - 2;
};

export const buttonSize = 28;
const boxButtons: readonly BoxButton[] = ['addField', 'color', 'open'];
/** From here on their icons can be told apart. */
const buttonsZoom = 0.6;

/** Buttons stand at the header's right end. At least half of it is for selecting, dragging and opening the box. */
export const getShownButtons = ({ width }: Rectangle, zoom: number): readonly BoxButton[] =>
  zoom < buttonsZoom ? [] : boxButtons.slice(0, Math.floor((width / 2 - 4) / buttonSize));

const findButton = (box: SceneBox, point: Point, zoom: number): BoxButton | undefined => {
  const fromRight = Math.floor((box.x + box.width - 4 - point.x) / buttonSize);
  return fromRight >= 0 ? getShownButtons(box, zoom).toReversed()[fromRight] : undefined;
};

const findAnchor = (box: SceneBox, point: Point, scale: number): BoxPart | undefined => {
  const side = point.x < box.x ? 'left' : 'right';
  const distance = side === 'left' ? box.x - point.x : point.x - box.x - box.width;
  if (distance <= edgeTolerance / scale || distance > (anchorDistance + anchorReach) / scale) return undefined;
  const row = getRowBeside(box, point);

  return row === undefined ? undefined : { name: 'anchor', row, side };
};

/** The row at the height of a point. */
export const getRowBeside = (box: SceneBox, { y }: Point): number | undefined =>
  y >= box.y + rowsTop && y <= box.y + box.height ? getRowAt(box.list, y - box.y - rowsTop + box.scroll) : undefined;
