import { isEqual } from '../../../common/records.ts';
import { whenGone } from './whenGone.ts';

interface Commit {
  readonly message?: string | undefined;
  /** Their hashes. */
  readonly parents: readonly (string | undefined)[];
}

interface Merge {
  /** The commits of the pull request. */
  readonly getOwn: () => Promise<readonly Commit[]>;
  /** So many of the target branch, from the newest that the merge has brought. */
  readonly getMerged: (count: number) => Promise<readonly Commit[]>;
}

/**
 * A rebase or a fast-forward puts each commit on top of the target branch. Some providers name the last of them like a
 * merge commit, and don't say which it is: only what the commits say tells it from a squash.
 */
export const findMergeBase = async ({ getOwn, getMerged }: Merge): Promise<string | undefined> => {
  // With a fork, its commits may be gone.
  const own = await getOwn().catch(whenGone([]));
  if (own.length < 2 || own.length >= mostCommits) return undefined;
  const merged = await getMerged(own.length);
  const isInRow = merged.every(({ parents }) => parents.length === 1);
  return isInRow && isEqual(listMessages(own), listMessages(merged)) ? merged.at(-1)?.parents[0] : undefined;
};

/** As a page has them. There may be more. */
export const mostCommits = 100;

const listMessages = (commits: readonly Commit[]) => commits.map(({ message }) => message).toSorted();
