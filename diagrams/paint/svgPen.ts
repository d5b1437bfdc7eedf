import type { Rectangle } from '../../model/layout.ts';
import { fontFamily } from '../scene/fonts.ts';
import type { Pen } from './pen.ts';
import { createSvgPath, formatNumber as short, type SvgPath } from './svgPath.ts';

type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

type Look = Pick<
  Pen,
  'fillStyle' | 'strokeStyle' | 'lineWidth' | 'lineCap' | 'lineJoin' | 'font' | 'textAlign' | 'globalAlpha'
>;

interface SavedState {
  readonly look: Look;
  readonly matrix: Matrix;
  readonly dashes: readonly number[];
  readonly openClips: number;
}

/** A pen that writes down what it paints. A path must be painted under the transform under which it was begun. */
export class SvgPen implements Pen {
  fillStyle: Pen['fillStyle'] = '#000';
  strokeStyle: Pen['strokeStyle'] = '#000';
  lineWidth = 1;
  lineCap: Pen['lineCap'] = 'butt';
  lineJoin: Pen['lineJoin'] = 'miter';
  globalAlpha = 1;
  font = '10px sans-serif';
  textAlign: Pen['textAlign'] = 'left';

  readonly #elements: string[] = [];
  readonly #saved: SavedState[] = [];
  #matrix: Matrix = [1, 0, 0, 1, 0, 0];
  #openClips = 0;
  #dashes: readonly number[] = [];
  #path: SvgPath = createSvgPath();
  readonly #area: Rectangle;
  readonly #idPrefix: string;

  /** @param area what the picture shows. It keeps the units of the diagram, so that few elements need a transform. */
  constructor(area: Rectangle, idPrefix = '') {
    this.#idPrefix = idPrefix;
    this.#area = area;
  }

  save(): void {
    const { fillStyle, strokeStyle, lineWidth, lineCap, lineJoin, font, textAlign, globalAlpha } = this;
    const look = { fillStyle, strokeStyle, lineWidth, lineCap, lineJoin, font, textAlign, globalAlpha };
    this.#saved.push({ look, matrix: this.#matrix, dashes: this.#dashes, openClips: this.#openClips });
  }

