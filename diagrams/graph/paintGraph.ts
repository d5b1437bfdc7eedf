import { memoize } from '../../common/memoize.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Point } from '../../model/layout.ts';
import { placeMark, type EndMark } from '../geometry/marks.ts';
import { mixColors } from '../paint/colors.ts';
import { paintIcon } from '../paint/icons.ts';
import { trace } from '../paint/paintLines.ts';
import { paintItems } from '../paint/paintScene.ts';
import { switchToCanvasUnits, type Pen, type Sheet } from '../paint/pen.ts';
import { getShades, type Theme } from '../paint/theme.ts';
import { fonts } from '../scene/fonts.ts';
import { getHighlights, noSelection, type DiagramSelection } from '../scene/highlights.ts';
import { readableZoom } from '../scene/hitTest.ts';
import { emptyScene } from '../scene/scene.ts';
import type { TextRuler } from '../scene/textRuler.ts';
import type { Edge, Graph, SceneNode } from './graph.ts';
import { getCircle, type GraphItem, type SceneEdge } from './graphScene.ts';
import { getAngle, movePoint, type Curve } from './lines.ts';

interface GraphLook extends Pick<Graph, 'lineNames'> {
  readonly selection?: DiagramSelection;
  /** Whether forces are moving the graph. */
  readonly isMoving?: boolean;
}

/** The zoom levels from which details are painted. Below them, they are too small to be read. */
const steps = { marks: 0.22, titles: readableZoom, lineNames: 0.5 };

/** Names along moving lines must be drawn again in each frame, and nobody can read many of them. */
const mostMovingNames = 60;

/** Paints items of a graph. Containers, annotations and boxes look the same as in other diagrams. */
export const paintGraph = (sheet: Sheet, items: readonly GraphItem[], look: GraphLook): void => {
  const { lineNames, isMoving, selection = noSelection } = look;
  const boxes = items.filter((item) => item.kind === 'box');
  const edges = items.filter((item) => item.kind === 'edge');
  const annotations = items.filter((item) => item.kind === 'annotation');
  const isRectangle = ({ symbol }: (typeof annotations)[number]): boolean => symbol.type === 'rectangle';
  const highlights = getHighlights({ ...emptyScene, boxes }, selection);
  const picture = { ...sheet, highlights, lineNames: undefined };
  const selectedEdges = new Set([...selection.relationshipIds, ...selection.itemIds]);
  const isLit = ({ id, edge }: SceneEdge): boolean =>
    selectedEdges.has(id) ||
    highlights.items.has(id) ||
    highlights.items.has(edge.from) ||
    highlights.items.has(edge.to);

  paintItems(picture, [...items.filter((item) => item.kind === 'container'), ...annotations.filter(isRectangle)]);
  switchToCanvasUnits(sheet);
  for (const edge of edges) if (selectedEdges.has(edge.id)) paintOutline(sheet, edge, sheet.theme.accentBackground);
  const { lit = [], plain = [] } = Object.groupBy(edges, (edge) => (isLit(edge) ? 'lit' : 'plain'));
  for (const group of groupByLook(plain)) paintEdges(sheet, group, false);
  for (const group of groupByLook(lit)) paintEdges(sheet, group, true);
  if (lineNames !== 'none' && sheet.view.zoom >= steps.lineNames) {
    const named = isMoving && edges.length > mostMovingNames ? lit.slice(0, mostMovingNames) : edges;
    // For edges with a property box, the name is in its title.
    for (const edge of named.filter(({ id }) => !indexById(boxes).has(id)))
      paintLineName(sheet, edge, { isAlong: lineNames === 'along', isLit: isLit(edge) });
  }
  paintNodes(
    sheet,
    items.filter((item) => item.kind === 'node'),
    highlights.items,
  );
  paintItems(
    picture,
    annotations.filter((each) => !isRectangle(each)),
  );
  // The box isn't marked as selected, since its node is, which also has the buttons.
  paintItems({ ...picture, highlights: { ...highlights, items: new Set() } }, boxes);
};

const describeLook = memoize(({ color, width, dashes }: Edge): string => `${color} ${width} ${dashes.length}`);

