import type { PickedColor } from '../frame/colors/pickedColor.ts';
import type { Owner } from './owner.ts';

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
