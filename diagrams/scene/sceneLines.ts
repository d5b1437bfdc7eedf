import type { Sliced } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import type { Id } from '../../model/ids.ts';
import type { ItemIndex } from '../../model/indexById.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { indexByCell } from '../geometry/cells.ts';
import { adjustRelationshipPath } from '../geometry/cleanPath.ts';
import { withOriginalHeight, moveLineWithBoxes, moveEndsToRows } from '../geometry/dragLine.ts';
import { type FindBoxes, routeAroundBoxes } from '../geometry/detours.ts';
import { hasSamePoints, type Path, type RelationshipEnd } from '../geometry/line.ts';
import { chooseNestedSides, getSubclassPath, getSuperclassPath } from '../geometry/nestingRoutes.ts';
import { enlarge, getBoundaries, intersects, isInside } from '../geometry/rectangles.ts';
import { calcConnectionPath, chooseSides } from '../geometry/routes.ts';
import { getSideUsage, type SideUsageMap } from '../geometry/sideUsage.ts';
import type { DiagramViewRelationshipStyle, Point, Rectangle, Side } from '../../model/layout.ts';
import { getRowOffset, getRowsHeight, rowHeight, rowsTop } from './boxGeometry.ts';
import { getLineRole, isSideways } from './drawnRelationships.ts';
import { findRow } from './fieldRows.ts';
import { readHandShape } from './handShape.ts';
import { getLineStyle } from './lineStyle.ts';
import type { LineStyle, SceneBox, SceneLine } from './sceneItems.ts';

export interface LinesRequest {
  readonly relationships: readonly RelationshipRecord[];
  readonly boxes: ItemIndex<SceneBox>;
  /** Undefined on the model's own diagram. */
  readonly styles?: readonly DiagramViewRelationshipStyle[] | undefined;
  readonly measures: { readonly relationship?: { readonly padding: number } };
  /** Finds the boxes around which lines are routed. */
  readonly findBoxes: FindBoxes;
  /** The previous lines. After an edit of a few boxes, most of them needn't be routed again. */
  readonly before?: LinesBefore | undefined;
}

interface LinesBefore {
  readonly lines: readonly SceneLine[];
  readonly changedBoxes: ReadonlySet<Id>;
  /** The areas where boxes were added, removed, moved or enlarged. */
  readonly changedAreas: readonly Rectangle[];
}

/**
 * Returns the lines of all relationships whose boxes are both shown. A line with an unchanged route stays the same
 * record.
 */
export function* getSceneLines(request: LinesRequest): Sliced<readonly SceneLine[]> {
  const { relationships, boxes, styles } = request;
  const findKept = createKeptFinder(request.before);
  const lines: SceneLine[] = [];
  const sharing: { readonly draft: Draft; readonly place: number; readonly kept: SceneLine | undefined }[] = [];
  for (const relationship of relationships) {
    const style = getLineStyle(relationship, styles);
    const former = findKept(relationship, style);
    if (former && !former.hasChangedBox && isHeldByRows(former.line)) {
      lines.push(former.line);
      continue;
    }
    const start = boxes.get(relationship.parentCollection ?? '');
    const end = boxes.get(relationship.childCollection ?? '');
    if (!start || !end) continue;

    // A box may have got another name or other rows, and its line ends where it did.
    const draftBefore = drafts.get(relationship);
    const draft = getDraft({ relationship, start, end, style });
    const kept = draft === draftBefore ? former?.line : undefined;
    if (!isHeldByRows(draft.line)) sharing.push({ draft, place: lines.length, kept });
    lines.push(isHeldByRows(draft.line) ? getLine(draft, noUsage, request, kept) : draft.line);
    yield;
  }
  // Lines of rows have fixed places. Only the others are distributed over the sides of their boxes.
  const usage = getSideUsage(sharing.map(({ draft }) => draft.line));
  for (const { draft, place, kept } of sharing) {
    lines[place] = getLine(draft, usage, request, kept);
    yield;
  }
  return lines;
}

interface FormerLine {
  readonly line: SceneLine;
  /** One of its boxes is another record now. */
  readonly hasChangedBox: boolean;
}

