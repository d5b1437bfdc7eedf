import type { MergeBase } from '../../../common/git/providers.ts';
import { whenGone } from './whenGone.ts';

interface Commit {
  readonly hash: string | undefined;
  readonly message?: string | undefined;
  /** When its author has written it: a rebase keeps that, and a squash is as young as the merge. */
  readonly written: string | number | undefined;
  /** How many. */
  readonly parents: number;
}

interface Page<Next> {
  readonly commits: readonly Commit[];
  /** Asks for the page after it. */
  readonly next?: Next | undefined;
}

type ReadPage<Next> = (next: Next | undefined) => Promise<Page<Next>>;

interface Merge<Next> {
  /** The commits of the pull request. */
  readonly getOwn: ReadPage<Next>;
  /** The commits of the target branch, from the newest that the merge has brought. */
  readonly getMerged: ReadPage<Next>;
  /** The provider names no more of a pull request's commits, and doesn't say so. */
  readonly listedAtMost?: number;
}

/**
 * A rebase or a fast-forward puts each commit on top of the target branch. Some providers name the last of them like a
 * merge commit, and don't say which it is: only what the commits say tells it from a squash. A rebase leaves out merges.
 */
export const findMergeBase = async <Next>(merge: Merge<Next>): Promise<MergeBase> => {
  // Commits may be gone, or hidden from this person.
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

/** A rebased commit has another hash, and many commits say the same. */
const namesOf = ({ hash, message, written }: Commit): readonly string[] => [hash ?? [], `${written} ${message}`].flat();

const listCommits = async function* <Next>(getPage: ReadPage<Next>): AsyncGenerator<Commit> {
  let next: Next | undefined;
  do {
    const page: Page<Next> = await getPage(next);
    yield* page.commits;
    next = page.next;
  } while (next !== undefined);
};
