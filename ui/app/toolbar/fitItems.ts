interface Sized {
  readonly width: number;
  /** Items of the highest rank are the first to go when there is no room. Those without a rank always stay. */
  readonly rank?: number | undefined;
}

const gapBetweenGroups = 13;

/** The groups as they fit into a width. Items of one rank come and go together, so that none loses its counterpart. */
export const fitItems = <Item extends Sized>(
  groups: readonly (readonly Item[])[],
  room: number,
): readonly (readonly Item[])[] => {
  const highest = Math.max(0, ...groups.flat().map(({ rank = 0 }) => rank));
  const shown = groups.filter(({ length }) => length > 0);
  const needed = shown.flat().reduce((sum, { width }) => sum + width, (shown.length - 1) * gapBetweenGroups);
  if (needed <= room || highest === 0) return shown;

  const fewer = shown.map((group) => group.filter(({ rank }) => rank !== highest));
  return fitItems(fewer, room);
};
