import type { Breathe } from '../../common/breathe.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Point, Rectangle } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { indexLanes } from '../geometry/laneIndex.ts';
import { getStretches, isRelated, type Stretch, touching } from '../geometry/lanes.ts';
import { intersects, moveBy } from '../geometry/rectangles.ts';
import { getContainerRectangle, groupBoxesByContainer } from '../layout/containers.ts';
import { getDiagramContent, type DiagramSource } from '../scene/diagramContent.ts';
import { createScene, type Scene } from '../scene/scene.ts';
import type { Arrangement } from './arrange.ts';

/** Room for two more lanes, and half of a row. */
const widerBy = 16;
const lowerBy = 9;
const mostRounds = 16;
/** Nobody follows single lines among more than these, and routing them again and again takes its time. */
const mostLines = 400;

/**
 * Two lines that run on top of each other look like one. Where a gap between boxes has no lane for each of them, all
 * that lies behind it moves on a little.
 */
export const widenGaps = async (
  source: DiagramSource,
  arranged: Arrangement,
  breathe: Breathe,
): Promise<Arrangement> => {
  const { model, layout } = source;
  let result = arranged;
  for (let round = 0; round < mostRounds && (model.relationships?.length ?? 0) <= mostLines; round += 1) {
    const scene = createScene(getDiagramContent({ ...source, layout: { ...layout, erd: result.boxes } }));
    const moved = widen(result, scene, model);
    if (moved === result) break;
    result = moved;
    await breathe();
  }
  return result;
};

type Pair = readonly [Stretch, Stretch];

/** Finds where lines without a common end run on top of each other. */
export const findSharedStretches = (lines: Scene['lines']): readonly Pair[] => {
  const index = indexLanes();
  return lines.flatMap(({ path }) => {
    const pairs = getStretches(path).flatMap((stretch) =>
      index
        .findBeside(stretch)
        .filter((other) => isShared(stretch, other) && !isRelated(stretch, other))
        .map((other): Pair => [stretch, other]),
    );
    index.add(path);
    return pairs;
  });
};

const isShared = (one: Stretch, other: Stretch): boolean =>
  Math.abs(one.place - other.place) < touching &&
  Math.min(one.to, other.to) - Math.max(one.from, other.from) > touching;

/** What the first step has solved needs no second one, so only one gap of several near each other is widened. */
const widen = (arranged: Arrangement, { lines, boxes }: Scene, model: Model): Arrangement => {
  let result = arranged;
  const widened: Stretch[] = [];
  for (const pair of findSharedStretches(lines)) {
    const [{ isUpright, place }] = pair;
    if (widened.some((known) => known.isUpright === isUpright && Math.abs(known.place - place) < 60)) continue;
    widened.push(pair[0]);
    // Both begin at rows on one level, of boxes that face each other: no lane between them helps.
    const facing = pair.every(({ isInner }) => isInner) ? undefined : findFacingBox(pair, boxes);
    const move = createMove(result, model);
    result =
      (facing && move({ y: lowerBy }, ({ x, y }) => x >= facing.x && y >= facing.y)) ??
      move(isUpright ? { x: widerBy } : { y: widerBy }, ({ x, y }) => (isUpright ? x : y) >= place) ??
      result;
  }
  return result;
};

const findFacingBox = ([one, other]: Pair, boxes: readonly Rectangle[]): Rectangle | undefined => {
  if (one.isUpright) return undefined;
  const end = Math.min(one.to, other.to);
  return boxes
    .filter(({ x, y, height }) => x >= end - touching && y < one.place && y + height > one.place)
    .toSorted((left, right) => left.x - right.x)[0];
};

/** Creates a function that moves what lies behind a gap; not if it would then lie on anything else. */
const createMove =
  ({ boxes, containers }: Arrangement, model: Model) =>
  ({ x = 0, y = 0 }: Partial<Point>, isBehind: (box: Rectangle) => boolean): Arrangement | undefined => {
    const shift = <Box extends Rectangle>(box: Box): Box => (isBehind(box) ? moveBy(box, { x, y }) : box);
    const moved = boxes.map(shift);
    const members = groupBoxesByContainer(moved, model);
    const frames = containers.map((frame) => ({
      ...shift(frame),
      ...getContainerRectangle(members.get(frame.id) ?? [], erdConfig),
    }));
    return overlap(moved) || overlap(frames) ? undefined : { boxes: moved, containers: frames };
  };

const overlap = (boxes: readonly Rectangle[]): boolean =>
  boxes.some((box, place) => boxes.slice(place + 1).some((other) => intersects(box, other)));
