/**
 * Works on a whole code point; an empty text stays empty.
 */
export const capitalize = (text: string): string => text.replace(/^./u, (letter) => letter.toUpperCase());
