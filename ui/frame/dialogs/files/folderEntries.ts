import type { FileDescription } from '../../../../common/channels/files.ts';
import type { FileDialogMode, FileFilter } from './chooseFiles.ts';

export interface EntryOptions {
  readonly mode: FileDialogMode;
  readonly filter?: FileFilter | undefined;
  /** Only entries with this text in their names are listed. */
  readonly search: string;
}

/** What a dialog shows of a folder: folders first, and of files only those that can be chosen. */
export const getShownEntries = (
  entries: readonly FileDescription[],
  { mode, filter, search }: EntryOptions,
): readonly FileDescription[] => {
  const wanted = search.toLowerCase();
  return entries
    .filter(({ name, isFolder }) => {
      // Hidden files are shown to who asks for them by name.
      if (name.startsWith('.') && !wanted.startsWith('.')) return false;
      return name.toLowerCase().includes(wanted) && (isFolder || (mode !== 'folder' && matchesFilter(name, filter)));
    })
    .toSorted((left, right) => Number(right.isFolder) - Number(left.isFolder) || order.compare(left.name, right.name));
};

const order = new Intl.Collator('en', { numeric: true });

const matchesFilter = (name: string, filter: FileFilter | undefined): boolean =>
  !filter ||
  filter.extensions.length === 0 ||
  filter.extensions.some((extension) => name.toLowerCase().endsWith(`.${extension.toLowerCase()}`));

export interface Choosing {
  readonly chosen: readonly string[];
  readonly shown: readonly FileDescription[];
  /** Where the pointer or the keyboard was before, and where it is now. */
  readonly from: number;
  readonly to: number;
  readonly how: 'only' | 'toggle' | 'range';
}

/** The files that are chosen after one more click. Folders are opened, never chosen with others. */
export const chooseEntry = ({ chosen, shown, from, to, how }: Choosing): readonly string[] => {
  const entry = shown[to];
  if (!entry) return chosen;
  switch (how) {
    case 'only':
      return entry.isFolder ? [] : [entry.path];
    case 'toggle':
      if (entry.isFolder) return chosen;
      return chosen.includes(entry.path) ? chosen.filter((path) => path !== entry.path) : [...chosen, entry.path];
    case 'range':
      return shown
        .slice(Math.min(from, to), Math.max(from, to) + 1)
        .filter(({ isFolder }) => !isFolder)
        .map(({ path }) => path);
  }
};
