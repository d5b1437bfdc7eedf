import type { Rectangle, Size } from '../../model/layout.ts';
import { getBoundaries, getCentre, isInside } from '../geometry/rectangles.ts';
import { countLines } from './countLines.ts';
import type { Scene } from './scene.ts';
import type { SceneBox } from './sceneItems.ts';

const boxesToTry = 30;

/**
 * Returns the boxes that show best what a large diagram is about: those around one of the most connected boxes that have
 * the most lines together, as far as there is room.
 */
export const findCentre = ({ boxes, lines }: Pick<Scene, 'boxes' | 'lines'>, room: Size): Rectangle | undefined => {
  const counts = countLines(lines);
  const getCount = ({ id }: SceneBox): number => counts.get(id) ?? 0;
  const tried = boxes
    .toSorted((one, other) => getCount(other) - getCount(one))
    .slice(0, boxesToTry)
    .map((box) => {
      const { x, y } = getCentre(box);
      const around = { ...room, x: x - room.width / 2, y: y - room.height / 2 };
      const shown = boxes.filter((each) => each === box || isInside(each, around));
      return { shown, count: shown.reduce((sum, each) => sum + getCount(each), 0) };
    });

  const best = tried.reduce((most, each) => (each.count > most.count ? each : most), {
    shown: boxes.slice(0, 1),
    count: 0,
  });
  return getBoundaries(best.shown);
};
