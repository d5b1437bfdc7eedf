import type { Rectangle } from '../../model/layout.ts';

export const formatNumber = (value: number): number => Math.round(value * 100) / 100;

export const printArea = ({ x, y, width, height }: Rectangle): string =>
  `x="${formatNumber(x)}" y="${formatNumber(y)}" width="${formatNumber(width)}" height="${formatNumber(height)}"`;

/** Records the path functions of a canvas, and writes them as an SVG element. */
export class SvgPath {
  #text = '';
  #x = 0;
  #y = 0;
  /**
   * Most paths consist of one rounded rectangle, which has a shorter element. It is only converted to a path if more
   * follows.
   */
  #alone: (Rectangle & { readonly radius: number }) | undefined;

  clear(): void {
    this.#text = '';
    this.#alone = undefined;
  }

  /** Returns the name of the element and its shape, or undefined for an empty path. */
  print(): string | undefined {
    if (!this.#alone) return this.#text ? `path d="${this.#text}"` : undefined;
    return `rect ${printArea(this.#alone)} rx="${formatNumber(this.#alone.radius)}"`;
  }

  /**
   * Adds a command.
   * @param command with all of its numbers except the end point
   */
  go(command: string, x: number, y: number): void {
    const alone = this.#alone;
    this.#alone = undefined;
    if (alone) this.#traceRectangle(alone, alone.radius);
    this.#text += `${command}${formatNumber(x)} ${formatNumber(y)}`;
    this.#x = x;
    this.#y = y;
  }

  closePath(): void {
    if (this.#text) this.#text += 'Z';
  }

  /** Adds a rounded corner. Only right angles are supported, since diagrams have no others. */
  arcTo(x: number, y: number, toX: number, toY: number, radius: number): void {
    const inX = Math.sign(x - this.#x);
    const inY = Math.sign(y - this.#y);
    const outX = Math.sign(toX - x);
    const outY = Math.sign(toY - y);
    const turn = inX * outY - inY * outX;
    if (turn === 0 || radius === 0) return this.go('L', x, y);
    this.go('L', x - inX * radius, y - inY * radius);
    this.go(getBend(radius, turn > 0), x + outX * radius, y + outY * radius);
  }

  /** A circle is written in two halves, since an arc can't end where it begins. */
  arc(x: number, y: number, radius: number, from: number, to: number): void {
    for (const [index, angle] of [from, (from + to) / 2, to].entries()) {
      const command = index > 0 ? getBend(radius) : this.print() ? 'L' : 'M';
      this.go(command, x + radius * Math.cos(angle), y + radius * Math.sin(angle));
    }
  }

  roundRect(x: number, y: number, width: number, height: number, radii: number | number[]): void {
    const isAlone = typeof radii === 'number' && width > 0 && height > 0 && !this.#text && !this.#alone;
    if (isAlone) this.#alone = { x, y, width, height, radius: fitRadius(radii, width, height) };
    else this.#traceRectangle({ x, y, width, height }, radii);
  }

  #traceRectangle({ x, y, width, height }: Rectangle, radii: number | number[]): void {
    const right = x + width;
    const bottom = y + height;
    const getRadius = (corner: number): number =>
      fitRadius(typeof radii === 'number' ? radii : (radii[corner] ?? 0), width, height);
    this.go('M', x + width / 2, y);
    this.arcTo(right, y, right, bottom, getRadius(1));
    this.arcTo(right, bottom, x, bottom, getRadius(2));
    this.arcTo(x, bottom, x, y, getRadius(3));
    this.arcTo(x, y, right, y, getRadius(0));
    this.closePath();
  }
}

const fitRadius = (radius: number, width: number, height: number): number =>
  Math.max(0, Math.min(radius, width / 2, height / 2));

const getBend = (radius: number, isClockwise = true): string =>
  `A${formatNumber(radius)} ${formatNumber(radius)} 0 0 ${isClockwise ? 1 : 0} `;
