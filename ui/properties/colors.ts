import { isRecord } from '../../model/objects.ts';
import type { Owner } from './owner.ts';

export interface PickedColor {
  /** "#2196f3" */
  readonly hex: string;
  /** From 0 to 1. */
  readonly alpha: number;
}

/** Reads a colour in each of the forms that models hold: a text, its three or four parts, or a record of both. */
export const readColor = (value: unknown): PickedColor | undefined => {
  if (typeof value === 'string')
    return /^#[\da-f]{6}$/i.test(value) ? { hex: value.toLowerCase(), alpha: 1 } : undefined;
  if (!isRecord(value)) return undefined;

  const { r, g, b, a = 1 } = isRecord(value['rgba']) ? value['rgba'] : value;
  const parts = [r, g, b];
  if (!parts.every((part) => typeof part === 'number')) return readColor(value['hex']);

  return { hex: `#${parts.map((part) => part.toString(16).padStart(2, '0')).join('')}`, alpha: Number(a) };
};

/** Lines keep a text, containers the parts, boxes a record. Nothing stands for the default colour. */
export const writeColor = ({ selected: { category }, path }: Owner, color: PickedColor | undefined): unknown => {
  const isText = path.length > 0 || category === 'relationship';
  if (!color) return isText || category === 'bucket' ? '' : {};
  if (isText) return color.hex;

  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((start) => Number.parseInt(color.hex.slice(start, start + 2), 16));
  const rgba = { r, g, b, a: color.alpha };
  if (category === 'bucket') return rgba;
  return color.alpha < 1 ? { hex: color.hex, rgba } : { hex: color.hex };
};
