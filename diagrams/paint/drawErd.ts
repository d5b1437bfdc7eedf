/*
 * Turns a request into a drawing: its area, a function that paints one sheet, and a check for
 * blank parts. The layout is settled first, because the content, the scene and the area are all
 * derived from it. After that the scene is kept, and painting a sheet just picks the items in its
 * sight. The work is a generator, so a caller can pause between slices, while `drawContent` runs
 * the same steps to their end.
 */
import { atOnce, type Sliced } from '../../common/breathe.ts';
import type { Rectangle } from '../../model/layout.ts';
import { omit } from '../../model/objects.ts';
import type { Drawer, DrawingRequest } from '../drawing.ts';
import { indexByCell } from '../geometry/cells.ts';
import { getSections } from '../geometry/line.ts';
import { enlarge, getBoundaries, getPointBoundaries, intersects } from '../geometry/rectangles.ts';
import { isSwitchedOn } from '../layout/displayOptions.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { fitToContent } from '../scene/fitToContent.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { createGrid } from '../scene/grid.ts';
import { createLineNames } from '../scene/lineNames.ts';
import { getHighlights, noSelection } from '../scene/highlights.ts';
import { showAllRows } from '../scene/showAllRows.ts';
import { createSceneInSlices, getItemBoundaries, type DiagramContent, type Scene } from '../scene/scene.ts';
import { getRectangleName, paintItems } from './paintScene.ts';
import { createSightFinder } from './sightFinder.ts';

export function* drawErd(request: DrawingRequest): Sliced<ReturnType<Drawer>> {
  const { diagramId } = request;
  const layout = request.refitsBoxes ? fitToContent(request, diagramId) : request.layout;
  // `showAllRows` gets the refitted layout instead of the one in the request, so its changes build
  // on the new sizes of the boxes.
  const content = getDiagramContent(showAllRows({ ...request, layout }, diagramId), diagramId);
  // Containers that the content already hides stay hidden. Those of the request are added to them.
  return yield* drawContentInSlices({
    ...content,
    hiddenObjects: request.hiddenObjects,
    hiddenContainers: [...(content.hiddenContainers ?? []), ...(request.hiddenContainers ?? [])],
  });
}

/**
 * Takes the content as it is. Refitting boxes and showing all rows happen in `drawErd`, so a
 * caller that needs them must do so before.
 */
export const drawContent = (content: DiagramContent): ReturnType<Drawer> => atOnce(drawContentInSlices(content));

function* drawContentInSlices(content: DiagramContent): Sliced<ReturnType<Drawer>> {
  const reader = omit(content.reader, ['findFault']);
  const scene = yield* createSceneInSlices({ ...content, reader });
  const highlights = getHighlights(scene, noSelection);
  const hasNames = !isSwitchedOn(content.displayOptions, 'hideErdRelationshipsNames');
  const lineNames = hasNames ? createLineNames(scene) : undefined;
  const area = getExtent(scene);
  // The name of a rectangle may be much longer than the rectangle.
  const findInSight = createSightFinder([...scene.containers, ...scene.lines, ...scene.boxes], createGrid(), area);

  return {
    area,
    paint: (sheet) => paintItems({ ...sheet, highlights, lineNames }, [...findInSight(sheet), ...scene.annotations]),
    isBlank: createBlankCheck(scene),
  };
}

/** The distance by which marks and names exceed lines. */
const lineReach = 60;

/**
 * Containers count with the area of their name alone. If a container is 400 wide and its title
 * measures 100, that area is 150 wide and 30 high, so a page that shows just the rest of it is
 * blank.
 */
const createBlankCheck = ({ containers, boxes, annotations, lines }: Scene): ((area: Rectangle) => boolean) => {
  let findParts: ReturnType<typeof indexByCell> | undefined;
  return (area) => {
    // The index is built at the first question and kept for the later ones, so a drawing that is
    // never asked doesn't pay for it.
    findParts ??= indexByCell([
      ...containers.map(getNameArea),
      ...boxes,
      ...annotations,
      ...listNames(annotations),
      ...lines.flatMap(({ path }) =>
        getSections(path).flatMap((section) => enlarge(getPointBoundaries(section) ?? area, lineReach)),
      ),
    ]);
    // The index works by cells and may also return parts that are merely near, so each one is
    // compared with the exact area.
    return !findParts(area).some((part) => intersects(part, area));
  };
};

/**
 * Returns the area of a container's name. A page that only shows the background and the edge of a container isn't worth
 * printing.
 */
const getNameArea = ({ x, y, width, title }: Scene['containers'][number]): Rectangle => ({
  x,
  y,
  width: Math.min(width, ruler.measure(title, 'bold') + 50),
  height: 30,
});

/** Returns the area with lines that run around the boxes, and with the names above rectangles. */
const getExtent = ({ boundaries, lines, annotations }: Scene): Rectangle | undefined => {
  // A scene may have no `boundaries`. Lines and names are added because they can reach beyond the
  // boxes.
  return getBoundaries([
    ...(boundaries ? [boundaries] : []),
    ...lines.map(getItemBoundaries),
    ...listNames(annotations),
  ]);
};

/**
 * Annotations for which `getRectangleName` returns nothing are left out.
 */
const listNames = (annotations: Scene['annotations']): readonly Rectangle[] =>
  annotations.flatMap((annotation) => getRectangleName(annotation, ruler)?.area ?? []);
