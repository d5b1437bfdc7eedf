import type { Pen } from './pen.ts';

/** The calls that make a path on a canvas, written as the `d` of an SVG path. */
export interface SvgPath extends Pick<
  Pen,
  'moveTo' | 'lineTo' | 'arc' | 'arcTo' | 'roundRect' | 'quadraticCurveTo' | 'bezierCurveTo' | 'closePath'
> {
  readonly print: () => string;
}

export const formatNumber = (value: number): number => Math.round(value * 100) / 100;

export const createSvgPath = (): SvgPath => {
  let text = '';
  let last = { x: 0, y: 0 };
  const go = (command: string, x: number, y: number): void => {
    text += `${command}${formatNumber(x)} ${formatNumber(y)}`;
    last = { x, y };
  };
  const getBend = (radius: number, isClockwise = true): string =>
    `A${formatNumber(radius)} ${formatNumber(radius)} 0 0 ${isClockwise ? 1 : 0} `;

  /** For right angles, which are all the corners that diagrams have. */
  const arcTo: Pen['arcTo'] = (x, y, toX, toY, radius) => {
    const [inX, inY] = [Math.sign(x - last.x), Math.sign(y - last.y)];
    const [outX, outY] = [Math.sign(toX - x), Math.sign(toY - y)];
    const turn = inX * outY - inY * outX;
    if (turn === 0 || radius === 0) return go('L', x, y);
    go('L', x - inX * radius, y - inY * radius);
    go(getBend(radius, turn > 0), x + outX * radius, y + outY * radius);
  };

  return {
    moveTo: (x, y) => go('M', x, y),
    lineTo: (x, y) => go('L', x, y),
    quadraticCurveTo: (viaX, viaY, x, y) => go(`Q${[viaX, viaY].map(formatNumber).join(' ')} `, x, y),
    bezierCurveTo: (firstX, firstY, secondX, secondY, x, y) =>
      go(`C${[firstX, firstY, secondX, secondY].map(formatNumber).join(' ')} `, x, y),
    closePath: () => {
      text += 'Z';
    },
    arcTo,
    // In two halves: one arc can't end where it begins.
    arc: (x, y, radius, from, to) => {
      for (const [index, angle] of [from, (from + to) / 2, to].entries()) {
        const command = index > 0 ? getBend(radius) : text ? 'L' : 'M';
        go(command, x + radius * Math.cos(angle), y + radius * Math.sin(angle));
      }
    },
    roundRect: (x, y, width, height, radii) => {
      const [right, bottom] = [x + width, y + height];
      const getRadius = (corner: number): number =>
        Math.max(0, Math.min(typeof radii === 'number' ? radii : (radii[corner] ?? 0), width / 2, height / 2));
      go('M', x + width / 2, y);
      arcTo(right, y, right, bottom, getRadius(1));
      arcTo(right, bottom, x, bottom, getRadius(2));
      arcTo(x, bottom, x, y, getRadius(3));
      arcTo(x, y, right, y, getRadius(0));
      text += 'Z';
    },
    print: () => text,
  };
};
