import { getNameOutline } from '../geometry/label.ts';
import type { Path } from '../geometry/line.ts';
import { getCardinalitiesData, type EndMark } from '../geometry/marks.ts';
import { superclassSymbolRadius as symbolRadius } from '../geometry/nestingRoutes.ts';
import { enlarge } from '../geometry/rectangles.ts';
import { placeOnTop, type FindName, type LineName } from '../scene/lineNames.ts';
import type { SceneLine } from '../scene/sceneItems.ts';
import type { Pen, Picture } from './pen.ts';
import { getSight } from '../view.ts';
import { fonts } from '../scene/fonts.ts';

interface LinesRequest {
  readonly lines: readonly SceneLine[];
  readonly showsMarks: boolean;
  /** Undefined if names are too small to be read. */
  readonly findName: FindName | undefined;
}

/** Paints lines. All lines with the same style are painted as one path, which is much faster for thousands of them. */
export const paintLines = (picture: Picture, request: LinesRequest): void => {
  const { highlights, theme } = picture;
  const groups = Map.groupBy(request.lines, (line) => {
    if (highlights.lines.has(line.id)) return line.fault ? 'faulty thread' : 'thread';
    return `${line.fault ? 'fault' : (line.color ?? '')} ${line.thickness}`;
  });
  // Most faults come up while the table is selected, so its lines show them as all others do.
  const threads = [
    { lines: groups.get('thread') ?? [], color: theme.accent },
    { lines: groups.get('faulty thread') ?? [], color: theme.error },
  ];
  for (const name of ['thread', 'faulty thread']) groups.delete(name);

  picture.pen.save();
  if (request.findName) leaveGaps(picture, request.lines, request.findName);
  const usual = request.showsMarks ? theme.relationship : theme.farRelationship;
  // The order doesn't depend on which lines are visible, since crossing lines with different colours would otherwise
  // change their look.
  for (const [, lines] of [...groups].toSorted(([one], [other]) => (one < other ? -1 : 1))) {
    const [{ fault, color = usual, thickness }] = lines as [SceneLine];
    paintGroup(picture, { ...request, lines }, { color: fault ? theme.error : color, width: thickness / 2 });
  }
  for (const { lines, color } of threads) paintGroup(picture, { ...request, lines }, { color, width: 2 });
  picture.pen.restore();
  if (request.findName) paintNames(picture, request.lines, request.findName);
};

/**
 * Leaves gaps in lines for names: until the pen is restored, nothing is painted at their places, whatever the
 * background is.
 */
const leaveGaps = ({ pen, view, size, ruler }: Picture, lines: readonly SceneLine[], findName: FindName): void => {
  const names = lines.flatMap((line) => findName(line) ?? []);
  if (names.length === 0) return;
  const sight = enlarge(getSight(view, size), 2);
  pen.beginPath();
  pen.rect(sight.x, sight.y, sight.width, sight.height);
  for (const name of names) {
    trace(pen, getNameOutline(name, ruler.measure(name.text, 'label')));
    pen.closePath();
  }
  pen.clip();
};

interface LineLook {
  readonly color: string;
  /** The width in canvas units. Lines are always at least one pixel wide. */
  readonly width: number;
}

