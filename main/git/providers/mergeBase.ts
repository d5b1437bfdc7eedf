import { isEqual } from '../../../common/records.ts';
import { isResponseError } from '../../http/responses.ts';

interface Commit {
  readonly hash: string | undefined;
  readonly message?: string | undefined;
  /** When its author has written it: a rebase keeps that, and a squash is as young as the merge. */
  readonly written: string | number | undefined;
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
  const own = await getOwn().catch(whenRefused);
  if (own.length < 2 || own.length >= mostCommits) return undefined;
  const merged = await getMerged(own.length).catch(whenRefused);
  const isOwn = (wanted: string | undefined) => own.some(({ hash }) => hash === wanted);
  const [last] = merged;
  // A fast-forward to where the branch was brought up to date: what came from the target branch is none of its changes.
  if (last && last.parents.length > 1 && isOwn(last.hash)) return last.parents.find((parent) => !isOwn(parent));
  const isInRow = merged.every(({ parents }) => parents.length === 1);
  return isInRow && isEqual(describe(own), describe(merged)) ? merged.at(-1)?.parents[0] : undefined;
};

/** As a page has them. There may be more. */
export const mostCommits = 100;

/** Many commits say the same. */
const describe = (commits: readonly Commit[]) =>
  commits.map(({ message, written }) => `${written} ${message}`).toSorted();

/** Commits may be gone, or hidden from this person. The pull request itself can be read all the same. */
const whenRefused = (error: unknown): readonly Commit[] => {
  if (!isResponseError(error)) throw error;
  return [];
};
