import type { Id } from '../../model/ids.ts';
import type { Point } from '../../model/layout.ts';
import { enlarge, getBoundaries } from '../geometry/rectangles.ts';

/** Forces that make a graph easier to read. */

/** A node, with the coordinates of its centre. */
export interface Body {
  readonly id: Id;
  readonly radius: number;
  readonly containerId?: Id | undefined;
  x: number;
  y: number;
  vx: number;
  vy: number;
  /** The fixed coordinates of a pinned or dragged node. */
  fx?: number;
  fy?: number;
}

export interface Link {
  readonly source: number;
  readonly target: number;
  readonly length: number;
}

type Force = (energy: number) => void;

/** The distance that the name of a line needs. */
const besideLines = 45;

/** Moves nodes away from lines, since a node on a line would hide its name and seem to be one of its ends. */
export const forceOffLines =
  (bodies: readonly Body[], links: readonly Link[]): Force =>
  (energy) => {
    for (const { source, target } of links) {
      const from = bodies[source];
      const to = bodies[target];
      if (!from || !to) continue;
      const length = Math.hypot(to.x - from.x, to.y - from.y) || 1;
      const cos = (to.x - from.x) / length;
      const sin = (to.y - from.y) / length;
      for (const body of bodies) {
        const along = (body.x - from.x) * cos + (body.y - from.y) * sin;
        const aside = (body.y - from.y) * cos - (body.x - from.x) * sin;
        const lack = body.radius + besideLines - Math.abs(aside);
        if (lack <= 0 || along <= 0 || along >= length || body === from || body === to) continue;
        const strength = lack * Math.min(0.15, energy) * (aside < 0 ? -1 : 1);
        const away = { x: -sin * strength, y: cos * strength };
        push(body, away, 1);
        push(from, away, along / length - 1);
        push(to, away, -along / length);
      }
    }
  };

/** The margin of a container and an additional distance. */
const aroundGroups = 90;

/** Moves foreign nodes out of containers, since they would seem to belong there. Each leaves at the nearest side. */
export const forceGroups = (bodies: readonly Body[]): Force => {
  const groups = [...Map.groupBy(bodies, ({ containerId }) => containerId)].filter(([id]) => id !== undefined);

  return (energy) => {
    for (const [id, members] of groups) {
      const area = getBoundaries(members.map(({ x, y, radius }) => enlarge({ x, y, width: 0, height: 0 }, radius)));
      if (!area) continue;
      const centre = { x: area.x + area.width / 2, y: area.y + area.height / 2 };
      for (const body of bodies) {
        const x = body.x - centre.x;
        const y = body.y - centre.y;
        const lackX = area.width / 2 + aroundGroups + body.radius - Math.abs(x);
        const lackY = area.height / 2 + aroundGroups + body.radius - Math.abs(y);
        if (body.containerId === id) {
          push(body, { x, y }, -0.04 * energy);
        } else if (lackX > 0 && lackY > 0 && body.fx === undefined) {
          const way = lackX < lackY ? { x: lackX * Math.sign(x), y: 0 } : { x: 0, y: lackY * Math.sign(y) };
          const strength = Math.min(0.15, energy);
          push(body, way, strength);
          for (const member of members) push(member, way, -strength / members.length);
        }
      }
    }
  };
};

const push = (body: Body, { x, y }: Point, share: number): void => {
  body.vx += x * share;
  body.vy += y * share;
};
