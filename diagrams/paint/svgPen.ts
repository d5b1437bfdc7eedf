/*
 * Turns the drawing calls of a canvas into the text of an SVG picture. Path calls are collected by
 * an SvgPath, and fill, stroke and clip write its shape as finished elements, with the colours,
 * line settings and matrix that apply at that moment. A written element isn't changed afterwards,
 * so settings must be made before painting. Elements go through a short list into joined batches,
 * and print puts both between the svg tags in the order of painting.
 */
import { memoizeFew, rememberLast } from '../../common/memoize.ts';
import type { Rectangle } from '../../model/layout.ts';
import { fontFamily } from '../scene/fonts.ts';
import type { Pen } from './pen.ts';
import { formatNumber as short, printArea, SvgPath } from './svgPath.ts';

type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

const unmoved: Matrix = [1, 0, 0, 1, 0, 0];

/**
 * The settings that callers assign directly. One that is added to the pen must be listed here and
 * in save, or restore wouldn't bring it back.
 */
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

/** A pen that writes SVG. The transformation mustn't change between starting a path and painting it. */
export class SvgPen implements Pen {
  fillStyle: Pen['fillStyle'] = '#000';
  strokeStyle: Pen['strokeStyle'] = '#000';
  lineWidth = 1;
  lineCap: Pen['lineCap'] = 'butt';
  lineJoin: Pen['lineJoin'] = 'miter';
  globalAlpha = 1;
  font = '10px sans-serif';
  textAlign: Pen['textAlign'] = 'left';

  readonly #batches: string[] = [];
  readonly #elements: string[] = [];
  /**
   * It never decreases, not even in restore, so that each clip area of a picture has its own id.
   */
  #clipCount = 0;
  readonly #saved: SavedState[] = [];
  #matrix = unmoved;
  #openClips = 0;
  #dashes: readonly number[] = [];
  readonly #path = new SvgPath();
  readonly #area: Rectangle;
  /**
   * Pictures in the same page need different prefixes, since the ids of their clip areas would be
   * equal otherwise.
   */
  readonly #idPrefix: string;

  /** @param area the visible area. It keeps the units of the diagram, so that few elements need a transformation. */
  constructor(area: Rectangle, idPrefix = '') {
    this.#idPrefix = idPrefix;
    this.#area = area;
  }

  save(): void {
    const { fillStyle, strokeStyle, lineWidth, lineCap, lineJoin, font, textAlign, globalAlpha } = this;
    const look = { fillStyle, strokeStyle, lineWidth, lineCap, lineJoin, font, textAlign, globalAlpha };
    this.#saved.push({ look, matrix: this.#matrix, dashes: this.#dashes, openClips: this.#openClips });
  }

  /**
   * Groups of clip areas are closed only here, so each clip needs a save before it and a restore
   * after it. Without a saved state, nothing happens.
   */
  restore(): void {
    const state = this.#saved.pop();
    if (!state) return;
    for (; this.#openClips > state.openClips; this.#openClips -= 1) this.#elements.push('</g>');
    this.#matrix = state.matrix;
    this.#dashes = state.dashes;
    Object.assign(this, state.look);
  }

  /**
   * Adding the corner of the area cancels the scrolling of a view that starts there. With an area
   * at x = 40 and a given offset of -40, the result is 1 * -40 + 40 = 0, so elements need no
   * transform attribute at a scale of 1.
   */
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
    const cos = Math.cos(angle);
    const sin = Math.sin(angle);
    this.#matrix = multiply(this.#matrix, [cos, sin, -sin, cos, 0, 0]);
  }

  /**
   * The list is kept without copying it, so the caller mustn't change it afterwards.
   */
  setLineDash(lengths: number[]): void {
    this.#dashes = lengths;
  }

  beginPath(): void {
    this.#path.clear();
  }

