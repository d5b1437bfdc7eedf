import { readFile } from 'node:fs/promises';

/**
 * Each weight has a file of its own, since text in a variable font becomes drawings in a PDF, which are larger and less
 * sharp.
 */
const sheets = [
  { family: 'IBM Plex Sans', name: '@fontsource/ibm-plex-sans/400.css' },
  { family: 'IBM Plex Sans', name: '@fontsource/ibm-plex-sans/600.css' },
  { family: 'IBM Plex Mono', name: '@fontsource/ibm-plex-mono/400.css' },
];

/**
 * Embeds the fonts into a page, so that it looks the same on every computer. Only character sets that the page uses are
 * included.
 */
export const embedFonts = async (html: string, laterLetters: Iterable<string> = []): Promise<string> => {
  const found = new Set(['a', ...findLetters(html), ...laterLetters]);
  const letters = [...found].map((letter) => letter.charCodeAt(0));
  const named = sheets.filter(({ family }) => html.includes(family));
  const faces = await Promise.all(named.map(({ name }) => readFaces(new URL(import.meta.resolve(name)), letters)));
  return html.replace('</head>', () => `<style>\n${faces.flat().join('\n')}\n</style>\n</head>`);
};

/** The letters that the usual part of a font may lack. */
export const findLetters = (text: string): Iterable<string> => text.match(/[\u0100-\u1fff]/g) ?? [];

const readFaces = async (sheet: URL, letters: readonly number[]): Promise<readonly string[]> => {
  const faces = (await readFile(sheet, 'utf8')).match(/@font-face \{[^}]*\}/g) ?? [];
  const embed = async (face: string) => {
    const file = await readFile(new URL(/url\(([^)]+)\)/.exec(face)?.[1] ?? '', sheet), 'base64');
    return face.replace(/src:[^;]*/, `src: url(data:font/woff2;base64,${file})`).replaceAll(/\s+/g, ' ');
  };
  return Promise.all(faces.filter((face) => hasOneOf(face, letters)).map(embed));
};

const hasOneOf = (face: string, letters: readonly number[]): boolean =>
  [...face.matchAll(/U\+(\w+)(?:-(\w+))?/g)].some(([, first = '', last = first]) =>
    letters.some((letter) => letter >= Number.parseInt(first, 16) && letter <= Number.parseInt(last, 16)),
  );
