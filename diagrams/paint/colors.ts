/** Red, green and blue from 0 to 255, and the opacity from 0 to 1. */
type Color = readonly [red: number, green: number, blue: number, alpha: number];
type Triple = readonly [number, number, number];

/** Mixes two colours like `color-mix(in oklab, …)` in a style sheet, which gives even steps. */
export const mixColors = (color: string, percent: number, other: string): string => {
  const one = readColor(color);
  const two = readColor(other);
  const ofOne = (one[3] * percent) / 100;
  const ofTwo = two[3] * (1 - percent / 100);
  const alpha = ofOne + ofTwo;
  const from = toOklab(one);
  const to = toOklab(two);
  const mix = (axis: 0 | 1 | 2): number => (from[axis] * ofOne + to[axis] * ofTwo) / (alpha || 1);
  const parts = fromOklab([mix(0), mix(1), mix(2)]).join(', ');

  return alpha > 0.999 ? `rgb(${parts})` : `rgba(${parts}, ${alpha.toFixed(3)})`;
};

/** Returns the result of painting a partly transparent colour on an opaque one. */
export const blendOnto = (color: string, ground: string): string => {
  const [red, green, blue, alpha] = readColor(color);
  return alpha < 1 ? mixColors(`rgb(${red}, ${green}, ${blue})`, 100 * alpha, ground) : color;
};

/** Reads the formats of the colour pickers. All other values are read as grey. */
const readColor = (text: string): Color => {
  const hex = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.exec(text)?.[1];
  if (hex) {
    const pairs = (hex.length <= 4 ? hex.replaceAll(/./g, '$&$&') : hex).match(/../g) ?? [];
    const [red = 0, green = 0, blue = 0, alpha = 255] = pairs.map((pair) => Number.parseInt(pair, 16));
    return [red, green, blue, alpha / 255];
  }
  const numbers = /^rgba?\(([\d., ]+)\)$/.exec(text)?.[1]?.split(',').map(Number);
  const [red = 128, green = 128, blue = 128, alpha = 1] = numbers ?? [];
  return [red, green, blue, alpha];
};

type Matrix = readonly [Triple, Triple, Triple];

const lightToCones: Matrix = [
  [0.4122214708, 0.5363325363, 0.0514459929],
  [0.2119034982, 0.6806995451, 0.1073969566],
  [0.0883024619, 0.2817188376, 0.6299787005],
];
const conesToLight: Matrix = [
  [4.0767416621, -3.3077115913, 0.2309699292],
  [-1.2684380046, 2.6097574011, -0.3413193965],
  [-0.0041960863, -0.7034186147, 1.707614701],
];

/** Converts a colour to Oklab without the last step. That one is linear, so it doesn't affect mixtures. */
const toOklab = ([red, green, blue]: Color): Triple =>
  mapTriple(multiply(lightToCones, mapTriple([red, green, blue], toLight)), Math.cbrt);

const fromOklab = (roots: Triple): Triple =>
  mapTriple(
    multiply(
      conesToLight,
      mapTriple(roots, (root) => root ** 3),
    ),
    fromLight,
  );

const toLight = (part: number): number => (part <= 10.31 ? part / 3294.6 : ((part / 255 + 0.055) / 1.055) ** 2.4);

const fromLight = (light: number): number => {
  const part = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
  return Math.round(255 * Math.max(0, Math.min(1, part)));
};

const mapTriple = <Item>([one, two, three]: readonly [Item, Item, Item], change: (item: Item) => number): Triple => [
  change(one),
  change(two),
  change(three),
];

const multiply = (matrix: Matrix, [x, y, z]: Triple): Triple => mapTriple(matrix, ([a, b, c]) => a * x + b * y + c * z);