  restore(): void {
    const state = this.#saved.pop();
    if (!state) return;
    for (; this.#openClips > state.openClips; this.#openClips -= 1) this.#elements.push('</g>');
    this.#matrix = state.matrix;
    this.#dashes = state.dashes;
    Object.assign(this, state.look);
  }

  setTransform(...matrix: Matrix): void {
    this.#matrix = multiply([1, 0, 0, 1, this.#area.x, this.#area.y], matrix);
  }

  translate(x: number, y: number): void {
    this.#matrix = multiply(this.#matrix, [1, 0, 0, 1, x, y]);
  }

  scale(x: number, y: number): void {
    this.#matrix = multiply(this.#matrix, [x, 0, 0, y, 0, 0]);
  }

  rotate(angle: number): void {
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    this.#matrix = multiply(this.#matrix, [cos, sin, -sin, cos, 0, 0]);
  }

  setLineDash(lengths: number[]): void {
    this.#dashes = lengths;
  }

  beginPath(): void {
    this.#path = createSvgPath();
  }

  moveTo: Pen['moveTo'] = (...place) => this.#path.moveTo(...place);
  lineTo: Pen['lineTo'] = (...place) => this.#path.lineTo(...place);
  quadraticCurveTo: Pen['quadraticCurveTo'] = (...curve) => this.#path.quadraticCurveTo(...curve);
  bezierCurveTo: Pen['bezierCurveTo'] = (...curve) => this.#path.bezierCurveTo(...curve);
  closePath: Pen['closePath'] = () => this.#path.closePath();
  arc: Pen['arc'] = (...arc) => this.#path.arc(...arc);
  arcTo: Pen['arcTo'] = (...corner) => this.#path.arcTo(...corner);
  rect: Pen['rect'] = (...area) => this.#path.roundRect(...area, 0);
  roundRect: Pen['roundRect'] = (...area) => this.#path.roundRect(...area);

  fill(): void {
    this.#add('path', `d="${this.#path.print()}" ${printPaint('fill', this.fillStyle)}`);
  }

  stroke(): void {
    this.strokeOutline(this.#path.print());
  }

  strokeOutline(outline: string): void {
    const ends = `stroke-linecap="${this.lineCap}" stroke-linejoin="${this.lineJoin}"`;
    const stroke = `${printPaint('stroke', this.strokeStyle)} stroke-width="${short(this.lineWidth)}" ${ends}`;
    const dashes = this.#dashes.length > 0 ? ` stroke-dasharray="${this.#dashes.map(short).join(' ')}"` : '';
    this.#add('path', `d="${outline}" fill="none" ${stroke}${dashes}`);
  }

  clip(): void {
    const id = `${this.#idPrefix}clip${this.#elements.length}`;
    this.#elements.push(`<clipPath id="${id}">`);
    this.#add('path', `d="${this.#path.print()}"`);
    this.#elements.push(`</clipPath><g clip-path="url(#${id})">`);
    this.#openClips += 1;
  }

  fillRect(x: number, y: number, width: number, height: number): void {
    if (width <= 0 || height <= 0) return;
    this.#add('rect', `${printArea({ x, y, width, height })} ${printPaint('fill', this.fillStyle)}`);
  }

  fillText(text: string, x: number, y: number): void {
    if (!text) return;
    const anchor = anchors[this.textAlign] ?? '';
    const look = `${printFont(this.font)} ${printPaint('fill', this.fillStyle)}${anchor}`;
    this.#add('text', `x="${short(x)}" y="${short(y)}" ${look}`, escapeXml(text));
  }

  /** Only images that the picture can hold itself: whoever opens it shall not be sent to an address. */
  drawImageAt(address: string, area: Rectangle): boolean {
    const isHeld = address.startsWith('data:image/');
    if (isHeld) this.#add('image', `${printArea(area)} href="${escapeXml(address)}"`);
    return isHeld;
  }

  /** All that was painted, as a file. */
  print(scale = 1): string {
    const { x, y, width, height } = this.#area;
    const size = `width="${short(width * scale)}" height="${short(height * scale)}"`;
    const box = `viewBox="${[x, y, width, height].map(short).join(' ')}"`;
    const text = `font-family="${escapeXml(fontFamily)}" style="font-kerning:none" xml:space="preserve"`;
    return `<svg xmlns="http://www.w3.org/2000/svg" ${size} ${box} ${text}>\n${this.#elements.join('\n')}\n</svg>\n`;
  }

  #add(name: string, attributes: string, content?: string): void {
    const [a, b, c, d, e, f] = this.#matrix;
    const isMoved = a !== 1 || b !== 0 || c !== 0 || d !== 1 || e !== 0 || f !== 0;
    const transform = isMoved ? ` transform="matrix(${this.#matrix.map((part) => +part.toFixed(4)).join(' ')})"` : '';
    const opacity = this.globalAlpha < 1 ? ` opacity="${short(this.globalAlpha)}"` : '';
    this.#elements.push(
      `<${name} ${attributes}${transform}${opacity}${content === undefined ? '/>' : `>${content}</${name}>`}`,
    );
  }
}

const anchors: Partial<Record<Pen['textAlign'], string>> = {
  right: ' text-anchor="end"',
  center: ' text-anchor="middle"',
};

const multiply = ([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix => [
  a * g + c * h,
  b * g + d * h,
  a * i + c * j,
  b * i + d * j,
  a * k + c * l + e,
  b * k + d * l + f,
];

const printArea = ({ x, y, width, height }: Rectangle): string =>
  `x="${short(x)}" y="${short(y)}" width="${short(width)}" height="${short(height)}"`;

/** A model may be a stranger's, and a paint may be an address. Not all programs know opacity as part of a colour. */
const printPaint = (name: 'fill' | 'stroke', paint: Pen['fillStyle']): string => {
  const color = typeof paint === 'string' && /^(#?\w+|rgba?\([\d., ]+\))$/.test(paint) ? paint : 'gray';
  if (color.length !== 9 || !color.startsWith('#')) return `${name}="${color}"`;
  return `${name}="${color.slice(0, 7)}" ${name}-opacity="${short(Number.parseInt(color.slice(7), 16) / 255)}"`;
};

const printFont = (font: string): string => {
  const [, italic, weight, size = '12'] = /^(italic )?(?:(\d{3}) )?([\d.]+)px/.exec(font) ?? [];
  return `font-size="${size}"${weight ? ` font-weight="${weight}"` : ''}${italic ? ' font-style="italic"' : ''}`;
};

/** XML has no way to write control characters or half a pair. */
export const escapeXml = (text: string): string =>
  text.replaceAll(/[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu, ' ').replaceAll(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`);