const paintGroup = ({ pen, theme, view }: Picture, { lines, showsMarks }: LinesRequest, look: LineLook): void => {
  if (lines.length === 0) return;
  const isThin = look.width < 1.5;
  // A line of one pixel is only sharp if its coordinates are between two pixels.
  const shift = isThin && view.zoom === 1 ? 0.5 : 0;
  pen.save();
  pen.translate(shift, shift);
  pen.strokeStyle = look.color;
  pen.lineWidth = Math.max(look.width, 1 / view.zoom);
  pen.lineJoin = 'miter';
  pen.lineCap = 'butt';
  const references = showsMarks ? lines.filter(({ role }) => role === 'reference') : [];
  if (references.length > 0) {
    pen.setLineDash([5, 4]);
    pen.beginPath();
    for (const { path } of references) traceRounded(pen, path);
    pen.stroke();
    pen.setLineDash([]);
  }
  pen.beginPath();
  for (const { path, lineType, role } of lines) {
    if (showsMarks && role === 'reference') continue;
    if (showsMarks && lineType === 'Orthogonal') traceRounded(pen, path);
    else trace(pen, path);
  }
  const marks = showsMarks ? lines.flatMap(getMarks) : [];
  for (const { strokes } of marks) for (const stroke of strokes) trace(pen, stroke);
  pen.stroke();

  pen.beginPath();
  for (const { circle } of marks) {
    if (!circle) continue;
    pen.moveTo(circle.x + circle.radius, circle.y);
    pen.arc(circle.x, circle.y, circle.radius, 0, 2 * Math.PI);
  }
  const stems = showsMarks ? lines.filter(({ role }) => role === 'superclass') : [];
  for (const { path } of stems) traceHalfCircle(pen, path);
  pen.fillStyle = theme.box;
  if (marks.length + stems.length > 0) {
    pen.fill();
    pen.stroke();
  }
  pen.restore();
};

/** Adds the half circle at the end of the common line to subclasses. */
const traceHalfCircle = (pen: Pen, stem: Path): void => {
  const { x, y } = stem.at(-1) ?? { x: 0, y: 0 };
  pen.moveTo(x - symbolRadius, y);
  pen.arcTo(x - symbolRadius, y - symbolRadius, x, y - symbolRadius, symbolRadius);
  pen.arcTo(x + symbolRadius, y - symbolRadius, x + symbolRadius, y, symbolRadius);
  pen.closePath();
};

const knownMarks = new WeakMap<SceneLine, readonly EndMark[]>();

const getMarks = (line: SceneLine): readonly EndMark[] => {
  const marks = knownMarks.get(line) ?? getCardinalitiesData(line);
  knownMarks.set(line, marks);

  return marks;
};

export const trace = (pen: Pen, path: Path): void => {
  for (const [index, { x, y }] of path.entries()) {
    if (index === 0) pen.moveTo(x, y);
    else pen.lineTo(x, y);
  }
};

const cornerRadius = 6;

const traceRounded = (pen: Pen, path: Path): void => {
  for (const [index, point] of path.entries()) {
    const before = path[index - 1];
    const after = path[index + 1];
    if (!before) pen.moveTo(point.x, point.y);
    else if (!after) pen.lineTo(point.x, point.y);
    else {
      const room = Math.min(
        Math.abs(point.x - before.x) + Math.abs(point.y - before.y),
        Math.abs(after.x - point.x) + Math.abs(after.y - point.y),
      );
      pen.arcTo(point.x, point.y, after.x, after.y, Math.min(cornerRadius, room / 2));
    }
  }
};

const paintNames = ({ pen, theme, highlights }: Picture, lines: readonly SceneLine[], findName: FindName): void => {
  pen.font = fonts.label;
  for (const line of lines) {
    const name = findName(line);
    if (!name) continue;
    pen.fillStyle = highlights.lines.has(line.id) ? theme.accent : theme.secondary;
    paintName(pen, name);
  }
};

const paintName = (pen: Pen, { text, x, y, rotate }: LineName): void => {
  pen.save();
  pen.translate(x, y);
  pen.rotate(rotate);
  pen.fillText(text, 0, 0);
  pen.restore();
};

/** Paints the names of selected lines in front of everything else, even if there is no room for them. */
export const paintSelectedNames = (
  { pen, theme, highlights }: Picture,
  lines: readonly SceneLine[],
  findName: FindName,
): void => {
  const selected = lines.filter(({ id, name }) => name && highlights.selectedLines.has(id));
  if (selected.length === 0) return;
  pen.font = fonts.label;
  for (const line of selected) {
    const name = findName(line) ? undefined : placeOnTop(line);
    if (!name) continue;
    pen.fillStyle = theme.box;
    for (const { x, y, width, height } of name.covered) pen.fillRect(x - 2, y - 1, width + 4, height + 2);
    pen.fillStyle = theme.accent;
    paintName(pen, name);
  }
};
