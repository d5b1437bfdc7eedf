import type { DirectoryEntry } from '../../../common/git/providers.ts';

/** Puts folders first. Otherwise the entries stay in the order of the provider. */
export const directoriesFirst = (entries: readonly DirectoryEntry[]): readonly DirectoryEntry[] => [
  ...entries.filter(({ type }) => type === 'directory'),
  ...entries.filter(({ type }) => type === 'file'),
];
