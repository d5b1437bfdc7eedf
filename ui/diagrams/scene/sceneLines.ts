/*
 * Turns relationships into lines between boxes, in two passes. The first drafts each line with its
 * ends, sides, look and any shape drawn by hand. The second finds the paths, and must wait for all
 * drafts, because lines that are not held by rows share the sides of their boxes and one more of
 * them can shift the others. Drafts are remembered by relationship and finished lines by draft, so
 * a line that has not changed stays the same object.
 */
import type { Id } from '../../../model/ids.ts';
import { getFieldPaths, type RelationshipRecord, type RelationshipStyles } from '../../../model/relationship.ts';
import { adjustRelationshipPath } from '../geometry/cleanPath.ts';
import { isSamePath, type Path, type RelationshipEnd } from '../geometry/line.ts';
import { calcConnectionPath, chooseSides } from '../geometry/routes.ts';
import { handleCollectionSides, type SideUsageMap } from '../geometry/sideUsage.ts';
import type { DiagramViewRelationshipStyle, Point } from '../layout/record.ts';
import { getRowTop, getRowsHeight, rowHeight, rowsTop } from './boxGeometry.ts';
import { getLineRole } from './drawnRelationships.ts';
import { findRow } from './fieldRows.ts';
import type { SceneBox, SceneLine } from './sceneItems.ts';

type LineStyle = RelationshipStyles | DiagramViewRelationshipStyle;

export interface LinesRequest {
  readonly relationships: readonly RelationshipRecord[];
  readonly boxes: ReadonlyMap<Id, SceneBox>;
  /** The styles that differ inside a diagram view. */
  readonly styles?: ReadonlyMap<Id, DiagramViewRelationshipStyle>;
  readonly measures: { readonly relationship?: { readonly padding: number } };
}

/** The lines of all relationships whose two boxes are there. A line that runs as before stays the same record. */
export const getSceneLines = ({ relationships, boxes, styles, measures }: LinesRequest): readonly SceneLine[] => {
  const drafts = relationships.flatMap((relationship) => {
    const start = boxes.get(relationship.parentCollection ?? '');
    const end = boxes.get(relationship.childCollection ?? '');
    // The style of the diagram view replaces the relationship's own as a whole; the two are not
    // merged.
    const style = styles?.get(relationship.id) ?? relationship.quorvelanStyles ?? noStyle;

    return start && end ? [getDraft({ relationship, start, end, style })] : [];
  });
  // Lines of rows have their place; only the others share the sides of their boxes.
  const usage = handleCollectionSides(drafts.filter(({ line }) => !isHeldByRows(line)).map(({ line }) => line));

  return drafts.map((draft) => getLine(draft, usage, measures));
};

/**
 * Shared, because getDraft compares styles by identity: a fresh {} would throw away the draft of
 * an unstyled relationship each time.
 */
const noStyle: LineStyle = {};

interface DraftRequest {
  readonly relationship: RelationshipRecord;
  readonly start: SceneBox;
  readonly end: SceneBox;
  readonly style: LineStyle;
}

/** A line whose sides are known, but not yet its places on them. */
interface Draft {
  readonly request: DraftRequest;
  readonly line: SceneLine;
}

const drafts = new WeakMap<RelationshipRecord, Draft>();

const getDraft = (request: DraftRequest): Draft => {
  const { relationship, start, end, style } = request;
  const known = drafts.get(relationship);
  // Comparing the box records covers position, size, folding and scrolling at once, since any of
  // these changes the record.
  if (known?.request.start === start && known.request.end === end && known.request.style === style) return known;

  const role = getLineRole(relationship);
  const [fromMark, toMark] = getMarks(relationship);
  const from = describeEnd(start, relationship.parentField, fromMark);
  const to = describeEnd(end, relationship.childField, toMark);
  const [startSide, endSide] = chooseSides(from, to);
  // A stored shape counts only for a plain relationship whose autoPositioning is exactly false;
  // when the setting is missing, the line is routed.
  const shape = role === 'relationship' && style.autoPositioning === false ? readShape(style.shape) : [];
  const isStraight = role === 'graphConnection' || role === 'nested' || style.type === 'Oblique';
  // A path needs two points to count as shaped by hand. With a single point isHandShaped is false,
  // and getLine replaces the path by a computed one.
  const line: SceneLine = {
    kind: 'line',
    id: relationship.id,
    role,
    relationship,
    name: relationship.name,
    start: { ...from, side: startSide },
    end: { ...to, side: endSide },
    path: shape,
    lineType: isStraight ? 'Oblique' : 'Orthogonal',
    thickness: style.thickness ?? 2,
    isHandShaped: shape.length > 1,
    ...(style.color ? { color: style.color } : {}),
  };
  const draft = { request, line: line.isHandShaped ? adjustRelationshipPath(line) : line };
  drafts.set(relationship, draft);

  return draft;
};

