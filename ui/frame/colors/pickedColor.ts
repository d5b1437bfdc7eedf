import { isRecord } from '../../../model/objects.ts';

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
