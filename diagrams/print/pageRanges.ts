/**
 * Returns the pages of a text such as "1-3, 7, 9-" in their order. Undefined if the text is invalid, or contains a page
 * that doesn't exist.
 */
export const readPageRanges = (text: string, count: number): readonly number[] => {
  const pages = new Set<number>();
  for (const range of text.split(/[,;]/).filter((each) => each.trim())) {
    const [, from, to = from] = /^\s*(\d+)\s*(?:[-–]\s*(\d*)\s*)?$/.exec(range) ?? [];
    const first = Number(from);
    const last = to === '' ? count : Number(to);
    if (!(first >= 1 && first <= last && last <= count)) return [];
    for (let page = first; page <= last; page += 1) pages.add(page);
  }
  return [...pages].toSorted((one, other) => one - other);
};

export const writePageRanges = (chosen: readonly number[]): string => {
  const pages = new Set(chosen);
  const sorted = chosen.toSorted((one, other) => one - other);
  const lasts = sorted.filter((page) => !pages.has(page + 1));
  return sorted
    .filter((page) => !pages.has(page - 1))
    .map((first, index) => (first === lasts[index] ? `${first}` : `${first}-${lasts[index]}`))
    .join(', ');
};