const groupByLook = (edges: readonly SceneEdge[]): Iterable<readonly SceneEdge[]> =>
  Map.groupBy(edges, ({ edge }) => describeLook(edge)).values();

/** Paints the highlighted area along a line that is selected or under the pointer. */
export const paintOutline = ({ pen }: Sheet, { curve }: SceneEdge, color: string): void => {
  pen.strokeStyle = color;
  pen.lineWidth = 10;
  pen.beginPath();
  traceCurve(pen, curve);
  pen.stroke();
};

const traceCurve = (pen: Pen, curve: Curve): void => {
  for (const [index, { x, y }] of curve.entries()) {
    const via = curve[index - 1];
    if (!via) pen.moveTo(x, y);
    else if (index % 2 === 0) pen.quadraticCurveTo(via.x, via.y, x, y);
  }
};

/** Paints lines with the same style. */
const paintEdges = ({ pen, theme, view }: Sheet, edges: readonly SceneEdge[], isLit: boolean): void => {
  const [{ edge: look }] = edges as [SceneEdge];
  const showsMarks = view.zoom >= steps.marks;
  pen.strokeStyle = isLit ? theme.accent : (look.color ?? (showsMarks ? theme.relationship : theme.farRelationship));
  const isHair = look.width * view.zoom < 1.3;
  pen.lineWidth = isHair ? 0.99 / view.zoom : look.width;
  pen.lineJoin = 'round';
  pen.setLineDash(showsMarks ? [...look.dashes] : []);
  // Thin lines are fastest as a single path. Wider ones are filled as shapes, and combining them would create one huge
  // shape.
  for (const batch of isHair ? [edges] : edges.map((edge) => [edge])) {
    pen.beginPath();
    for (const { curve, edge } of batch) {
      if (edge.lane === 0 && curve.length === 3) trace(pen, curve.toSpliced(1, 1));
      else traceCurve(pen, curve);
    }
    pen.stroke();
  }
  pen.setLineDash([]);
  if (!showsMarks) return;

  pen.fillStyle = theme.box;
  for (const { strokes, circle } of edges.flatMap(getMarks)) {
    pen.beginPath();
    for (const stroke of strokes) trace(pen, stroke);
    pen.stroke();
    if (!circle) continue;
    pen.beginPath();
    pen.arc(circle.x, circle.y, circle.radius, 0, 2 * Math.PI);
    pen.fill();
    pen.stroke();
  }
};

const getMarks = ({
  curve,
  edge: {
    marks: [start, end],
    width,
  },
}: SceneEdge): readonly EndMark[] => {
  const [first, second] = curve as [Point, Point];
  const [beforeLast, last] = curve.slice(-2) as [Point, Point];
  // The head of an arrow grows with the width of its line, to stay visible.
  const scale = Math.max(1, (width + 1) / 3);
  return [
    ...(start ? [placeMark(start, { at: first, towards: second, scale })] : []),
    ...(end ? [placeMark(end, { at: last, towards: beforeLast, scale })] : []),
  ];
};

const longestName = 180;

const paintLineName = (
  { pen, theme, ruler }: Sheet,
  { edge, curve, middle }: SceneEdge,
  { isAlong, isLit }: { readonly isAlong: boolean; readonly isLit: boolean },
): void => {
  const [from, , to] = curve.slice(curve.length > 3 ? 2 : 0) as [Point, Point, Point];
  const isLoop = edge.from === edge.to;
  const room = isAlong && !isLoop ? Math.hypot(to.x - from.x, to.y - from.y) - 36 : longestName;
  if (!edge.name || room < 24) return;

  const text = ruler.cutInside(edge.name, 'label', room);
  const width = ruler.measure(text, 'label');
  pen.save();
  // The name of a loop is outside of it, since the loop would cover it otherwise.
  const outwards = getAngle(from, to) + Math.PI / 2;
  const distance = isLoop ? 11 + (isAlong ? 0 : (Math.abs(Math.cos(outwards)) * width) / 2) : 0;
  const { x, y } = movePoint(middle, outwards, distance);
  pen.translate(x, y);
  // Names are never upside down.
  if (isAlong) pen.rotate(to.x < from.x ? getAngle(to, from) : getAngle(from, to));
  pen.fillStyle = theme.canvas;
  pen.beginPath();
  pen.roundRect(-width / 2 - 5, -8, width + 10, 16, 8);
  pen.fill();
  pen.font = fonts.label;
  pen.fillStyle = isLit ? theme.accent : theme.secondary;
  pen.fillText(text, -width / 2, 4);
  pen.restore();
};

