import type { DirectoryEntry } from '../../../common/git/providers.ts';

/** Otherwise they stay in the order of the provider. */
export const directoriesFirst = (entries: readonly DirectoryEntry[]): readonly DirectoryEntry[] => [
  ...entries.filter(({ type }) => type === 'directory'),
  ...entries.filter(({ type }) => type === 'file'),
];
