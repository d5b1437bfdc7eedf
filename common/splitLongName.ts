/** In letters of Latin script. Those of Chinese and Japanese take the room of two. */
const mostLetters = 20;
const endLength = 14;

/**
 * Long names often differ only at their ends. In two parts, the first of which may be cut, both ends stay in sight. The
 * parts stand in the direction of the name, and the second is empty where a cut would change how the name looks.
 */
export const splitLongName = (name: string): readonly [start: string, end: string] | undefined => {
  if (plain.test(name)) return name.length > mostLetters ? splitAt(name, name.length - endLength) : undefined;
  const letters = [...segmenter.segment(name)];
  const widths = letters.map(({ segment }) => (wide.test(segment) ? 2 : 1));
  let room = endLength;
  if (widths.reduce((sum, width) => sum + width, 0) <= mostLetters) return undefined;
  let first = letters.length;
  while ((room -= widths[first - 1] ?? room + 1) >= 0) first -= 1;
  if (!rightToLeft.test(name)) return splitAt(name, letters[first]?.index);
  // Where a part ran the other way, the two would change their places.
  if (leftToRight.test(name)) return [name, ''];
  // Letters of Arabic are joined, except beside a blank or a sign, and digits run the other way.
  while (first < letters.length && inseparable.test(letters[first - 1]?.segment ?? '')) first += 1;
  return splitAt(name, letters[first]?.index);
};

const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** Each sign is one letter of the usual width. */
const plain = /^[ -~]*$/;
const wide =
  /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff01-\uff60\uffe0-\uffe6]|\p{Emoji_Presentation}/u;
const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
const leftToRight = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]/u;
const inseparable = /[\p{Script=Arabic}\p{Script=Syriac}\p{Script=Nko}\p{Nd}]/u;

const splitAt = (name: string, index = name.length): readonly [start: string, end: string] => [
  name.slice(0, index),
  name.slice(index),
];