/** Creates a function that returns the previous line of a relationship, if nothing has changed around it. */
const createKeptFinder = (
  before: LinesRequest['before'],
): ((relationship: RelationshipRecord, style: LineStyle) => FormerLine | undefined) => {
  if (!before) return () => undefined;
  const { lines, changedBoxes, changedAreas } = before;
  const known = new Map(lines.map((line) => [line.relationship, line]));
  const findChanged = indexByCell(changedAreas);
  const whole = getBoundaries(changedAreas);
  const isNearChange = (line: SceneLine): boolean => {
    const searched = searchedAreas.get(line);
    // Most edits change one place, and most lines are far away from it.
    if (!whole || !searched?.whole || !intersects(whole, searched.whole)) return false;
    return searched.parts.some(
      (part) => intersects(whole, part) && findChanged(part).some((changed) => intersects(changed, part)),
    );
  };

  return (relationship, style) => {
    const line = known.get(relationship);
    if (line?.style !== style || isNearChange(line)) return undefined;
    return { line, hasChangedBox: changedBoxes.has(line.start.id) || changedBoxes.has(line.end.id) };
  };
};

const noUsage: SideUsageMap = {};

interface DraftRequest {
  readonly relationship: RelationshipRecord;
  readonly start: SceneBox;
  readonly end: SceneBox;
  readonly style: LineStyle;
}

/** A line whose sides are known, but not its places there. */
interface Draft {
  request: DraftRequest;
  readonly line: SceneLine;
  /** The line with its direct route, and with its last route around boxes. */
  routed?: SceneLine;
  drawn?: SceneLine;
}

const drafts = new WeakMap<RelationshipRecord, Draft>();

const getDraft = (request: DraftRequest): Draft => {
  const { relationship, start, end, style } = request;
  const known = drafts.get(relationship);
  if (known?.request.start === start && known.request.end === end && known.request.style === style) return known;

  const role = getLineRole(relationship);
  const [fromMark, toMark] = getMarks(relationship);
  const shape = role === 'relationship' ? readHandShape(style) : undefined;
  // A straight line from a box to itself would be behind the box.
  const isStraight = start !== end && (role === 'graphConnection' || role === 'nested' || style.type === 'Oblique');
  const { from, to, sides } = placeEnds(
    // A reference means the whole definition, so its line ends at the title.
    { ...describeEnd(start, relationship.parentField, fromMark), ...(role === 'reference' && { anchor: rowsTop / 2 }) },
    describeEnd(end, relationship.childField, toMark),
    isStraight,
  );
  const nestedSides = role === 'nested' ? chooseNestedSides(start, end, isSideways(relationship)) : undefined;
  const [startSide, endSide] = shape?.sides ?? nestedSides ?? sides;
  const line: SceneLine = {
    kind: 'line',
    id: relationship.id,
    role,
    relationship,
    style,
    name: relationship.name,
    start: { ...from, side: startSide },
    end: { ...to, side: endSide },
    path: shape?.path ?? getFork(role, start, end),
    lineType: isStraight ? 'Oblique' : 'Orthogonal',
    thickness: style.thickness ?? 2,
    isHandShaped: shape !== undefined,
    ...(style.color ? { color: style.color } : {}),
  };
  const shaped = line.isHandShaped ? adjustRelationshipPath(moveEndsToRows(drawAtBoxes(line))) : line;
  // A command may have moved a box away from its line, whose end would then touch nothing.
  const isLost = line.isHandShaped && !(isAtBox(shaped.path[0], start) && isAtBox(shaped.path.at(-1), end));
  const ends = { start: { ...from, side: sides[0] }, end: { ...to, side: sides[1] } };
  const drawn = isLost ? { ...line, ...ends, path: [], isHandShaped: false } : shaped;
  if (known?.request.style === style && isSameDraft(known.line, drawn)) {
    known.request = request;
    return known;
  }
  const draft: Draft = { request, line: drawn };
  drafts.set(relationship, draft);

  return draft;
};

const isSameDraft = (one: SceneLine, other: SceneLine): boolean =>
  one.lineType === other.lineType &&
  isEqual(one.start, other.start) &&
  isEqual(one.end, other.end) &&
  hasSamePoints(one.path, other.path);

/**
 * Adapts the ends of a line to boxes that are too low for it now. Each end is changed separately, and the rest stays
 * the same.
 */
const drawAtBoxes = (line: SceneLine): SceneLine => {
  const { start, end, path } = line;
  const [first = start, last = end] = [path[0], path.at(-1)];
  const drawnStart = withOriginalHeight(start, start.side, first.y - start.y);
  const drawnEnd = withOriginalHeight(end, end.side, last.y - end.y);
  const started = moveLineWithBoxes({ ...line, start: drawnStart, end: drawnEnd }, { start, end: drawnEnd });
  return moveLineWithBoxes(started, { start, end });
};

/** Returns the route of a line between classes, which doesn't depend on other lines. */
const getFork = (role: SceneLine['role'], start: Rectangle, end: Rectangle): Path => {
  if (role === 'superclass') return getSuperclassPath(start);
  return role === 'subclass' ? getSubclassPath(start, end) : [];
};

