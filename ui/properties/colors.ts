import { toBoxColor, toColorParts, type PickedColor } from '../../model/color.ts';
import type { Owner } from './owner.ts';

/** Lines keep a text, containers the parts, boxes a record. The default colour is an empty value. */
export const writeColor = ({ selected: { category }, path }: Owner, color: PickedColor | undefined): unknown => {
  const isText = path.length > 0 || category === 'relationship';
  if (!color) return isText || category === 'bucket' ? '' : {};
  if (isText) return color.hex;
  return category === 'bucket' ? toColorParts(color) : toBoxColor(color);
};
