import type { Point } from '../../model/layout.ts';
import { noteLineHeight } from '../scene/boxGeometry.ts';
import type { TextStyle } from '../scene/textRuler.ts';
import type { TextLine } from '../scene/wrapText.ts';
import type { Sheet } from './pen.ts';
import { fonts } from '../scene/fonts.ts';

/** In pixels of the window. */
export const smallestText = 9;

/** Returns by how much a text of this size must be enlarged to be readable at a small zoom. */
export const getReadableScale = (size: number, zoom: number): number => Math.max(1, smallestText / size / zoom);

/** The chosen styles for an object's name: bold, italic, underlined. */
type FontStyle = readonly string[] | undefined;

interface StyledText extends Point {
  readonly text: string;
  readonly style: TextStyle;
  readonly fontStyle: FontStyle;
}

export const paintStyled = ({ pen, ruler }: Sheet, { text, x, y, style, fontStyle = [] }: StyledText): void => {
  const font = fontStyle.includes('bold') ? fonts[style].replace(/^(\d{3} )?/, '700 ') : fonts[style];
  pen.font = fontStyle.includes('italic') ? `italic ${font}` : font;
  pen.fillText(text, x, y);
  if (fontStyle.includes('underline')) pen.fillRect(x, y + 2, ruler.measure(text, style), 1);
};

interface TextBlock extends Point {
  readonly lines: readonly TextLine[];
  /** Lines of text below this coordinate aren't painted. */
  readonly bottom: number;
  readonly fontStyle?: FontStyle;
}

/** Paints wrapped text, starting at the baseline of its first line. */
export const paintText = ({ pen, ruler }: Sheet, { lines, x, y, bottom, fontStyle = [] }: TextBlock): void => {
  for (const [index, line] of lines.entries()) {
    const baseline = y + index * noteLineHeight;
    if (baseline > bottom) return;
    let left = x;
    for (const { text, style } of line) {
      pen.font = fontStyle.includes('italic') && style !== 'italic' ? `italic ${fonts[style]}` : fonts[style];
      pen.fillText(inOwnDirection(text), left, baseline);
      left += ruler.measure(text, style);
    }
    if (fontStyle.includes('underline')) pen.fillRect(x, baseline + 2, left - x, 1);
  }
};

/** Arabic and Hebrew run from the right together with their full stops and brackets, by letters that aren't seen. */
const inOwnDirection = (text: string): string =>
  /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}]/u.test(text) ? `\u2067${text}\u2069` : text;
