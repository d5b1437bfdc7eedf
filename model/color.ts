import type { ColorValue } from './layout.ts';
import { isRecord } from './objects.ts';

export interface PickedColor {
  /** "#2196f3" */
  readonly hex: string;
  /** From 0 to 1. */
  readonly alpha: number;
}

/** Reads a colour in each of the forms that models hold: a text, its three or four parts, or a record of both. */
export const readColor = (value: unknown): PickedColor | undefined => {
  if (typeof value === 'string') return readText(value);
  if (!isRecord(value)) return undefined;

  const { r, g, b, a = 1 } = isRecord(value['rgba']) ? value['rgba'] : value;
  const parts = [r, g, b];
  if (!parts.every((part) => typeof part === 'number')) return readColor(value['hex']);

  return { hex: `#${parts.map(toHex).join('')}`, alpha: Number(a) };
};

/** Two more digits say how much shines through. */
const readText = (text: string): PickedColor | undefined => {
  const [, hex, alpha = 'ff'] = /^(#[\da-f]{6})([\da-f]{2})?$/i.exec(text) ?? [];
  return hex
    ? { hex: hex.toLowerCase(), alpha: Math.round((Number.parseInt(alpha, 16) / 255) * 100) / 100 }
    : undefined;
};

const toHex = (part: number): string => part.toString(16).padStart(2, '0');

export const toColorText = ({ hex, alpha }: PickedColor): string =>
  alpha < 1 ? hex + toHex(Math.round(alpha * 255)) : hex;

/** As containers keep it. */
export const toColorParts = ({ hex, alpha }: PickedColor): NonNullable<ColorValue['rgba']> => {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16));
  return { r, g, b, a: alpha };
};

/** As boxes keep it. */
export const toBoxColor = (color: PickedColor): ColorValue =>
  color.alpha < 1 ? { hex: color.hex, rgba: toColorParts(color) } : { hex: color.hex };