  moveTo: Pen['moveTo'] = (x, y) => this.#path.go('M', x, y);
  lineTo: Pen['lineTo'] = (x, y) => this.#path.go('L', x, y);
  /**
   * The space at the end separates the control point from the end point, which go appends: "Q1 2 3
   * 4".
   */
  quadraticCurveTo: Pen['quadraticCurveTo'] = (viaX, viaY, x, y) =>
    this.#path.go(`Q${[viaX, viaY].map(short).join(' ')} `, x, y);
  bezierCurveTo: Pen['bezierCurveTo'] = (firstX, firstY, secondX, secondY, x, y) =>
    this.#path.go(`C${[firstX, firstY, secondX, secondY].map(short).join(' ')} `, x, y);
  closePath: Pen['closePath'] = () => this.#path.closePath();
  arc: Pen['arc'] = (...arc) => this.#path.arc(...arc);
  arcTo: Pen['arcTo'] = (...corner) => this.#path.arcTo(...corner);
  rect: Pen['rect'] = (...area) => this.#path.roundRect(...area, 0);
  roundRect: Pen['roundRect'] = (...area) => this.#path.roundRect(...area);

  /**
   * The path is kept, so that a stroke can follow with the same shape. An empty path writes
   * nothing.
   */
  fill(): void {
    this.#add(this.#path.print(), printFill(this.fillStyle));
  }

  stroke(): void {
    this.#add(this.#path.print(), this.#printStroke());
  }

  strokeOutline(outline: string): void {
    this.#add(`path d="${outline}"`, this.#printStroke());
  }

  /**
   * SVG clips a group, so this one takes in everything that is painted until the matching restore.
   * The shape carries the transformation itself, since the group has none. With an empty path, the
   * whole group is hidden.
   */
  clip(): void {
    const id = `${this.#idPrefix}clip${(this.#clipCount += 1)}`;
    this.#elements.push(`<clipPath id="${id}">`);
    this.#add(this.#path.print(), '');
    this.#elements.push(`</clipPath><g clip-path="url(#${id})">`);
    this.#openClips += 1;
  }

  fillRect(x: number, y: number, width: number, height: number): void {
    if (width > 0 && height > 0) this.#add(`rect ${printArea({ x, y, width, height })}`, printFill(this.fillStyle));
  }

  fillText(text: string, x: number, y: number): void {
    if (!text) return;
    const look = printFont(this.font) + printFill(this.fillStyle) + (anchors[this.textAlign] ?? '');
    // In browsers, texts don't inherit this attribute.
    const spaces = /^ | $| {2}/.test(text) ? ' xml:space="preserve"' : '';
    this.#add(`text x="${short(x)}" y="${short(y)}"`, look + spaces, `>${escapeXml(text)}</text>`);
  }

  /** Only embedded images are supported, since opening the picture must not load any address. */
  drawImageAt(address: string, area: Rectangle): boolean {
    const isHeld = address.startsWith('data:image/');
    if (isHeld) this.#add(`image ${printArea(area)}`, ` href="${escapeXml(address)}"`);
    return isHeld;
  }

  /** Returns everything that was painted as a file. */
  print(scale = 1): string {
    const { x, y, width, height } = this.#area;
    // The scale changes only the outer size, while the viewBox keeps the units of the elements: an
    // area 300 wide at scale 2 gets a width of 600 and still 300 in its viewBox.
    const size = `width="${short(width * scale)}" height="${short(height * scale)}"`;
    const box = `viewBox="${[x, y, width, height].map(short).join(' ')}"`;
    const start = `<svg xmlns="http://www.w3.org/2000/svg" ${size} ${box} ${textAttributes}>`;
    return [start, ...this.#batches, ...this.#elements, '</svg>\n'].join('\n');
  }

  /** Returns only the attributes that differ from the defaults of SVG. */
  #printStroke(): string {
    const { strokeStyle, lineWidth, lineCap, lineJoin } = this;
    const width = lineWidth === 1 ? '' : ` stroke-width="${short(lineWidth)}"`;
    const cap = lineCap === 'butt' ? '' : ` stroke-linecap="${lineCap}"`;
    const join = lineJoin === 'miter' ? '' : ` stroke-linejoin="${lineJoin}"`;
    const dashes = this.#dashes.length > 0 ? ` stroke-dasharray="${this.#dashes.map(short).join(' ')}"` : '';
    return ` fill="none"${printPaint('stroke', strokeStyle)}${width}${cap}${join}${dashes}`;
  }

