import { getFileName } from '../../../common/fileName.ts';
import type { RepositoryFile } from '../../../common/git/records.ts';
import { memoizeWith } from '../../../common/memoize.ts';
import type { GitContextState } from '../gitContext.ts';
import type { SearchOption } from '../searchOption.ts';

type Options<Kind extends string = string> = readonly SearchOption<Kind>[];

/** The files that the history can be filtered by, ordered by folder and name. */
export const getFileOptions = memoizeWith((files: readonly RepositoryFile[], showAllFiles: boolean): Options => {
  const { compare } = new Intl.Collator('en', { numeric: true });
  return files
    .filter(({ isQuorvelanModel }) => isQuorvelanModel || showAllFiles)
    .map(({ filePath }) => {
      const label = getFileName(filePath);
      return { value: filePath, label, subLabel: filePath.slice(0, -label.length - 1) };
    })
    .toSorted((a, b) => compare(a.value, b.value));
});

/** Branches by their names, of one remote where one is chosen. Then the tags, those of the newest commits first. */
export const getBranchTagOptions = (
  { localBranches, remoteBranches, tags }: Pick<GitContextState, 'localBranches' | 'remoteBranches' | 'tags'>,
  remote: string | undefined,
): Options<'branch' | 'tag'> => [
  ...[...localBranches.map(({ name }) => name), ...remoteBranches]
    .filter((name) => remote === undefined || name.startsWith(`${remote}/`))
    .toSorted()
    .map((name) => ({ kind: 'branch', value: name, label: name }) as const),
  ...tags
    .toSorted((a, b) => Date.parse(b.commitCreationDate) - Date.parse(a.commitCreationDate))
    .map(({ name }) => ({ kind: 'tag', value: name, label: name }) as const),
];