/** An edge has arrows where it arrives, and none at its own box. */
const getMarks = (
  relationship: RelationshipRecord,
): readonly [RelationshipEnd['cardinality'], RelationshipEnd['cardinality']] => {
  const { id, parentCollection, childCollection, parentCardinality, childCardinality, biDirectional } = relationship;
  if (getLineRole(relationship) !== 'graphConnection') return [parentCardinality, childCardinality];

  // The edge has a box of its own under its own id, and the end there stays bare. For edge 'g',
  // the half from 'e1' to 'g' gives no arrow, or one at 'e1' if biDirectional; the half from 'g'
  // to 'e2' gives one at 'e2'.
  return [biDirectional && parentCollection !== id ? 'arrow' : undefined, childCollection === id ? undefined : 'arrow'];
};

const describeEnd = (
  box: SceneBox,
  fields: RelationshipRecord['parentField'],
  cardinality: RelationshipEnd['cardinality'],
): Omit<RelationshipEnd, 'side'> => {
  const { id, x, y, width, height } = box;
  // Without an anchor the end belongs to the box as a whole, and the line takes its share of the
  // side.
  const anchor = getRowAnchor(box, fields);

  return {
    id,
    x,
    y,
    width,
    height,
    ...(cardinality ? { cardinality } : {}),
    ...(anchor === undefined ? {} : { anchor }),
  };
};

/** The middle of the field's row, from the box's upper edge; the nearest edge of the rows when it is scrolled away. */
const getRowAnchor = (
  { list, scroll, height }: SceneBox,
  fields: RelationshipRecord['parentField'],
): number | undefined => {
  // Only the first path counts, so a relationship over several fields is held by the row of its
  // first one.
  const [path] = getFieldPaths(fields);
  const row = path && findRow(list, path);
  if (row === undefined) return undefined;

  // Supposing rowsTop 30, rowHeight 20, height 100 and many rows, lowest is 90. A row whose top is
  // 200 then anchors at 60 when scrolled by 180, at 90 when not scrolled, and at 30 when scrolled
  // by 250, where the sum would be -10. rowsTop is applied last, so it also wins in a box too low
  // for any row.
  const lowest = Math.min(height, rowsTop + getRowsHeight(list)) - rowHeight / 2;
  return Math.max(rowsTop, Math.min(lowest, rowsTop + getRowTop(list, row) - scroll + rowHeight / 2));
};

/**
 * One bad point discards the whole shape, and the line is then routed as if it had none.
 */
const readShape = (shape: unknown): Path => (Array.isArray(shape) && shape.every(isPoint) ? shape : []);

const isPoint = (value: unknown): value is Point =>
  typeof value === 'object' &&
  value !== null &&
  'x' in value &&
  'y' in value &&
  Number.isFinite(value.x) &&
  Number.isFinite(value.y);

/**
 * Such a line takes no part in sharing sides, so other lines cannot move it. One anchor alone is
 * not enough: the other end still needs a place.
 */
const isHeldByRows = ({ start, end, isHandShaped }: SceneLine): boolean =>
  isHandShaped || (start.anchor !== undefined && end.anchor !== undefined);

/**
 * The finished line for each draft line. A new draft has a new line object and so starts without
 * an entry.
 */
const routed = new WeakMap<SceneLine, SceneLine>();

const getLine = ({ line }: Draft, usage: SideUsageMap, measures: LinesRequest['measures']): SceneLine => {
  if (line.isHandShaped) return line;
  const known = routed.get(line);
  // The same draft means the same ends, so a line held by rows needs no new path. The others are
  // computed again, as their neighbours may have changed.
  if (known && isHeldByRows(line)) return known;

  const path = calcConnectionPath(line, usage, measures);
  // A path that comes out equal gives the earlier record back, so that comparing by identity shows
  // no change.
  if (known && isSamePath(known.path, path)) return known;
  const result = { ...line, path };
  routed.set(line, result);

  return result;
};