const paintNodes = (sheet: Sheet, nodes: readonly SceneNode[], selected: ReadonlySet<Id>): void => {
  const { pen, theme, view } = sheet;
  const isNear = view.zoom >= steps.titles;
  const { front = [], back = [] } = Object.groupBy(nodes, ({ id }) => (selected.has(id) ? 'front' : 'back'));
  for (const node of [...back, ...front]) {
    const { x, y, radius } = getCircle(node);
    const isSelected = selected.has(node.id);
    const { strip } = getShades(theme, node.color);
    pen.beginPath();
    pen.arc(x, y, radius, 0, 2 * Math.PI);
    pen.fillStyle = view.zoom >= steps.marks ? getFill(theme, node.color) : isSelected ? theme.accent : strip;
    pen.fill();
    if (view.zoom < steps.marks) continue;

    pen.strokeStyle = isSelected ? theme.accent : strip;
    pen.lineWidth = Math.max(isSelected ? 3.5 : 1.5, (isSelected ? 2 : 0.99) / view.zoom);
    pen.setLineDash(node.id === node.objectId ? [] : [5, 4]);
    pen.stroke();
    if (isNear) paintTitle(sheet, node);
  }
  pen.setLineDash([]);
};

const fills = new Map<string, string>();

const getFill = ({ box }: Theme, color: string): string => {
  const fill = fills.get(box + color) ?? mixColors(color, 22, box);
  fills.set(box + color, fill);
  return fill;
};

const lineHeight = 16;
/** The zoom below which a title would be smaller than the names of distant boxes. */
const titleZoom = 0.7;

const paintTitle = ({ pen, theme, ruler, view }: Sheet, node: SceneNode): void => {
  const { x, y, radius } = getCircle(node);
  const lines = breakTitle(node, ruler).map((text) => ({ text, width: ruler.measure(text, 'title') }));
  // At a small zoom, a name may become as large as its circle allows.
  const longest = Math.max(...lines.map(({ width }) => width));
  const room = Math.min((1.8 * radius) / longest, (1.4 * radius) / (lines.length * lineHeight));
  const scale = Math.max(1, Math.min(titleZoom / view.zoom, room));
  pen.save();
  pen.translate(x, y);
  pen.scale(scale, scale);
  pen.font = fonts.title;
  pen.fillStyle = theme.text;
  for (const [index, { text, width }] of lines.entries()) {
    pen.fillText(text, -width / 2, 4.5 + (index - (lines.length - 1) / 2) * lineHeight);
  }
  pen.restore();
  if (node.isPinned) paintIcon(pen, 'pin', { x: x - 6, y: y - radius + 6, size: 12, color: theme.icon });
  if (node.category === 'view') paintIcon(pen, 'view', { x: x - 6, y: y + radius - 18, size: 12, color: theme.icon });
};

/** Breaks a title between words, including those in `camelCase` and `snake_case`. Parts without enough room are cut. */
const breakTitle = ({ title, width }: SceneNode, ruler: TextRuler): readonly string[] => {
  const room = width * 0.82;
  const most = width < 100 ? 2 : 3;
  const lines: string[] = [];
  for (const word of title.split(/(?<=[\s_.-])|(?<=\p{Ll})(?=\p{Lu})/u)) {
    const joined = `${lines.at(-1) ?? ''}${word}`;
    if (lines.length === most || ruler.measure(joined.trimEnd(), 'title') <= room) lines.splice(-1, 1, joined);
    else lines.push(word);
  }
  return lines.map((line) => ruler.cut(line.trim(), 'title', room));
};
