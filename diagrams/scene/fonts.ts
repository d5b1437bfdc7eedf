import { letterWidths } from './letterWidths.ts';
import { createTextRuler, type TextRuler, type TextStyle } from './textRuler.ts';

/**
 * The fonts. The page loads the first one. The others, which aren't wider, are for pictures that are opened in other
 * programs.
 */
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

/** The fonts in the notation of style sheets and canvases. */
export const fonts = Object.fromEntries(
  Object.entries(styles).map(([style, { size, weight, isItalic }]) => [
    style,
    `${isItalic ? 'italic ' : ''}${weight === 400 ? '' : `${weight} `}${size}px ${fontFamily}`,
  ]),
) as Readonly<Record<TextStyle, string>>;

/** Measures texts. Windows and commands use the same ruler, so that boxes always have the same size. */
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

/**
 * Estimates the width of a letter that the font doesn't have, as the system then uses another font. The result is
 * rather too large, so that no text is cut.
 */
const guessWidth = (letter: string): number => {
  if (/[\p{Mn}\p{Cf}]/u.test(letter)) return 0;
  if (/\p{Emoji_Presentation}/u.test(letter)) return 1250;
  const isSquare = /[\p{S}\u2E80-\uD7AF\uF900-\uFFEF\u{20000}-\u{3FFFF}]/u.test(letter);
  return isSquare ? 1000 : 700;
};