  #add(shape: string | undefined, look: string, end = '/>'): void {
    if (!shape) return;
    const opacity = this.globalAlpha < 1 ? ` opacity="${short(this.globalAlpha)}"` : '';
    this.#elements.push(`<${shape}${look}${printTransform(this.#matrix)}${opacity}${end}`);
    // The list is emptied by splice, so batches hold only what was painted before the remaining
    // elements. A group may start in one batch and end in a later one.
    if (this.#elements.length >= elementsInBatch) this.#batches.push(this.#elements.splice(0).join('\n'));
  }
}

/**
 * Elements are joined in groups. Before that, each consists of a dozen texts, which the garbage collection would copy
 * again and again.
 */
const elementsInBatch = 500;

/**
 * Factors need more decimals than coordinates, which they are multiplied by: a scale of 0.83333
 * written as 0.83 would move a point at 1000 by more than 3.
 */
const printTransform = rememberLast((matrix: Matrix): string =>
  matrix.every((part, index) => part === unmoved[index])
    ? ''
    : ` transform="matrix(${matrix.map((part) => Math.round(part * 1e4) / 1e4).join(' ')})"`,
);

const anchors: Partial<Record<Pen['textAlign'], string>> = {
  right: ' text-anchor="end"',
  center: ' text-anchor="middle"',
};

/**
 * The second matrix acts on a point first, so a change applies within the earlier ones: after
 * scale(2, 2), translate(5, 0) moves by 2 * 5 = 10. The result is a new matrix, so saved ones stay
 * as they were.
 */
const multiply = ([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix => [
  a * g + c * h,
  b * g + d * h,
  a * i + c * j,
  b * i + d * j,
  a * k + c * l + e,
  b * k + d * l + f,
];

/**
 * Writes a colour. Only valid colours are written, since a foreign model could contain an address. The opacity is
 * separate, because some programs don't support it in colours.
 */
const printPaint = (name: 'fill' | 'stroke', paint: Pen['fillStyle']): string => {
  const color = typeof paint === 'string' && /^(#?\w+|rgba?\([\d., ]+\))$/.test(paint) ? paint : 'gray';
  // Only #rrggbbaa is split: #11223380 becomes #112233 with an opacity of 128 / 255, rounded to
  // 0.5. The length alone doesn't suffice, since "darkgreen" also has nine characters.
  if (color.length !== 9 || !color.startsWith('#')) return ` ${name}="${color}"`;
  return ` ${name}="${color.slice(0, 7)}" ${name}-opacity="${short(Number.parseInt(color.slice(7), 16) / 255)}"`;
};

const printFill = memoizeFew((paint: Pen['fillStyle']) => printPaint('fill', paint));

const usualSize = '12';

/**
 * The family is left out, since the svg tag sets it for all texts. A font that starts with "italic
 * 700 14px" gets all three attributes, and one that doesn't match gets none.
 */
const printFont = memoizeFew((font: string): string => {
  const [, italic, weight, size = usualSize] = /^(italic )?(?:(\d{3}) )?([\d.]+)px/.exec(font) ?? [];
  const ownSize = size === usualSize ? '' : ` font-size="${size}"`;
  return `${ownSize}${weight ? ` font-weight="${weight}"` : ''}${italic ? ' font-style="italic"' : ''}`;
});

/** Removes control characters and incomplete surrogate pairs, which XML can't contain. */
export const escapeXml = (text: string): string =>
  /^[\w {}().,*-]*$/.test(text)
    ? text
    : text
        .replaceAll(/[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu, ' ')
        .replaceAll(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`);

/**
 * Double quotes around font names would end the attribute, so they become single ones.
 */
const textAttributes = `font-family="${fontFamily.replaceAll('"', "'")}" font-size="${usualSize}" style="font-kerning:none"`;
