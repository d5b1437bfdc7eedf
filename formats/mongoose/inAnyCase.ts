/*
 * Parses a pattern, collects the text to insert around or after its letters, and then joins the
 * pieces from left to right.
 */
import { RegExpParser, visitRegExpAST } from '@eslint-community/regexpp';

/** The pattern of `/jpg$/i` as one that needs no flag, since schemas have no place for that: `[jJ][pP][gG]$`. */
export const inAnyCase = ({ pattern, flags }: { readonly pattern: string; readonly flags: string }): string => {
  if (!flags.includes('i')) return pattern;
  const insertions: (readonly [place: number, text: string])[] = [];
  const ast = new RegExpParser().parsePattern(pattern, 0, pattern.length, { unicode: /[uv]/.test(flags) });
  visitRegExpAST(ast, {
    onCharacterEnter: ({ raw, start, end, parent }) => {
      const other = swapCase(raw);
      if (other === raw || parent.type === 'CharacterClassRange') return;
      if (parent.type === 'CharacterClass') insertions.push([end, other]);
      else insertions.push([start, '['], [end, `${other}]`]);
    },
    onCharacterClassRangeEnter: ({ raw, end }) => {
      // Turns `[a-c]` into `[a-cA-C]`. Ranges such as `0-9` or `A-z` stay as they are.
      if (/^(?:[a-z]-[a-z]|[A-Z]-[A-Z])$/.test(raw)) insertions.push([end, swapCase(raw)]);
    },
  });
  // The pieces only fit together because the visitor meets characters in the order of the text, so
  // the places never decrease.
  const places = [0, ...insertions.map(([place]) => place)];
  const texts = ['', ...insertions.map(([, text]) => text)];
  return places.map((place, index) => texts[index] + pattern.slice(place, places[index + 1])).join('');
};

const swapCase = (text: string): string => {
  // Escapes such as `\n` have to stay whole, and "ß" would become two letters, "SS", so both are
  // returned unchanged.
  const other = text === text.toLowerCase() ? text.toUpperCase() : text.toLowerCase();
  return text.startsWith('\\') || other.length !== text.length ? text : other;
};
