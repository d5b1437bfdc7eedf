export interface FilePress {
  /** The files of the list that was pressed, in its order. */
  readonly files: readonly string[];
  readonly pressed: string;
  /** A press with Shift selects a range, and with Ctrl it toggles one file. */
  readonly how: 'only' | 'range' | 'toggle';
}

/** What is selected after a press on a file. The last one is where a range begins. Both lists share one selection. */
export const selectFiles = (selected: readonly string[], { files, pressed, how }: FilePress): readonly string[] => {
  const isSelected = selected.includes(pressed);
  if (how === 'only') return isSelected && selected.length === 1 ? [] : [pressed];
  if (isSelected) return selected.filter((path) => path !== pressed);

  const anchor = how === 'range' ? files.indexOf(selected.at(-1) ?? '') : -1;
  if (anchor < 0) return [...selected, pressed];
  const end = files.indexOf(pressed);
  const between = files.slice(Math.min(anchor, end), Math.max(anchor, end) + 1);
  const known = new Set(selected);
  const added = between.filter((path) => path !== pressed && !known.has(path));
  return [...selected, ...added, pressed];
};
