const mostLetters = 20;
const endLength = 14;

/** Long names often differ only at their ends. In two parts, the first of which may be cut, both ends stay in sight. */
export const splitLongName = (name: string): readonly [start: string, end: string] | undefined =>
  name.length > mostLetters ? [name.slice(0, -endLength), name.slice(-endLength)] : undefined;
