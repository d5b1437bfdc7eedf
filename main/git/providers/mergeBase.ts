import type { MergeBase } from '../../../common/git/providers.ts';
import { whenGone } from './whenGone.ts';

interface Commit {
  readonly hash: string | undefined;
  readonly message?: string | undefined;
  /** The date when the commit was written. A rebase keeps it, while a squash has the date of the merge. */
  readonly written: string | number | undefined;
  /** The number of parents. */
  readonly parents: number;
}

interface Page<Next> {
  readonly commits: readonly Commit[];
  /** The query for the next page. */
  readonly next?: Next | undefined;
}

type ReadPage<Next> = (next: Next | undefined) => Promise<Page<Next>>;

interface Merge<Next> {
  /** The commits of the pull request. */
  readonly getOwn: ReadPage<Next>;
  /** The commits of the target branch, from the newest that the merge has brought. */
  readonly getMerged: ReadPage<Next>;
  /** The number of commits after which the provider silently ends the list. */
  readonly listedAtMost?: number;
}

/**
 * Finds the commit on which a merged pull request is based. A rebase or a fast-forward adds each commit to the target
 * branch, and a squash adds one for all. Some providers return the last of them like a merge commit, without saying
 * which it is, so it is found out by comparing the commits. A rebase leaves out merge commits.
 */
export const findMergeBase = async <Next>(merge: Merge<Next>): Promise<MergeBase> => {
  // The commits may be deleted, or hidden from this person.
  const own = await readOwn(merge).catch(whenGone({ count: Infinity, names: new Set<string>(), isWhole: false }));
  if (own.count === 1) return {};
  return findFirstOther(own, listCommits(merge.getMerged)).catch(whenGone({ isUnclear: true }));
};

interface OwnCommits {
  readonly count: number;
  readonly names: ReadonlySet<string>;
  readonly isWhole: boolean;
}

const readOwn = async <Next>({ getOwn, listedAtMost = mostCommits }: Merge<Next>): Promise<OwnCommits> => {
  const names = new Set<string>();
  let count = 0;
  for await (const commit of listCommits(getOwn)) {
    count += 1;
    for (const name of namesOf(commit)) names.add(name);
    if (count >= listedAtMost) return { count, names, isWhole: false };
  }
  return { count, names, isWhole: true };
};

/** Looking through more of them would take too long. */
const mostCommits = 3000;

const findFirstOther = async (own: OwnCommits, merged: AsyncIterable<Commit>): Promise<MergeBase> => {
  let brought = 0;
  for await (const commit of merged) {
    const isOwn = brought < own.count && namesOf(commit).some((name) => own.names.has(name));
    if (isOwn) {
      brought += 1;
      continue;
    }
    const isMergeCommit = brought === 0 && commit.parents > 1;
    if (!own.isWhole && !isMergeCommit) return { isUnclear: true };
    return brought > 0 && commit.hash ? { mergeBaseSha: commit.hash } : {};
  }
  return {};
};

/**
 * Returns what identifies a commit: its hash, which a rebase changes, or its date and message, since many commits have
 * the same message.
 */
const namesOf = ({ hash, message, written }: Commit): readonly string[] => [hash ?? [], `${written} ${message}`].flat();

const listCommits = async function* <Next>(getPage: ReadPage<Next>): AsyncGenerator<Commit> {
  let next: Next | undefined;
  do {
    const page: Page<Next> = await getPage(next);
    yield* page.commits;
    next = page.next;
  } while (next !== undefined);
};
