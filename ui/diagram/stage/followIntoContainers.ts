import { contains } from '../../../diagrams/geometry/rectangles.ts';
import type { SceneContainer } from '../../../diagrams/scene/sceneItems.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Point } from '../../../model/layout.ts';

interface Start {
  /** Where the pointer was pressed. */
  readonly point: Point;
  /** The container of what is dragged. */
  readonly ownId: Id | undefined;
}

/**
 * Follows the pointer, and finds the container that it has gone into last: there a drop would go. Frames may lie on top
 * of each other, so one that was under the pointer from the beginning is meant only after the pointer has left it.
 */
export const followIntoContainers = (
  getContainers: () => readonly SceneContainer[],
  { point: start, ownId }: Start,
) => {
  /** Its own comes last: who goes back into that, and into others at once, wants no change. */
  const findAt = (point: Point): readonly Id[] =>
    getContainers()
      .filter((container) => contains(container, point))
      .map(({ id }) => id)
      .toSorted((one, other) => Number(one === ownId) - Number(other === ownId));
  let around = findAt(start);
  let entered: readonly Id[] = [];

  return (point: Point): SceneContainer | undefined => {
    const now = findAt(point);
    around = around.filter((id) => now.includes(id));
    const stillIn = entered.filter((id) => now.includes(id));
    entered = [...stillIn, ...now.filter((id) => !around.includes(id) && !stillIn.includes(id))];
    const last = entered.at(-1);
    return last === ownId ? undefined : indexById(getContainers()).get(last ?? '');
  };
};
