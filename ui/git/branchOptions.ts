import type { CurrentBranch, LocalBranch } from '../../common/git/records.ts';
import { getText } from '../../config/texts/getText.ts';
import type { SearchOption } from './searchOption.ts';

interface Branches {
  readonly currentBranch: CurrentBranch;
  readonly localBranches: readonly LocalBranch[];
  readonly remoteBranches: readonly string[];
}

export type BranchKind = 'create' | 'remote' | 'local';

/** What a person can go to: without a search their own branches, with one those of the remotes too, and a new one. */
export const getBranchOptions = (
  { localBranches, remoteBranches }: Branches,
  search: string,
): readonly SearchOption<BranchKind>[] => {
  const local = localBranches.map(({ name }): SearchOption<BranchKind> => ({
    kind: 'local',
    value: name,
    label: name,
  }));
  const typed = search.trim();
  if (typed === '') return local;

  const label = (branch: string) => getText('GIT_CONTEXT_TOP_BAR_BRANCH_SELECTOR___REMOTE_BRANCH', { branch });
  const isMatch = (name: string) => name.toLowerCase().includes(typed.toLowerCase());
  const own = local.filter(({ value }) => isMatch(value));
  const published = new Set(localBranches.map((branch) => branch.published));
  // The name of a branch that exists means that one, not a new one.
  const isNew = own.length > 0;
  const remote = remoteBranches
    .filter((name) => !published.has(name) && isMatch(name))
    .map((name): SearchOption<BranchKind> => ({ kind: 'remote', value: name, label: label(name), isNew }));
  const matches = [...remote, ...own];
  const create: SearchOption<BranchKind> = {
    kind: 'create',
    isNew: true,
    value: typed,
    label: getText('GIT_CONTEXT_TOP_BAR_BRANCH_SELECTOR___CREATE_NEW_BRANCH', { branch: typed }),
  };
  return localBranches.some(({ name }) => name === typed) ? matches : [create, ...matches];
};
