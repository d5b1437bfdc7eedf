import { letterWidths } from './letterWidths.ts';
import { createTextRuler, type TextRuler, type TextStyle } from './textRuler.ts';

/** The page loads the first. A picture that is opened elsewhere may have to do with the others, which are no wider. */
export const fontFamily = '"IBM Plex Sans Variable", "IBM Plex Sans", Helvetica, Arial, sans-serif';

interface Font {
  readonly size: number;
  readonly weight: keyof typeof letterWidths;
  readonly isItalic?: boolean;
}

const styles: Readonly<Record<TextStyle, Font>> = {
  title: { size: 13, weight: 600 },
  name: { size: 12, weight: 400 },
  type: { size: 11, weight: 400 },
  key: { size: 10, weight: 600 },
  note: { size: 12, weight: 400 },
  bold: { size: 12, weight: 600 },
  italic: { size: 12, weight: 400, isItalic: true },
  label: { size: 11, weight: 400 },
};

/** As a style sheet and a canvas name them. */
export const fonts = Object.fromEntries(
  Object.entries(styles).map(([style, { size, weight, isItalic }]) => [
    style,
    `${isItalic ? 'italic ' : ''}${weight === 400 ? '' : `${weight} `}${size}px ${fontFamily}`,
  ]),
) as Readonly<Record<TextStyle, string>>;

/** The one ruler of windows and commands, so that a box has the same size wherever it was measured. */
export const fontRuler: TextRuler = createTextRuler((letter, style) => {
  const { size, weight } = styles[style];
  return (size * (readWidths(weight).get(letter.codePointAt(0) ?? 0) ?? guessWidth(letter))) / 1000;
});

const tables = new Map<Font['weight'], ReadonlyMap<number, number>>();

const readWidths = (weight: Font['weight']): ReadonlyMap<number, number> => {
  const widths = tables.get(weight) ?? new Map(letterWidths[weight].trim().split('\n').flatMap(readLine));
  tables.set(weight, widths);
  return widths;
};

const readLine = (line: string): readonly (readonly [number, number])[] => {
  const [first = 0, ...widths] = line.split(' ').map(Number);
  return widths.map((width, index) => [first + index, width]);
};

/** Letters that the font lacks come from whichever the system has. A little too wide is better than cut. */
const guessWidth = (letter: string): number => {
  if (/[\p{Mn}\p{Cf}]/u.test(letter)) return 0;
  if (/\p{Emoji_Presentation}/u.test(letter)) return 1250;
  const isSquare = /[\p{S}\u2E80-\uD7AF\uF900-\uFFEF\u{20000}-\u{3FFFF}]/u.test(letter);
  return isSquare ? 1000 : 700;
};