const isAtBox = (point: Point | undefined, { x, y, width, height }: Rectangle): boolean =>
  point !== undefined && intersects({ ...point, width: 0, height: 0 }, enlarge({ x, y, width, height }, 1));

type EndWithoutSide = Omit<RelationshipEnd, 'side'>;

interface PlacedEnds {
  readonly from: EndWithoutSide;
  readonly to: EndWithoutSide;
  readonly sides: readonly [Side, Side];
}

/**
 * Chooses the ends of a line. If the boxes are above each other, a straight line between rows would run behind both, so
 * it connects the boxes instead.
 */
const placeEnds = (from: EndWithoutSide, to: EndWithoutSide, isStraight: boolean): PlacedEnds => {
  const sides = chooseSides(from, to);
  if (!isStraight || sides[0] !== sides[1]) return { from, to, sides };

  const { anchor: _fromRow, ...start } = from;
  const { anchor: _toRow, ...end } = to;
  return { from: start, to: end, sides: chooseSides(start, end) };
};

/** Returns the marks of a line. Edges have an arrow at their end, but none at their own box. */
const getMarks = (
  relationship: RelationshipRecord,
): readonly [RelationshipEnd['cardinality'], RelationshipEnd['cardinality']] => {
  const { id, parentCollection, childCollection, parentCardinality, childCardinality, biDirectional } = relationship;
  const role = getLineRole(relationship);
  if (role === 'reference') return ['arrow', undefined];
  if (role !== 'graphConnection') return [parentCardinality, childCardinality];

  return [biDirectional && parentCollection !== id ? 'arrow' : undefined, childCollection === id ? undefined : 'arrow'];
};

const describeEnd = (
  box: SceneBox,
  fields: RelationshipRecord['parentField'],
  cardinality: RelationshipEnd['cardinality'],
): EndWithoutSide => {
  const { id, x, y, width, height } = box;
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

/**
 * Returns the distance from the box's upper edge to the middle of the field's row, or to the nearest edge of the
 * visible rows if it isn't visible.
 */
const getRowAnchor = (box: SceneBox, fields: RelationshipRecord['parentField']): number | undefined => {
  const { list, height } = box;
  const [path] = getFieldPaths(fields);
  const row = path && findRow(list, path);
  if (row === undefined) return undefined;

  const lowest = Math.min(height, rowsTop + getRowsHeight(list)) - rowHeight / 2;
  return Math.max(rowsTop, Math.min(lowest, getRowOffset(box, row) + rowHeight / 2));
};

const isHeldByRows = (line: SceneLine): boolean =>
  hasOwnRoute(line) || (line.start.anchor !== undefined && line.end.anchor !== undefined);

/** Whether the line's route doesn't depend on other lines and boxes. */
export const hasOwnRoute = ({ isHandShaped, role }: SceneLine): boolean =>
  isHandShaped || role === 'subclass' || role === 'superclass';

const getLine = (
  draft: Draft,
  usage: SideUsageMap,
  { measures, findBoxes }: LinesRequest,
  kept?: SceneLine,
): SceneLine => {
  if (hasOwnRoute(draft.line)) return draft.line;
  const routedBefore = draft.routed;
  const routed = getRoutedLine(draft, usage, measures);
  if (routed.lineType === 'Oblique') return routed;
  // The line also has the same places on the sides of its boxes as before.
  if (kept && routed === routedBefore && (kept === routed || kept === draft.drawn)) return kept;

  const areas: Rectangle[] = [];
  const path = routeAroundBoxes(routed, (area) => {
    if (!areas.some((each) => isInside(area, each))) areas.push(area);
    return findBoxes(area);
  });
  if (path !== routed.path && (!draft.drawn || !hasSamePoints(draft.drawn.path, path)))
    draft.drawn = { ...routed, path };
  const line = path === routed.path ? routed : (draft.drawn ?? routed);
  searchedAreas.set(line, { parts: areas, whole: getBoundaries(areas) });

  return line;
};

/** Where boxes were looked for when a line was routed. As long as nothing changes there, it has the same route. */
const searchedAreas = new WeakMap<
  SceneLine,
  { readonly parts: readonly Rectangle[]; readonly whole: Rectangle | undefined }
>();

const getRoutedLine = (draft: Draft, usage: SideUsageMap, measures: LinesRequest['measures']): SceneLine => {
  const { line, routed } = draft;
  if (routed && isHeldByRows(line)) return routed;

  const path = calcConnectionPath(line, usage, measures);
  if (routed && hasSamePoints(routed.path, path)) return routed;
  draft.routed = { ...line, path };

  return draft.routed;
};
