/** A cell of a field's row: a standard cell by name, several combined ones, or one that the target describes. */
export type RowStyle = string | readonly RowStyle[] | ConfiguredCell;

export interface ConfiguredCell {
  readonly value?: string | { readonly key: string; readonly template?: string; readonly defaultValue?: string };
  readonly width?: number;
  readonly dependency?: unknown;
  readonly orderingNumbersBy?: readonly string[];
  /** The value of the cells that are replaced by this one. */
  readonly override?: { readonly value: string };
  /**
   * Counts from 0 in the finished row. An index beyond its end puts the cell last.
   */
  readonly position?: { readonly index: number };
}

/** Adds a target's cells to the standard ones, and keeps the order of both lists as far as possible. */
export const addDefaultErdStyles = (first: readonly RowStyle[], second: readonly RowStyle[]): readonly RowStyle[] =>
  placeByIndex(applyOverrides(interleave(first, second)));

/** Returns the index of the first equal entry, or -1. */
const getStyleIndex = (entry: RowStyle, list: readonly RowStyle[]): number =>
  list.findIndex((other) => stylesAreEqual(entry, other));

/**
 * Compares by content, since equal cells can be separate objects. The order of their properties
 * counts too.
 */
const stylesAreEqual = (one: RowStyle, other: RowStyle): boolean => JSON.stringify(one) === JSON.stringify(other);

/**
 * Walks through the second list, which decides the order of shared entries. Entries that only the
 * first list has at that point come before those that only the second has: ['keys', 'indexes'] and
 * ['keys', 'new'] give ['keys', 'indexes', 'new'].
 */
const interleave = (first: readonly RowStyle[], second: readonly RowStyle[]): readonly RowStyle[] => {
  const merged: RowStyle[] = [];
  let marker = 0;
  let position = 0;
  while (position < second.length) {
    const style = second[position] as RowStyle;
    const place = getStyleIndex(style, first);
    if (place >= 0) {
      marker = place;
      merged.push(style);
      position += 1;
    } else {
      // The run of new entries ends at the next shared one or at the end of the list, so each
      // round moves on by at least one entry.
      const nextShared = findFrom(second, position + 1, (each) => getStyleIndex(each, first) >= 0);
      const nextOfFirst = findFrom(first, marker + 1, (each) => getStyleIndex(each, second) >= 0);
      merged.push(...first.slice(marker + 1, nextOfFirst), ...second.slice(position, nextShared));
      position = nextShared;
    }
  }
  // Entries that the walk has passed over go to the end, like 'indexes' when ['keys', 'indexes',
  // 'type'] meets ['keys', 'type'].
  for (const style of first) if (getStyleIndex(style, merged) < 0) merged.push(style);

  return merged;
};

/**
 * Returns the length of the list if nothing is found, so that a slice up to the result takes all
 * the rest.
 */
const findFrom = (list: readonly RowStyle[], start: number, test: (style: RowStyle) => boolean): number => {
  const found = list.findIndex((style, index) => index >= start && test(style));
  return found < 0 ? list.length : found;
};

const asCell = (style: RowStyle): ConfiguredCell | undefined =>
  typeof style === 'string' || Array.isArray(style) ? undefined : (style as ConfiguredCell);

const applyOverrides = (styles: readonly RowStyle[]): readonly RowStyle[] => {
  const overridden = new Set(styles.map((style) => asCell(style)?.override?.value).filter((value) => value != null));
  if (overridden.size === 0) return styles;

  return styles.filter((style) => {
    if (typeof style === 'string') return !overridden.has(style);
    const cell = asCell(style);
    const value = typeof cell?.value === 'string' ? cell.value : undefined;

    // A cell that overrides its own value must stay, or it would remove itself. Combined cells and
    // those with a key have no text to compare, and stay too.
    return value === undefined || !overridden.has(value) || cell?.override?.value === value;
  });
};

/**
 * Takes the cells with an index out of the row and inserts them again from the lowest index up, so
 * that later insertions don't shift the earlier ones.
 */
const placeByIndex = (styles: readonly RowStyle[]): readonly RowStyle[] => {
  const indexOf = (style: RowStyle): number => asCell(style)?.position?.index ?? Infinity;
  const placed = styles.filter((style) => indexOf(style) < Infinity).toSorted((a, b) => indexOf(a) - indexOf(b));

  return placed.reduce<readonly RowStyle[]>(
    (rest, style) => rest.toSpliced(Math.min(indexOf(style), rest.length), 0, style),
    styles.filter((style) => indexOf(style) === Infinity),
  );
};
