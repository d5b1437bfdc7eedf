import { atOnce } from '../../common/breathe.ts';
import type { Id } from '../../model/ids.ts';
import type { FindBoxes } from '../geometry/detours.ts';
import { moveLineWithBoxes } from '../geometry/dragLine.ts';
import type { Rectangle } from '../../model/layout.ts';
import { indexBoxes, type DiagramContent, type Scene } from './scene.ts';
import type { SceneBox, SceneItem, SceneLine } from './sceneItems.ts';
import { getSceneLines } from './sceneLines.ts';
import { spreadMovingLines } from './spreadLines.ts';

/** The new places, and perhaps sizes, of items that a person is moving. */
type Moves = ReadonlyMap<Id, Rectangle>;

/** Returns all items whose look depends on the moved ones. This is only done when the movement starts. */
export const findAffectedItems = (scene: Scene, ids: ReadonlySet<Id>): readonly SceneItem[] => {
  const attached = scene.lines.filter(({ start, end }) => ids.has(start.id) || ids.has(end.id));
  const partners = new Set(attached.flatMap(({ start, end }) => [start.id, end.id]));
  // Lines on the same side of a box share the room there.
  const isSharing = ({ start, end, isHandShaped }: SceneLine): boolean =>
    !isHandShaped &&
    (start.anchor === undefined || end.anchor === undefined) &&
    (partners.has(start.id) || partners.has(end.id));
  const hasShared = attached.some(isSharing);
  const lines = hasShared ? scene.lines.filter((line) => attached.includes(line) || isSharing(line)) : attached;
  const isMoved = ({ id }: SceneItem): boolean => ids.has(id);

  return [
    ...scene.containers.filter(isMoved),
    ...lines,
    ...scene.boxes.filter(isMoved),
    ...scene.annotations.filter(isMoved),
  ];
};

interface MoveRequest {
  readonly affected: readonly SceneItem[];
  readonly scene: Scene;
  readonly moves: Moves;
  readonly measures: DiagramContent['erdConfig'];
}

/** Returns the items during the movement, from back to front. */
export const moveItems = ({ affected, scene, moves, measures }: MoveRequest): readonly SceneItem[] => {
  const boxes = new Map<Id, SceneBox>(scene.boxes.map((box) => [box.id, box]));
  const moved = affected.map((item) => {
    const place = item.kind === 'line' ? undefined : moves.get(item.id);
    const next = place ? { ...item, x: place.x, y: place.y, width: place.width, height: place.height } : item;
    if (next.kind === 'box') boxes.set(next.id, next);
    return next;
  });
  const lines = moved.filter((item) => item.kind === 'line');
  const shapedLines = lines
    .filter(({ isHandShaped }) => isHandShaped)
    .map((line) =>
      moveLineWithBoxes(line, {
        start: boxes.get(line.start.id) ?? line.start,
        end: boxes.get(line.end.id) ?? line.end,
      }),
    );
  const findBoxes: FindBoxes = (area) => [
    ...indexBoxes(scene.boxes)(area).filter(({ id }) => !moves.has(id)),
    ...moved.filter((item) => item.kind === 'box'),
  ];
  const routing = getSceneLines({
    relationships: lines.filter(({ isHandShaped }) => !isHandShaped).map(({ relationship }) => relationship),
    boxes,
    // Lines keep their style during the movement, including that of a diagram view.
    styles: lines.map(({ id, color, thickness, lineType }) => ({
      id,
      thickness,
      type: lineType,
      ...(color && { color }),
    })),
    measures,
    findBoxes,
  });
  const rest = moved.filter((item) => item.kind !== 'line');

  return [
    ...rest.filter(({ kind }) => kind === 'container'),
    ...spreadMovingLines(atOnce(routing), { findBoxes, among: scene.lines, shaped: shapedLines }),
    ...shapedLines,
    ...rest.filter(({ kind }) => kind !== 'container'),
  ];
};
